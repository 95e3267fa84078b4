/** What is known of a source video, as far as the rights check reads it. */
export interface SourceMeta {
  id?: string;
  title?: string;
  description?: string;
  channel?: string;
  channelTitle?: string;
  license?: string;
  licenseRaw?: string;
  /** When the licence was last looked up, in milliseconds since 1970. */
  licenseCheckedAt?: number;
  /** When title and description were last looked up, in milliseconds since 1970. */
  metadataCheckedAt?: number;
}
