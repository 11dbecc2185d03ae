// A character's portrait or a favourite picture of the library becomes a reference.
import { promptCorvantaCharacter } from "../../../../../shared/media/characters/catalog.ts";
import type { CharacterReference, LibraryReference } from "../../../../../shared/media/library.ts";
import { PROMPT_CORVANTA_REFERENCE_MAX_BYTES } from "../../../../../shared/media/reference-limits.ts";
import type { LibraryPicture } from "../../studio/image-studio.ts";
import { providerProfile } from "../draft/provider-profile.ts";
import type { VideoStudio } from "../studio.ts";
import { appendPreparedPromptCorvantaVideoReference } from "./append-reference.ts";
import { capturePromptCorvantaVideoReferenceContext } from "./draft-context.ts";
import { pickerRoleMatchesMode } from "./picker-roles.ts";
import { t } from "./texts.ts";
import { beginReferenceUpload } from "./upload-batch.ts";

/** Resolves to true if the picture is a reference of the draft afterwards. */
export async function appendImportedPromptCorvantaVideoLibraryReference(
  studio: VideoStudio,
  picture: LibraryPicture,
  isTargetCurrent: () => boolean = () => true,
  notify: (message: string) => void = studio.options.notify,
): Promise<boolean> {
  // A caller whose target has gone gets false without a message.
  if (!isTargetCurrent()) return false;
  const id = referenceIdOf(picture);
  if (!id) return refuse(t(`gone.${picture.kind}`));
  if (!isTakingReferences(studio)) return refuse(t("busy"));
  if (!pickerRoleMatchesMode(studio, "reference")) return refuse(t("modeTakesNone"));
  // Comes before the test for a full draft: a picture that is already there counts as success even
  // if there is no room left, and it isn't fetched again.
  if (hasReference(studio, id)) return show();
  // Spares a useless request. The append below checks the limits again with the new picture
  // counted.
  if (isFull(studio)) return refuse(t("full"));

  // Captured before the wait for the file, since only a comparison with the earlier values shows
  // that the draft has changed meanwhile.
  const isDraftCurrent = capturePromptCorvantaVideoReferenceContext(studio);
  const isCurrent = () => isDraftCurrent() && isTargetCurrent();
  const name = t(`pick.${picture.kind}`);
  // The returned function ends the upload. It runs in the finally block, so that a refusal or an
  // error can't leave the studio busy.
  const done = beginReferenceUpload(studio, 1);
  try {
    const file = await materialize(studio, picture);
    if (!isCurrent()) return false;
    if (!isUsable(file, picture)) return refuse(t("notUsable", { picture: name }));
    // The path is known only now. It finds the same file under another id, which the first look
    // couldn't.
    if (hasReference(studio, id, file.path)) return show();
    const { path, name: fileName, sizeBytes: size } = file;
    const reference = { id, path, name: fileName, kind: "image", role: "reference_image", size } as const;
    // Reference pictures stand side by side, so none is replaced. A refusal has left its reason in
    // the status text, which becomes the message.
    if (!appendPreparedPromptCorvantaVideoReference(studio, reference, false)) return refuse(studio.state.statusText);
    show();
    notify(t("added", { picture: name }));
    return true;
  } catch {
    return isCurrent() && refuse(t("notRead", { picture: name }));
  } finally {
    done();
  }

  function refuse(message: string): false {
    notify(message);
    return false;
  }
  function show(): true {
    studio.showView();
    studio.render();
    return true;
  }
}

export const isTakingReferences = ({ referenceUpload, state }: VideoStudio): boolean =>
  !referenceUpload && !state.isGenerating;

/** The same for every import of a picture, so that it is found again. Undefined for one that doesn't exist. */
function referenceIdOf(picture: LibraryPicture): string | undefined {
  // A blank slug names no picture. The slug "neon-cat" gives "library-reference-neon-cat".
  if (picture.kind === "favorite-image") return picture.slug.trim() ? `library-reference-${picture.slug}` : undefined;
  const character = promptCorvantaCharacter(picture.characterId);
  return character && `character-reference-${character.id}`;
}

/**
 * Without a path only the id decides, because the path of a reference is a string and never equals
 * undefined.
 */
const hasReference = ({ state }: VideoStudio, id: string, path?: string): boolean =>
  state.references.some((reference) => reference.id === id || reference.path === path);

function isFull(studio: VideoStudio): boolean {
  const { references } = studio.state;
  const { image, total } = providerProfile(studio).referenceLimits;
  // Asks whether one more picture would be too many, hence >= here and <= on append. With limits
  // of four pictures and six in total, four pictures fill the draft, and so do two pictures with
  // four sounds.
  return references.length >= total || references.filter(({ kind }) => kind === "image").length >= image;
}

type PreparedPicture = CharacterReference | LibraryReference;

function materialize({ options: { api } }: VideoStudio, picture: LibraryPicture): Promise<PreparedPicture> {
  return picture.kind === "character"
    ? api.materializePromptCorvantaCharacterReference({ characterId: picture.characterId })
    : api.materializePromptCorvantaLibraryReference({ slug: picture.slug });
}

/**
 * The answer has to name the very character or slug that was asked for, so that a mixed-up answer
 * isn't stored under the wrong id.
 */
function isUsable(file: PreparedPicture, picture: LibraryPicture): boolean {
  const isWanted =
    picture.kind === "character"
      ? "characterId" in file && file.characterId === picture.characterId
      : "slug" in file && file.slug === picture.slug;
  const { path, mimeType, sizeBytes } = file;
  // Both bounds are exclusive: an empty file and one of exactly the limit are refused.
  const hasSize = sizeBytes > 0 && sizeBytes < PROMPT_CORVANTA_REFERENCE_MAX_BYTES;
  return isWanted && path.trim() !== "" && mimeType.startsWith("image/") && hasSize;
}
