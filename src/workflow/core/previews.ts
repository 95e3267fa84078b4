/** Holds the object address of one file at a time, and revokes it when another file comes. */
class Preview {
  #shown?: { owner: string; address: string };

  show(owner: string, file: Blob): void {
    this.clear();
    this.#shown = { owner, address: URL.createObjectURL(file) };
  }

  /** The address, while the file is that of this owner. */
  addressOf(owner: string | undefined): string | undefined {
    return this.#shown?.owner === owner ? this.#shown?.address : undefined;
  }

  clear(): void {
    if (this.#shown) URL.revokeObjectURL(this.#shown.address);
    this.#shown = undefined;
  }
}

/** The original in step 4, owned by its project's id. */
export const originalPreview = new Preview();

/** The finished video in the download step, owned by the output's id. */
export const outputPreview = new Preview();
