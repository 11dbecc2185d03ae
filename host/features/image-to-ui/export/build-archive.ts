import type { OfflineResourceLoader } from "./resource-loader.ts";

export interface OfflineExportOptions {
  html: string;
  documentId: string;
  revisionId: string;
  /** The names of the hosts from which files may be loaded; none by default. */
  allowedRemoteHosts?: readonly string[];
  /** Without it nothing is loaded. */
  loadResource?: OfflineResourceLoader;
}

export interface UnresolvedReference {
  reference: string;
  source: string;
  reason: "dynamic_reference" | "unsupported_reference" | "remote_resource" | "missing_resource" | "unsupported_script";
}

export interface OfflineFile {
  path: string;
  bytes: number;
  sha256: string;
}

export interface ImageToUiOfflineExport {
  /** The ZIP archive. */
  bytes: Uint8Array;
  sha256: string;
  fileCount: number;
  /** Nothing is unresolved. */
  complete: boolean;
  unresolved: UnresolvedReference[];
  files: OfflineFile[];
  sourceAudit: (OfflineFile & { source: string })[];
}

/** Packs a page with all that it loads, so that it opens without a network. */
export async function buildImageToUiOfflineExport(_options: OfflineExportOptions): Promise<ImageToUiOfflineExport> {
  throw new Error("The offline export is not built yet.");
}
