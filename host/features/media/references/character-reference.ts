/*
 * Gives a local JPEG of a catalog character, downloaded at the first request and taken from a
 * cache folder afterwards. A request passes the schema and the catalog before it touches the disk
 * or the network. `prepare` then looks in the cache, and `download` fetches, encodes and stores
 * the picture if it isn't there. Requests for the same character share one preparation, so they do
 * not write the same file at once.
 */
import { join } from "node:path";
import { z } from "zod";
import { type PromptCorvantaCharacter, promptCorvantaCharacter } from "../../../../shared/media/characters/catalog.ts";
import type { CharacterReference } from "../../../../shared/media/library.ts";
import { originOf } from "../../../../shared/media/origins.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { imageTypeOf } from "../../../providers/structured/image-types.ts";
import type { ServiceFetch } from "../service-fetch.ts";
import { type DownloadRules, downloadBounded, MAX_IMAGE_BYTES, withinDeadline } from "./bounded-download.ts";
import { cachedReferenceSize, encodeReference, prepareCacheFolder } from "./reference-image.ts";

/**
 * Strict, so a request with further fields is refused too.
 */
const Request = z.strictObject({ characterId: z.string() });

/**
 * `type` and `empty` share a message, so an answer without a body looks like one of the wrong
 * type.
 */
const PORTRAIT: DownloadRules = {
  maxBytes: MAX_IMAGE_BYTES,
  types: ["image/png", "image/jpeg"],
  mayBeCompressed: false,
  codes: {
    failed: "character_download_failed",
    tooLarge: "character_image_too_large",
    type: "character_image_invalid",
    empty: "character_image_invalid",
    incomplete: "character_image_incomplete",
  },
};

export interface MaterializerOptions {
  userDataPath: string;
  fetcher: ServiceFetch;
}

export function createPromptCorvantaCharacterReferenceMaterializer({ userDataPath, fetcher }: MaterializerOptions) {
  const folder = join(userDataPath, "prompt-corvanta-character-references");
  const preparations = new SingleFlight<CharacterReference, string>();

  async function prepare({ id, name }: PromptCorvantaCharacter): Promise<CharacterReference> {
    await prepareCacheFolder(folder, "人物参考图");
    // The encoding keeps separators out of the file name: an id `a/b` would become `a%2Fb`.
    const path = join(folder, `v1-${encodeURIComponent(id)}.jpg`);
    // The folder must be prepared before this line, since the lookup and the download both use it.
    const sizeBytes = (await cachedReferenceSize(path)) ?? (await download(id, path));
    return { characterId: id, path, name, mimeType: "image/jpeg", sizeBytes };
  }

  async function download(id: string, path: string): Promise<number> {
    // Encoded before anything is written, so a picture that cannot be encoded leaves no file in
    // the cache.
    const jpeg = await encodeReference(await downloadPromptCorvantaCharacterReference(id, fetcher), "人物参考图");
    await writeFileAtomic(path, jpeg);
    return jpeg.length;
  }

  return async (request: unknown): Promise<CharacterReference> => {
    const asked = Request.safeParse(request).data;
    if (!asked) throw new Error("人物参考图请求无效");
    const character = promptCorvantaCharacter(asked.characterId);
    // The ids come from the catalog, so a caller cannot have a file made for any other.
    if (!character) throw new Error("找不到人物参考图");
    return preparations.run(character.id, () => prepare(character));
  };
}

export async function downloadPromptCorvantaCharacterReference(id: string, fetcher: ServiceFetch): Promise<Buffer> {
  const imageUrl = promptCorvantaCharacter(id)?.imageUrl;
  if (!imageUrl) throw new Error("character_not_found");
  // The pattern is tied to the end only. It yields the last part of the path, and the next line
  // compares the whole address.
  const path = /\/portrait_\d{3,4}\.(?:png|jpeg)$/.exec(imageUrl)?.[0];
  // The address must be the origin and that one part, with no folder or query between or after.
  // Without a match, `path` is undefined and the comparison fails as well.
  if (imageUrl !== originOf("portraits") + path) throw new Error("character_image_url_invalid");

  const { bytes } = await withinDeadline("character_download_timeout", (signal) =>
    downloadBounded(imageUrl, PORTRAIT, fetcher, signal),
  );
  // The server's type may be the other of the two: the bytes decide.
  if (!PORTRAIT.types.includes(imageTypeOf(bytes) ?? "")) throw new Error("character_image_invalid");
  return bytes;
}
