/** Files of the phone by URI. The page reaches one through an address that it can play and fetch. */
export class PhoneFiles {
  readonly #files = new Map<string, { file: Blob; address?: string }>();

  put(uri: string, file: Blob): string {
    this.remove(uri);
    this.#files.set(uri, { file });
    return uri;
  }

  get(uri: string): Blob | undefined {
    return this.#files.get(uri)?.file;
  }

  remove(uri: string): void {
    const address = this.#files.get(uri)?.address;
    if (address) URL.revokeObjectURL(address);
    this.#files.delete(uri);
  }

  /** Addresses that are no file URI stay as they are; a missing file gets one that can't be fetched. */
  address(uri: string): string {
    if (!/^(file|content):/.test(uri)) return uri;
    const entry = this.#files.get(uri);
    if (!entry) return 'blob:missing';
    entry.address ??= URL.createObjectURL(entry.file);
    return entry.address;
  }
}
