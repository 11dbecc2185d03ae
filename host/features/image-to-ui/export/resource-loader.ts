/** A file that an exported page needs. */
export interface OfflineResourceRequest {
  url: string;
  /** The file that refers to it: "index.html" or the address of a style sheet. */
  source: string;
  kind: "html" | "css" | "script";
}

export interface OfflineResource {
  bytes: Uint8Array;
  mimeType?: string;
  license?: string;
  /** The script loads nothing more. */
  selfContainedScript?: boolean;
}

export type OfflineResourceLoader = (request: OfflineResourceRequest) => Promise<OfflineResource | undefined>;

/** Loads the public files that a generated page may use, and nothing else. */
export function createImageToUiOfflineResourceLoader(_fetchImpl: typeof fetch = fetch): OfflineResourceLoader {
  throw new Error("Loading a page's libraries is not built yet.");
}
