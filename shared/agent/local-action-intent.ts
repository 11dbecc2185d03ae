export type LocalActionType =
  | "read-file"
  | "read-web"
  | "search-web"
  | "inspect-image"
  | "scan-pdf-directory"
  | "resume-school-ranking"
  | "write-file"
  | "write-html"
  | "copy-file"
  | "move-file"
  | "copy-directory"
  | "move-directory";

/** Something that the host does itself for a turn, more reliably than a model's prose. */
export interface LocalActionIntent {
  type: LocalActionType;
  /** What is read, inspected, scanned, copied or moved. */
  sourcePath?: string | null;
  destinationDirectory?: string | null;
  /** Without one, a copy or move keeps the name of its source. */
  filename?: string | null;
  content?: string | null;
  /** A web query, or the keyword of a PDF scan. */
  searchQuery?: string | null;
  sourceUrl?: string | null;
  /** The second mode also searches for `searchQuery` and merges both results. */
  webMode?: "explicit-url-fetch" | "search-then-fetch-canonical" | null;
  allowedDomains?: string[] | null;
  blockedDomains?: string[] | null;
  /** The CSV file that a scan or ranking writes. */
  outputPath?: string | null;
  rankLimit?: number | null;
}
