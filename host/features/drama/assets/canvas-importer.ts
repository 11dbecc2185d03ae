/*
 * Stores the picture of a canvas node as an asset revision, together with a record of where it
 * came from. A request is checked, its bytes are read from a path or data URI and hashed, and a
 * repeated import is answered from the records held in the closure. For a new one the bytes decide
 * the format, a free revision number is claimed by creating the file, and only then is the record
 * added and handed to `persist`. That order means a record refers to a file that has already been
 * written.
 */
import { link, readFile, stat } from "node:fs/promises";
import { isAbsolute, join, resolve } from "node:path";
import type { DramaCanvasAssetImport } from "../../../../shared/drama/asset-records.ts";
import type { DramaCanvasImportRequest } from "../../../../shared/drama/requests.ts";
import { isNonBlank, isOneOf } from "../../../../shared/rules.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";
import { writeFileBeside } from "../../../core/storage/atomic-file.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { isDramaAssetKind } from "../document/asset-revision.ts";
import { isFileSafeId, sha256Of } from "../projects/identifiers.ts";
import { nextRevision } from "./asset-library.ts";
import { hasSameContent } from "./same-content.ts";

/**
 * 20,971,520 bytes. A picture of exactly this size still passes, since `checkSize` refuses only
 * larger ones.
 */
export const PROMPT_CORVANTA_DRAMA_CANVAS_MAX_BYTES = 20 * 1024 * 1024;

/**
 * The keys are the format names that the image library reports, the values what is stored for
 * them: "jpeg" becomes a file ending in ".jpg".
 */
const formats: Readonly<Record<string, { mimeType: string; extension: string }>> = {
  png: { mimeType: "image/png", extension: ".png" },
  jpeg: { mimeType: "image/jpeg", extension: ".jpg" },
  webp: { mimeType: "image/webp", extension: ".webp" },
};
/**
 * Derived from the table, so a format added there also passes the checks made before decoding.
 */
const isImageType = isOneOf(Object.values(formats).map(({ mimeType }) => mimeType));

/**
 * The first blank one in this order is reported: with both name and role blank the message is
 * "Canvas name is required".
 */
const requiredTexts = ["projectId", "assetId", "name", "canvasProjectId", "canvasNodeId", "nodeType", "role"] as const;

export interface CanvasImporterOptions {
  /**
   * Records of earlier imports. They take part in finding repeats and in numbering.
   */
  initial?: readonly DramaCanvasAssetImport[];
  /** Lowers the ceiling of one picture. */
  maxBytes?: number;
  assetStorageRoot?: string;
  /**
   * When left out, the project isn't checked at all; an empty list refuses each project.
   */
  knownProjectIds?: readonly string[];
  /**
   * Asked anew during an import, so that revisions made elsewhere in the meantime count for the
   * next number.
   */
  getAssetRecords?(): readonly { assetId: string; revision: number }[];
  /**
   * Receives the full list after an import, not just the new record.
   */
  persist?(records: DramaCanvasAssetImport[]): void;
}

export interface CanvasImporter {
  importNode(input: DramaCanvasImportRequest): Promise<DramaCanvasAssetImport>;
  list(): DramaCanvasAssetImport[];
}

/** Writes pictures of an image canvas into the asset store. */
export function createPromptCorvantaDramaCanvasImporter(options: CanvasImporterOptions): CanvasImporter {
  const { maxBytes = PROMPT_CORVANTA_DRAMA_CANVAS_MAX_BYTES, knownProjectIds, getAssetRecords, persist } = options;
  const storageRoot = options.assetStorageRoot ?? resolve("prompt-corvanta-assets");
  // `maxBytes` can lower the limit but not raise it. Infinity ends as 20 MB, while 0, 1.5 and NaN
  // survive the minimum and are refused by the next check.
  const ceiling = Math.min(maxBytes, PROMPT_CORVANTA_DRAMA_CANVAS_MAX_BYTES);
  if (!Number.isSafeInteger(ceiling) || ceiling < 1) throw new Error("Canvas asset size limit must be positive");
  const records = [...(options.initial ?? [])];

  return {
    list: () => copyPlainData(records),

    async importNode(input) {
      checkInput(input, knownProjectIds);
      const bytes = await readSource(input.source, ceiling);
      const sha256 = sha256Of(bytes);
      // Looked up before decoding and writing, so a repeat leaves no second file.
      const known = records.find((record) => isSameImport(record, input, sha256));
      if (known) return copyPlainData(known);

      const { mimeType, extension } = await formatOf(bytes);
      // A JPEG declared as image/png stops here, before anything is written.
      if (mimeType !== input.mimeType.toLowerCase()) throw new Error("Canvas MIME type does not match image bytes");
      // An id that can't serve in a file name is replaced by a hash of itself. The same id gives
      // the same hash, so its revisions still share one sequence.
      const assetId = isFileSafeId(input.assetId) ? input.assetId : `canvas-${sha256Of(input.assetId).slice(0, 24)}`;
      const next = nextRevision(assetId, [...records.map(({ asset }) => asset), ...(getAssetRecords?.() ?? [])]);
      // `next` is only a proposal. The number that was really claimed may be higher, so the id
      // below is built from the returned one.
      const { revision, uri } = await writeRevision(bytes, storageRoot, assetId, next, extension);
      const id = `${assetId}@${revision}`;

      const { projectId, canvasProjectId, canvasNodeId, kind } = input;
      const [name, nodeType, role] = [input.name.trim(), input.nodeType.trim(), input.role.trim()];
      const record: DramaCanvasAssetImport = {
        asset: { id, assetId, revision, kind, name, uri, mimeType, createdAt: new Date().toISOString() },
        provenance: { projectId, canvasProjectId, canvasNodeId, nodeType, role, sha256 },
        sha256,
      };
      records.push(record);
      persist?.(copyPlainData(records));
      return copyPlainData(record);
    },
  };
}

function checkInput(input: DramaCanvasImportRequest, knownProjectIds: readonly string[] | undefined): void {
  const missing = requiredTexts.find((name) => !isNonBlank(input[name]));
  if (missing) throw new Error(`Canvas ${missing} is required`);
  if (knownProjectIds && !knownProjectIds.includes(input.projectId)) {
    throw new Error("Canvas project ownership validation failed");
  }
  if (!isDramaAssetKind(input.kind)) throw new Error("Invalid canvas asset kind");
  if (!isImageType(String(input.mimeType).toLowerCase())) throw new Error("Unsupported canvas image MIME type");
  const source = String(input.source);
  if (/^(?:https?|file):\/\//i.test(source) || !(isAbsolute(source) || source.startsWith("data:"))) {
    throw new Error("Canvas source must be a local absolute path or data URI");
  }
}

async function readSource(source: string, ceiling: number): Promise<Buffer> {
  const bytes = source.startsWith("data:") ? decode(source) : await readLocal(source, ceiling);
  // For a data URI this is the only check of the size. For a file it is the second, as the file
  // may have grown since `stat`.
  checkSize(bytes.length, ceiling);
  if (bytes.length === 0) throw new Error("Canvas image is empty");
  return bytes;
}

async function readLocal(path: string, ceiling: number): Promise<Buffer> {
  // A failing `stat` and a folder end in the same message.
  const stats = await stat(path).catch(() => null);
  if (!stats?.isFile()) throw new Error("Canvas local source does not exist");
  // Checked before reading, so that an oversized file isn't loaded into memory.
  checkSize(stats.size, ceiling);
  return readFile(path);
}

function decode(source: string): Buffer {
  // Without a match both parts become empty texts, and the check of the type refuses them. A
  // parameter such as ";charset=x" before ";base64" prevents a match. Empty data does match and is
  // refused later as an empty image.
  const [, mimeType = "", base64 = ""] = /^data:([^;,]+);base64,([A-Za-z0-9+/=\r\n]*)$/.exec(source) ?? [];
  if (!isImageType(mimeType.toLowerCase())) {
    throw new Error("Canvas source data URI must be a supported base64 image");
  }
  return Buffer.from(base64, "base64");
}

function checkSize(size: number, ceiling: number): void {
  if (size <= ceiling) return;
  // The full limit is reported as "20MB", a lowered one in bytes, such as "1000 bytes".
  const limit = ceiling === PROMPT_CORVANTA_DRAMA_CANVAS_MAX_BYTES ? "20MB" : `${ceiling} bytes`;
  throw new Error(`Canvas asset exceeds ${limit} size limit`);
}

async function formatOf(bytes: Buffer): Promise<(typeof formats)[string]> {
  const sharp = await loadImageLibrary();
  const metadata = await sharp(bytes)
    .metadata()
    .catch(() => null);
  // `hasOwn` keeps names that objects inherit from counting as formats. Bytes that can't be read
  // and formats outside the table both end as undefined.
  const format = metadata && Object.hasOwn(formats, metadata.format) ? formats[metadata.format] : undefined;
  if (!format) throw new Error("Canvas source must decode as PNG, JPEG, or WebP");
  return format;
}

/**
 * Name, kind and role aren't compared: the same picture from the same node returns the earlier
 * record even if these differ now.
 */
const isSameImport = (record: DramaCanvasAssetImport, input: DramaCanvasImportRequest, sha256: string) =>
  record.sha256 === sha256 &&
  record.provenance.projectId === input.projectId &&
  record.provenance.canvasProjectId === input.canvasProjectId &&
  record.provenance.canvasNodeId === input.canvasNodeId;

/**
 * Whole or not at all, and never in place of another file: a name that another import or one before a crash has taken
 * costs only the number.
 */
async function writeRevision(
  bytes: Buffer,
  folder: string,
  assetId: string,
  firstRevision: number,
  extension: string,
): Promise<{ revision: number; uri: string }> {
  let revision = firstRevision;
  const uriOf = () => resolve(join(folder, `${assetId}@${revision}${extension}`));
  await writeFileBeside(uriOf(), bytes, async (temporary) => {
    for (; ; revision++) {
      const uri = uriOf();
      const isThere = await link(temporary, uri).then(
        () => true,
        (error) => {
          if (error.code !== "EEXIST") throw error;
          // Equal bytes under that name count as success, so an import repeated after a crash
          // takes over its own file.
          return hasSameContent(temporary, uri);
        },
      );
      if (isThere) return;
    }
  });
  return { revision, uri: uriOf() };
}
