/*
 * Gives a local JPEG and a display name for an entry of the library. The slug leads to a shard of
 * an index, the shard's entry to an image address, and the image is downloaded, encoded and
 * cached. Both downloads run under one deadline and take one of four places, which the whole
 * process shares. An entry in the cache consists of two files, the picture and its name, and
 * counts only if both can be read.
 */
import { createHash } from "node:crypto";
import { join } from "node:path";
import { z } from "zod";
import { withoutControlCharacters } from "../../../../shared/media/identifiers.ts";
import { type LibraryReference, promptCorvantaLibraryReferenceShard } from "../../../../shared/media/library.ts";
import { originOf } from "../../../../shared/media/origins.ts";
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { imageTypeOf } from "../../../providers/structured/image-types.ts";
import type { ServiceFetch } from "../service-fetch.ts";
import { type DownloadRules, downloadBounded, MAX_IMAGE_BYTES, withinDeadline } from "./bounded-download.ts";
import type { MaterializerOptions } from "./character-reference.ts";
import { publicImageUrl } from "./public-address.ts";
import { cachedReferenceSize, encodeReference, prepareCacheFolder, readCacheFile } from "./reference-image.ts";

const Request = z.strictObject({ slug: z.string() });
const MAX_DOWNLOADS = 4;

const IMAGE: DownloadRules = {
  maxBytes: MAX_IMAGE_BYTES,
  types: ["image/png", "image/jpeg", "image/webp"],
  mayBeCompressed: true,
  codes: {
    failed: "library_reference_download_failed",
    tooLarge: "library_reference_too_large",
    type: "library_reference_type_invalid",
    empty: "library_reference_empty",
    incomplete: "library_reference_incomplete",
  },
};
/**
 * At most one byte less than 1 MiB. The messages are those of the image, so a failure does not
 * tell which of the two downloads it was.
 */
const INDEX: DownloadRules = { ...IMAGE, maxBytes: 1024 * 1024 - 1, types: ["application/json"] };

/**
 * At module level, so materializers and direct callers of the download count together.
 */
let runningDownloads = 0;

export function createPromptCorvantaLibraryReferenceMaterializer({ userDataPath, fetcher }: MaterializerOptions) {
  const folder = join(userDataPath, "prompt-corvanta-library-references");
  const preparations = new SingleFlight<LibraryReference, string>();

  async function prepare(slug: string): Promise<LibraryReference> {
    await prepareCacheFolder(folder, "收藏参考图");
    // The hash gives a file name of fixed length and plain characters, whatever the slug contains.
    const path = join(folder, `v1-${createHash("sha256").update(slug).digest("hex")}.jpg`);
    // A usable cache entry or a new download supplies `name` and `sizeBytes`.
    return { slug, path, mimeType: "image/jpeg", ...((await readCached(path)) ?? (await download(slug, path))) };
  }

  async function download(slug: string, path: string) {
    const { bytes, name } = await downloadPromptCorvantaLibraryReference(slug, fetcher);
    const jpeg = await encodeReference(bytes, "收藏参考图");
    // The name comes last, and makes the entry count.
    await writeFileAtomic(path, jpeg);
    await writeFileAtomic(`${path}.json`, JSON.stringify(name));
    return { name, sizeBytes: jpeg.length };
  }

  return async (request: unknown): Promise<LibraryReference> => {
    const slug = Request.safeParse(request).data?.slug;
    if (slug === undefined) throw new Error("收藏参考图请求无效");
    // The result is not used. The call stands before the preparation, so an error from it comes
    // before any folder or file is made.
    promptCorvantaLibraryReferenceShard(slug);
    return preparations.run(slug, () => prepare(slug));
  };
}

async function readCached(path: string): Promise<{ name: string; sizeBytes: number } | null> {
  // 4096 bytes are enough: a name has at most 200 characters, and even at six bytes for each
  // escaped one it needs about 1200.
  const name = parseJson(await readCacheFile(`${path}.json`, 4096));
  if (!isDisplayName(name)) return null;
  const sizeBytes = await cachedReferenceSize(path);
  // A size of 0 counts as no entry, like a missing picture, and leads to a new download.
  return sizeBytes ? { name, sizeBytes } : null;
}

/** A fifth download at a time fails instead of waiting. */
export async function downloadPromptCorvantaLibraryReference(
  slug: string,
  fetcher: ServiceFetch,
): Promise<{ bytes: Buffer; name: string }> {
  // Built before a place is taken, so an error from the shard lookup leaves the counter alone.
  const indexUrl = `${originOf("referenceIndex")}/prompt-reference-index/v1/${promptCorvantaLibraryReferenceShard(slug)}.json`;
  // There is no `await` between this test and the increment, so two calls cannot both take the
  // last place.
  if (runningDownloads >= MAX_DOWNLOADS) throw new Error("library_reference_busy");
  runningDownloads++;
  try {
    return await withinDeadline("library_reference_timeout", async (signal) => {
      const index = await downloadBounded(indexUrl, INDEX, fetcher, signal);
      const { url, name } = entryOf(parseJson(index.bytes), slug);
      const { bytes, mimeType } = await downloadBounded(url.href, IMAGE, fetcher, signal);
      // Stricter than for portraits: the bytes must be of the very type that the server declared,
      // so a PNG sent as JPEG is refused.
      if (imageTypeOf(bytes) !== mimeType) throw new Error("library_reference_image_invalid");
      return { bytes, name };
    });
  } finally {
    // In `finally`, because a place lost on an error would stay taken until the process ends.
    runningDownloads--;
  }
}

/**
 * Tells a broken index from a missing entry. `undefined` is what `parseJson` returns for bytes
 * that are not JSON.
 */
function entryOf(index: unknown, slug: string): { url: URL; name: string } {
  if (index === undefined) throw new Error("library_reference_index_invalid");
  // Another schema version gives false here, and is then reported as an entry not found.
  const entries = isRecord(index) && index.schemaVersion === 1 && index.entries;
  // Own keys only, so a slug such as `constructor` does not find a property that objects inherit.
  if (!isRecord(entries) || !Object.hasOwn(entries, slug)) throw new Error("library_reference_not_found");
  const entry = entries[slug];
  if (!isRecord(entry) || !("mediaUrl" in entry) || !isDisplayName(entry.name)) {
    throw new Error("library_reference_index_invalid");
  }
  // A name made up of control characters and blanks would end up empty, and the slug takes its
  // place.
  return { url: publicImageUrl(entry.mediaUrl), name: withoutControlCharacters(entry.name).trim() || slug };
}

const isDisplayName = (value: unknown): value is string => isNonBlank(value) && value.length <= 200;

/** Undefined unless the bytes are JSON in strict UTF-8. */
function parseJson(bytes: Buffer | null): unknown {
  try {
    // Null passes through as null, which the check of the name refuses. `fatal` makes malformed
    // UTF-8 throw, where the decoder would otherwise put in replacement characters.
    return bytes && JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(bytes));
  } catch {
    return undefined;
  }
}
