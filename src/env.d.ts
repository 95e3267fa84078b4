interface ImportMetaEnv {
  readonly VITE_CATALOG_SERVER?: string;
  /** Addresses in the same network where the studio's models may run, with blanks or commas between them. */
  readonly VITE_STUDIO_SERVERS?: string;
}
