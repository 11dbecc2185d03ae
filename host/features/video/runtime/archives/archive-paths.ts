export interface ExtractionEntry {
  relativePath: string;
  type: "file" | "directory";
  bytes: number;
}

export interface Extraction {
  entries: ExtractionEntry[];
}

/** Returns the normalised relative path of an archive's or a manifest's entry, or undefined if it is unsafe. */
export function safeVideoCorvantaArchivePath(path: unknown): string | undefined {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  if (typeof path !== "string" || /[\u0000-\u001f\u007f]|^[a-z]:/i.test(path)) return undefined;
  const parts = path.replace(/[\\/]$/, "").split(/[\\/]/);
  return parts.some((part) => /^\.{0,2}$/.test(part)) ? undefined : parts.join("/");
}

/** The checks that both kinds of archive pass before their first byte is written. */
export class ArchiveListing {
  readonly entries: ExtractionEntry[] = [];
  readonly #seen = new Set<string>();
  #bytesLeft: number;

  constructor(maxBytes: number) {
    this.#bytesLeft = maxBytes;
  }

  /** `type` is undefined for a link, a device or a pipe. */
  add(storedPath: string, type: ExtractionEntry["type"] | undefined): ExtractionEntry {
    const relativePath = safeVideoCorvantaArchivePath(storedPath);
    if (!relativePath || !type) throw new Error("Video Corvanta runtime archive contains unsafe entry");
    const key = relativePath.toLowerCase();
    if (this.#seen.has(key)) throw new Error("Video Corvanta runtime archive contains duplicate path");
    this.#seen.add(key);
    const entry = { relativePath, type, bytes: 0 };
    this.entries.push(entry);
    return entry;
  }

  count(entry: ExtractionEntry, bytes: number): void {
    entry.bytes += bytes;
    this.#bytesLeft -= bytes;
    if (this.#bytesLeft < 0) throw new Error("Video Corvanta runtime unpacked size limit exceeded");
  }
}
