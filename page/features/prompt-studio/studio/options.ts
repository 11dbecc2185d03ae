/*
 * Builds the one object through which the image studio reaches what lies outside it. Many members
 * hand on a service of the page unchanged; the others are small closures that gather an argument
 * or wait for another studio first. Building the object loads no studio: video and drama are asked
 * for when a member that needs them is called.
 */
import { openPromptCorvantaImagePreview } from "../../../conversation/media/lightbox.ts";
import { confirmPromptCorvantaGeneration } from "../billing/confirm-generation.ts";
import { collectPromptCorvantaImageHistory } from "../history/collect-history.ts";
import { accountIdentity, type StudioPage } from "../studio-page.ts";
import { openPromptCorvantaVideoCase } from "../video/entries/open-case.ts";
import { openPromptCorvantaVideoPanel } from "../video/entries/open-panel.ts";
import { appendImportedPromptCorvantaVideoReference } from "../video/references/character-import.ts";
import { appendImportedPromptCorvantaVideoLibraryReference } from "../video/references/library-import.ts";
import type { ImageStudioOptions } from "./image-studio.ts";

/** Connects the image studio with the window, the account and the video studio. */
export function imageStudioOptions(page: StudioPage): ImageStudioOptions {
  const { studios } = page;
  // Their methods are passed on below without their object, so they have to work without `this`.
  const { accountSync, billing, mediaAccount } = studios;
  const video = async () => (await studios.load("video")).studio;
  return {
    notify: studios.notify,
    imageBilling: billing.image,
    confirmGeneration: confirmPromptCorvantaGeneration,
    loadFavorites: accountSync.loadFavorites,
    saveFavorites: accountSync.saveFavorites,
    loadAccountTasks: mediaAccount.tasks,
    recoverImage: mediaAccount.recoverImage,
    // The threads are read at each call, so a later load sees the list of that moment.
    loadHistory: () => collectPromptCorvantaImageHistory(page.recentThreads(), studios.loadSession),
    loadSession: studios.loadSessionFresh,
    accountIdentity: () => accountIdentity(page),
    loadRevisionDraftSessions: studios.loadRevisionDraftSessions,
    onGenerationComplete: studios.onGenerationComplete,
    onResultViewed: studios.onResultViewed,
    previewResults: openPromptCorvantaImagePreview,
    revisionUnavailableReason: studios.revisionUnavailableReason,
    rememberDirection: studios.rememberDirection,
    openHistorySession: studios.openHistorySession,
    drama: {
      loadAssets: page.api.listPromptCorvantaDramaAssets,
      createAsset: page.api.createPromptCorvantaDramaAsset,
      // Only loads the drama studio and gives it the material; bringing it into sight is left to
      // `show`.
      applyMaterial: async (origin, asset) => (await studios.load("drama")).applyMaterial(origin, asset),
      show: () => void studios.open("drama"),
    },
    async openVideoCreator(options) {
      openPromptCorvantaVideoPanel(await video(), options);
    },
    openVideoCase: async (item) => openPromptCorvantaVideoCase(await video(), item),
    useCharacterVideoReference: async (id) => appendImportedPromptCorvantaVideoReference(await video(), id),
    // `isCurrent` goes along as a function, not as its answer, because the answer can change while
    // the video studio loads.
    useLibraryVideoReference: async (picture, isCurrent) =>
      appendImportedPromptCorvantaVideoLibraryReference(await video(), picture, isCurrent),
  };
}
