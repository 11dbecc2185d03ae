import { openPromptCorvantaImagePreview } from "../../../conversation/media/lightbox.ts";
import { confirmPromptCorvantaGeneration } from "../billing/confirm-generation.ts";
import { collectPromptCorvantaImageHistory } from "../history/collect-history.ts";
import type { StudioPage } from "../studio-page.ts";
import type { ImageStudioOptions } from "./image-studio.ts";

/** Connects the image studio with the window, the account and the video studio. */
export function imageStudioOptions(page: StudioPage): ImageStudioOptions {
  const { studios } = page;
  const { accountSync, billing, mediaAccount } = studios;
  return {
    notify: studios.notify,
    imageBilling: billing.image,
    confirmGeneration: confirmPromptCorvantaGeneration,
    loadFavorites: accountSync.loadFavorites,
    saveFavorites: accountSync.saveFavorites,
    loadAccountTasks: mediaAccount.tasks,
    loadHistory: () => collectPromptCorvantaImageHistory(page.recentThreads(), studios.loadSession),
    loadSession: studios.loadSessionFresh,
    loadRevisionDraftSessions: studios.loadRevisionDraftSessions,
    onGenerationComplete: studios.onGenerationComplete,
    onResultViewed: studios.onResultViewed,
    previewResults: openPromptCorvantaImagePreview,
    revisionUnavailableReason: studios.revisionUnavailableReason,
    rememberDirection: studios.rememberDirection,
    openHistorySession: studios.openHistorySession,
    // The video studio isn't part of the panel yet.
    openVideoCreator: () => void studios.open("video"),
    openVideoCase: () => false,
    useCharacterVideoReference: async () => false,
    useLibraryVideoReference: async () => false,
  };
}
