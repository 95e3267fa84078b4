interface ImportMetaEnv {
  readonly VITE_CATALOG_SERVER: string;
}
