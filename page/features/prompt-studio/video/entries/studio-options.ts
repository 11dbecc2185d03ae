/*
 * Builds the options through which the studio reaches the account, its billing and its threads,
 * mostly by handing on the page's own services. The history is collected over the recent threads,
 * while a single job is looked up in its own thread, loaded fresh. Previews are filled in place,
 * and one that can't be shown is reported through a callback.
 */
import { hydrateLocalVideoPreview } from "../../../../conversation/media/local-video-preview.ts";
import { confirmPromptCorvantaGeneration } from "../../billing/confirm-generation.ts";
import { accountIdentity, type StudioPage } from "../../studio-page.ts";
import {
  collectPromptCorvantaVideoHistory,
  collectPromptCorvantaVideoHistoryForSession,
} from "../results/collect-history.ts";
import type { VideoStudioOptions } from "../studio.ts";

/** What the window, the account and its threads give the studio. The tab adds what leads to the other tabs. */
export function videoStudioOptions(page: StudioPage): VideoStudioOptions {
  const { studios } = page;
  return {
    api: page.api,
    videoBilling: studios.billing.video,
    notify: studios.notify,
    confirmGeneration: confirmPromptCorvantaGeneration,
    revisionUnavailableReason: studios.revisionUnavailableReason,
    hydrateReferencePreview(media, path, onFailure) {
      void showPreview(page, media, path).then((isShown) => isShown || onFailure());
    },
    // Worked out at each call, not once when the options are built.
    accountIdentity: () => accountIdentity(page),
    loadSession: studios.loadSessionFresh,
    loadAccountTasks: () => studios.mediaAccount.tasks(),
    loadRevisionDraftSessions: studios.loadRevisionDraftSessions,
    loadHistory: () => collectPromptCorvantaVideoHistory(page.recentThreads(), studios.loadSession),
    async loadJob(jobId, sessionId) {
      // A thread that isn't there and a job that isn't in it both end in null.
      const session = await studios.loadSessionFresh(sessionId);
      const entries = session ? collectPromptCorvantaVideoHistoryForSession(session) : [];
      return entries.find(({ item }) => item.promptCorvanta?.jobId === jobId) ?? null;
    },
    rememberDirection: studios.rememberDirection,
    openHistorySession: studios.openHistorySession,
    onGenerationComplete: studios.onGenerationComplete,
    onResultViewed: studios.onResultViewed,
  };
}

async function showPreview(
  { api, thumbnailAddress }: StudioPage,
  media: HTMLImageElement | HTMLVideoElement,
  path: string,
): Promise<boolean> {
  if (media instanceof HTMLVideoElement) {
    await hydrateLocalVideoPreview(media, path, api.prepareLocalVideoPreview);
    // The outcome is read from the mark on the element, so anything but "failed" counts as shown.
    return media.dataset.loadState !== "failed";
  }
  // A failed lookup and one without an address come to the same: the picture's source stays
  // untouched and the answer is false.
  const address = await thumbnailAddress(path).catch(() => undefined);
  if (address !== undefined) media.src = address;
  return address !== undefined;
}
