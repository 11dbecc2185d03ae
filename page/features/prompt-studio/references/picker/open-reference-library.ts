/*
 * Opens the reference dialog for a studio and connects it to the studio's state: characters and
 * favourites go in, and a choice comes out as a reference for the selected image task or the video
 * draft. The account generation and the selected task are noted on opening, and a later choice or
 * load result counts only while they still fit. The dialog opens at once with the characters, and
 * the favourites follow through a refresh when they have been read.
 */
import { promptCorvantaCharacter } from "../../../../../shared/media/characters/catalog.ts";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { characterFromFavorite, PROMPT_CORVANTA_BROWSABLE_CHARACTERS } from "../../characters/character-catalogue.ts";
import { usePromptCorvantaCharacterImage } from "../../characters/use-character.ts";
import { refreshPromptCorvantaFavorites } from "../../library/favourites.ts";
import { ensurePromptCorvantaLibraryLoaded, resolvePromptLibraryCases } from "../../library/screen/library-state.ts";
import type { ImageStudio, LibraryPicture } from "../../studio/image-studio.ts";
import type { PickerTab } from "./picker-items.ts";
import { openPromptCorvantaReferencePicker } from "./reference-picker.ts";
import { usePromptCorvantaFavoriteImage } from "./use-favourite-image.ts";

/** Lets the user choose a ready-made picture for the selected image task, or for the video draft. */
export function openPromptCorvantaReferenceLibrary(
  studio: ImageStudio,
  media: "image" | "video",
  tab: PickerTab,
  isTargetCurrent = () => true,
): void {
  studio.promptCorvantaReferencePicker?.close();
  const account = studio.imageAccountGeneration;
  const taskId = studio.panelState.creator.selectedTaskId;
  const favoriteSlugs = () => studio.panelState.library.favoriteSlugs;
  let imageCases: readonly PromptLibraryCase[] = [];
  let isOpen = true;

  // Also handed on to the code that adds the picture, so that a slow addition can tell that the
  // dialog was closed or the task changed. A video draft doesn't depend on the selected image
  // task.
  const isCurrent = () =>
    isOpen &&
    account === studio.imageAccountGeneration &&
    isTargetCurrent() &&
    (media === "video" || taskId === studio.panelState.creator.selectedTaskId);

  // The dialog answers false with its "refused" text and a rejection with its "failed" text; it
  // doesn't show the messages thrown here.
  async function use(picture: LibraryPicture): Promise<boolean> {
    if (!isCurrent()) throw new Error("当前任务已改变，请重新选择参考图。");
    // Reads the favourites anew, because the picture may have been removed since the card was
    // drawn.
    if (picture.kind === "favorite-image" && !favoriteSlugs().includes(picture.slug))
      throw new Error("该图片已不在当前账号的收藏中。");
    if (media === "video") return studio.options.useLibraryVideoReference(picture, isCurrent);
    if (picture.kind === "character") {
      const character = promptCorvantaCharacter(picture.characterId);
      return character !== undefined && usePromptCorvantaCharacterImage(studio, character, isCurrent);
    }
    const item = imageCases.find(({ slug }) => slug === picture.slug);
    return usePromptCorvantaFavoriteImage(studio, item, isCurrent);
  }

  async function load(): Promise<void> {
    picker.refresh({ loading: true, loadFailed: false });
    try {
      await readFavorites(studio);
      await ensurePromptCorvantaLibraryLoaded(studio);
      // Characters among the favourites are left out: pickerItems() takes those from the character
      // list, so only the other slugs need resolving.
      const slugs = favoriteSlugs().filter((slug) => !characterFromFavorite(slug));
      imageCases = slugs.length > 0 ? await resolvePromptLibraryCases(studio, slugs) : [];
      if (isCurrent()) picker.refresh({ loading: false, imageCases, favoriteSlugs: favoriteSlugs() });
    } catch (error) {
      console.warn("The favorite pictures could not be read.", error);
      if (isCurrent()) picker.refresh({ loading: false, loadFailed: true });
    }
  }

  const picker = openPromptCorvantaReferencePicker({
    initialTab: tab,
    targetMedia: media,
    characters: PROMPT_CORVANTA_BROWSABLE_CHARACTERS,
    favoriteSlugs: favoriteSlugs(),
    imageCases,
    loading: true,
    loadFailed: false,
    retry: () => void load(),
    onSelect: use,
    onClose() {
      isOpen = false;
      // A dialog reports its closing only after close() has returned. By then a newer picker may
      // be in this field, and must stay there.
      if (studio.promptCorvantaReferencePicker === picker) studio.promptCorvantaReferencePicker = undefined;
    },
  });
  studio.promptCorvantaReferencePicker = picker;
  // Must come after the assignment of picker, which load() uses in its first line.
  void load();
}

/** The studio has usually read them when it was opened. */
async function readFavorites(studio: ImageStudio): Promise<void> {
  const isReady = () => !studio.options.loadFavorites || studio.favoritesStatus === "ready";
  if (!isReady()) await refreshPromptCorvantaFavorites(studio);
  // Asks for the status again instead of relying on the refresh to reject.
  if (!isReady()) throw new Error("The account's favorites are unavailable.");
}
