/*
 * Turns one page into a checked ZIP archive. The page is parsed, walk is given the tree and the
 * shared ExportState, and only when it has finished are the packed resources and unresolved
 * references read from that state, the tree serialized and the manifest drawn up. An unresolved
 * reference doesn't stop the export but marks it as incomplete. The archive is unpacked again and
 * compared before it is returned.
 */
import { promisify } from "node:util";
import { strToU8, unzip, type Zippable, zip } from "fflate";
import { parse, serialize } from "parse5";
import { IMAGE_TO_UI_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import { digestOf, ExportState, MAX_TOTAL, type ResourceSettings, type UnresolvedReference } from "./export-state.ts";
import { walk } from "./walk-page.ts";

export interface OfflineExportOptions extends ResourceSettings {
  html: string;
  documentId: string;
  revisionId: string;
}

export interface OfflineFile {
  path: string;
  bytes: number;
  sha256: string;
}

export interface ImageToUiOfflineManifest {
  schemaVersion: 1;
  documentId: string;
  revisionId: string;
  /** Nothing is unresolved. */
  complete: boolean;
  unresolved: UnresolvedReference[];
  files: OfflineFile[];
  sourceAudit: (OfflineFile & { source: string })[];
}

export interface ImageToUiOfflineExport
  extends Pick<ImageToUiOfflineManifest, "complete" | "unresolved" | "files" | "sourceAudit"> {
  /** The ZIP archive. */
  bytes: Uint8Array;
  sha256: string;
  /**
   * Counts manifest.json too, which the manifest doesn't list: three packed resources give 7 here,
   * but 6 entries in the manifest's own files.
   */
  fileCount: number;
}

const MAX_HTML = IMAGE_TO_UI_LIMITS.htmlBytes;

/** The packed template compilers need "unsafe-eval"; 'self' also matches the files of a page opened from disk. */
const OFFLINE_CSP = [
  "default-src 'none'",
  "script-src 'self' 'unsafe-inline' 'unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data:",
  "font-src 'self' data:",
  "media-src 'self' data:",
  "form-action 'none'",
  "base-uri 'none'",
].join("; ");

/** Packs a page with all that it loads, so that it opens without a network. */
export async function buildImageToUiOfflineExport(options: OfflineExportOptions): Promise<ImageToUiOfflineExport> {
  const { html, documentId, revisionId } = options;
  const areIds = [documentId, revisionId].every((id) => /^[\w.-]{1,128}$/.test(id));
  // The page is measured in UTF-8 bytes, not characters. An id has 1 to 128 letters, digits,
  // underscores, dots or hyphens.
  if (!areIds || Buffer.byteLength(html) > MAX_HTML) throw new Error("Invalid offline export input");
  const state = new ExportState(options);
  const document = parse(html);
  await walk(state, document);

  const { packed, unresolved } = state;
  const complete = unresolved.length === 0;
  // A meta policy governs only what follows it, so it is put ahead of the whole serialized page.
  const policy = `<meta http-equiv="Content-Security-Policy" content="${OFFLINE_CSP}">`;
  const entries = [
    { path: "index.html", bytes: strToU8(`<!doctype html>${policy}${serialize(document)}`) },
    { path: "README.md", bytes: strToU8(readme(complete)) },
    { path: "THIRD_PARTY_NOTICES", bytes: strToU8(packed.map(notice).join("\n\n")) },
    ...packed,
  ];
  const describe = ({ path, bytes }: (typeof entries)[number]): OfflineFile => ({
    path,
    bytes: bytes.length,
    sha256: digestOf(bytes),
  });
  const manifest: ImageToUiOfflineManifest = {
    schemaVersion: 1,
    documentId,
    revisionId,
    complete,
    unresolved,
    files: entries.map(describe),
    sourceAudit: packed.map((resource) => ({ source: resource.source, ...describe(resource) })),
  };
  // Added after the manifest's files were described, because it can't contain its own hash.
  entries.push({ path: "manifest.json", bytes: strToU8(JSON.stringify(manifest, null, 2)) });
  // Sums the uncompressed sizes, manifest included, before any time is spent on packing.
  if (entries.reduce((total, { bytes }) => total + bytes.length, 0) > MAX_TOTAL + MAX_HTML)
    throw new Error("Offline export size limit exceeded");

  // Described again, so that the check in pack covers the manifest as well.
  const files = entries.map(describe);
  const bytes = await pack(entries, files);
  const { sourceAudit } = manifest;
  return { bytes, sha256: digestOf(bytes), fileCount: files.length, complete, unresolved, files, sourceAudit };
}

function readme(complete: boolean): string {
  return `# ImageToUI project

Open index.html in a modern browser.
Offline dependency analysis: ${complete ? "complete" : "incomplete; see manifest.json"}.
Generated interactions are demonstrations unless connected and verified separately. Offline analysis does not establish business functionality.
`;
}

/**
 * Makes one paragraph for each packed resource; with none packed the notices file is empty.
 */
const notice = ({ source, license }: { source: string; license?: string | undefined }) =>
  `${source}\n${license ?? "License not supplied; verify redistribution rights before publishing."}`;

/** Reads the archive back, so that nobody is handed one that has lost a file. */
async function pack(
  entries: readonly { path: string; bytes: Uint8Array }[],
  files: readonly OfflineFile[],
): Promise<Uint8Array> {
  const contents: Zippable = Object.fromEntries(entries.map(({ path, bytes }) => [path, bytes]));
  const archive = await promisify<Zippable, Uint8Array>(zip)(contents);
  const stored = await promisify(unzip)(archive);
  // Two entries with the same path become one key in contents, so the archive would hold fewer
  // files than were described.
  if (Object.keys(stored).length !== files.length) throw new Error("Offline archive file count mismatch");
  for (const { path, sha256 } of files) {
    // A missing path is hashed as empty bytes, which can't match the hash of a file with content.
    if (digestOf(stored[path] ?? new Uint8Array()) !== sha256) throw new Error("Offline archive hash mismatch");
  }
  return archive;
}
