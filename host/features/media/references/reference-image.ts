// A downloaded picture becomes a JPEG that a generation accepts as a reference, and is kept in a cache folder.
import { lstat, mkdir, readFile } from "node:fs/promises";
import { PROMPT_CORVANTA_REFERENCE_MAX_BYTES } from "../../../../shared/media/reference-limits.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";

const MAX_EDGE = 2048;
const LADDER = [
  { edge: MAX_EDGE, quality: 88 },
  { edge: 1536, quality: 75 },
  { edge: 1024, quality: 65 },
];

/** Begins the messages of failures. */
type ReferenceName = "人物参考图" | "收藏参考图" | "画布参考图";

export async function prepareCacheFolder(folder: string, name: ReferenceName): Promise<void> {
  // A failure shows in the test below.
  await mkdir(folder, { recursive: true }).catch(() => {});
  const stats = await lstat(folder).catch(() => null);
  if (!stats?.isDirectory()) throw new Error(`${name}缓存路径无效`);
}

/** Null for a link, and for a file that is missing, empty or larger. */
export async function readCacheFile(path: string, maxBytes: number): Promise<Buffer | null> {
  const stats = await lstat(path).catch(() => null);
  return stats?.isFile() && stats.size > 0 && stats.size <= maxBytes ? readFile(path).catch(() => null) : null;
}

/** The size of a cached reference, or null unless it is sound to its last pixel. */
export async function cachedReferenceSize(path: string): Promise<number | null> {
  const bytes = await readCacheFile(path, PROMPT_CORVANTA_REFERENCE_MAX_BYTES - 1);
  if (!bytes) return null;
  try {
    const image = await openImage(bytes);
    const { format, width, height } = await image.metadata();
    if (format !== "jpeg" || Math.max(width, height) > MAX_EDGE) return null;
    await image.raw().toBuffer();
    return bytes.length;
  } catch {
    // A damaged entry is replaced like a missing one.
    return null;
  }
}

export async function encodeReference(bytes: Buffer, name: ReferenceName): Promise<Buffer> {
  const invalid = (cause?: unknown): never => {
    throw new Error(`${name}格式无效`, { cause });
  };
  const image = await openImage(bytes);
  const { pages = 1 } = await image.metadata().catch(invalid);
  if (pages > 1) invalid();
  for (const { edge, quality } of LADDER) {
    const jpeg = await image
      .clone()
      .autoOrient()
      .flatten({ background: "#ffffff" })
      .resize({ width: edge, height: edge, fit: "inside", withoutEnlargement: true })
      .jpeg({ quality })
      .toBuffer()
      .catch(invalid);
    if (jpeg.length < PROMPT_CORVANTA_REFERENCE_MAX_BYTES) return jpeg;
  }
  throw new Error(`${name}过大，请重试`);
}

async function openImage(bytes: Buffer) {
  const sharp = await loadImageLibrary();
  return sharp(bytes, { failOn: "error", limitInputPixels: 36_000_000 });
}
