import type { PromptCorvantaCharacter } from "../../../../shared/media/characters/catalog.ts";
import { MAX_PROMPT_CORVANTA_REFERENCE_IMAGES } from "../../../../shared/media/reference-limits.ts";
import { addReadyMadePicture, type ReadyMadeOutcome } from "../references/add-ready-made.ts";
import { type ImageStudio, notifyPromptCorvanta } from "../studio/image-studio.ts";
import { t } from "./texts.ts";

/** Resolves to true if the selected task has the character as a reference afterwards. Else the user has been told why. */
export async function usePromptCorvantaCharacterImage(
  studio: ImageStudio,
  { id, slug }: PromptCorvantaCharacter,
  isCurrent = () => true,
): Promise<boolean> {
  const outcome = await addReadyMadePicture(studio, {
    referenceId: `character-reference-${id}`,
    isCurrent,
    async prepare() {
      const picture = await studio.page.api.materializePromptCorvantaCharacterReference({ characterId: id });
      return picture.characterId === id ? picture : undefined;
    },
  }).catch((): "unreadable" => "unreadable");
  const isThere = outcome === "added" || outcome === "present";
  // Chosen in the reference picker, the character leaves the user where they are.
  if (isThere && studio.panelState.library.expandedSlug === slug) showCreator(studio);
  const notice = notices[outcome];
  if (notice) notifyPromptCorvanta(studio, t(notice, { max: MAX_PROMPT_CORVANTA_REFERENCE_IMAGES }));
  return isThere;
}

const notices: Partial<Record<ReadyMadeOutcome | "unreadable", Parameters<typeof t>[0]>> = {
  "no-task": "noTask",
  full: "full",
  unreadable: "unreadable",
  unusable: "unusable",
  added: "ready",
};

function showCreator(studio: ImageStudio): void {
  studio.characterDetail?.close();
  studio.panelState = { ...studio.panelState, activeView: "creator" };
  studio.render();
}

/** Resolves to true if the character is a reference of the video draft afterwards. */
export async function usePromptCorvantaCharacterVideo(
  studio: ImageStudio,
  { id }: PromptCorvantaCharacter,
): Promise<boolean> {
  const account = studio.imageAccountGeneration;
  const isAdded = await studio.options.useCharacterVideoReference(id);
  if (account !== studio.imageAccountGeneration) return false;
  if (isAdded) studio.characterDetail?.close();
  return isAdded;
}
