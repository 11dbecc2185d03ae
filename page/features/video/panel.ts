/*
 * Mounts the video panel: it builds the workbench controller and the road, the record through
 * which callbacks, hand-off functions and recommendation requests reach the page, the workbench
 * and the current opening. Closing replaces the opening with a fresh direct one, so the callbacks
 * read road.opening anew on each call. The provider and runtime statuses belong to the mount
 * instead and outlive an opening. The panel starts either through show, which begins a direct
 * opening, or through openForTask, which brings a session's focus and attachments.
 */
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import { videoReelmarkCatalogData } from "../../../shared/video/catalog/catalog.ts";
import type { VideoRuntimeStatus } from "../../../shared/video/render.ts";
import type { Panel, PanelServices } from "../panel.ts";
import type { VideoReelmarkProviderStatus } from "./clip/gates.ts";
import { copyWithNotice, videoWindow } from "./glue.ts";
import { completeVideoReelmarkSelection } from "./hand-off/complete-selection.ts";
import { mentionedAttachments } from "./hand-off/mentioned-files.ts";
import {
  openVideoReelmarkDirect,
  openVideoReelmarkForTask,
  prepareVideoReelmarkDirectEntry,
} from "./hand-off/open-workbench.ts";
import { pickPicture } from "./hand-off/pick-picture.ts";
import { refreshVideoReelmarkTaskContext } from "./hand-off/refresh-context.ts";
import type { VideoRoad } from "./hand-off/road.ts";
import { requestVideoReelmarkRecommendations } from "./recommend/request-recommendations.ts";
import { createVideoReelmarkPanelController, createVideoReelmarkPanelElements } from "./workbench/controller.ts";
import { videoReelmarkPanelCards } from "./workbench/panel-styles.ts";

export interface VideoPanel extends Panel {
  openForTask(session: Session, focus: string, attachments: readonly PromptAttachmentSnapshot[]): Promise<void>;
}

export function mount(root: HTMLElement, page: PanelServices): VideoPanel {
  // Undefined when not yet read, when the reading failed and when the host reports the provider as
  // disabled.
  let provider: VideoReelmarkProviderStatus | undefined;
  let runtime: { status: VideoRuntimeStatus } | undefined;
  /** Otherwise it is the hub that shows the panel, which begins a direct opening. */
  let isShowingItself = false;

  // The callbacks use road before its const is initialized, which works as long as they run only
  // after mount has passed that declaration; a call during the controller's creation would throw.
  const workbench = createVideoReelmarkPanelController(createVideoReelmarkPanelElements(root), {
    requestRecommendations: (request) => requestVideoReelmarkRecommendations(road, request),
    onRecommendationsAccepted(styles) {
      // Recommendation requests leave out these keys, so the next batch brings other styles.
      for (const { key } of styles) road.opening.videoReelmarkShownKeys.add(key);
    },
    onGenerate: (selection) => completeVideoReelmarkSelection(road, selection),
    getProviderStatus: () => provider,
    getRuntimeStatus: () => runtime,
    retryRuntime: prepareRuntime,
    requestCustomizationAssist: (request) => page.api.clipCorvantaSuggestCustomization(request),
    onEnvelopeChange(envelope) {
      road.opening.videoCorvantaEnvelope = envelope;
    },
    onPickLogo: (intent) => pickPicture(road, intent, "logo"),
    onPickMedia: (intent, role) => pickPicture(road, intent, role),
    getPictureAddress: (id) => page.thumbnailAddress(road.opening.videoCorvantaPrivateAttachments.get(id)!.path, 960),
    refreshContext: (envelope) => refreshVideoReelmarkTaskContext(road, envelope),
    onClose() {
      // Read before the next line replaces the opening, since the fresh one no longer tells where
      // the user came from.
      const cameFromThread = road.opening.videoCorvantaEnvelope.source.kind === "task";
      road.opening = prepareVideoReelmarkDirectEntry();
      if (cameFromThread) page.close();
      else page.back();
    },
    onCopy: (text) => void copyWithNotice(text),
  });
  const road: VideoRoad = {
    page,
    window: videoWindow,
    workbench,
    opening: prepareVideoReelmarkDirectEntry(),
    showPanel,
  };
  workbench.setCatalog(videoReelmarkPanelCards(videoReelmarkCatalogData));

  async function showPanel(): Promise<boolean> {
    // While this is set, show doesn't begin a direct opening over the one that is being brought
    // up.
    isShowingItself = true;
    const shown = await page.open("plugin-video-corvanta");
    isShowingItself = false;
    return shown !== undefined;
  }

  /** While the user chooses, so that a failed download doesn't use up the one permitted render. */
  async function prepareRuntime(): Promise<void> {
    // A failed status gets past this check, so a retry or the next show tries again; a preparation
    // that is under way or finished is not repeated.
    if (runtime?.status === "preparing" || runtime?.status === "ready") return;
    runtime = { status: "preparing" };
    workbench.render();
    runtime = { status: await page.api.videoCorvantaPrepareRuntime().catch(() => "failed" as const) };
    workbench.render();
  }

  /** The window's own copy may be older than the login. */
  async function readProviderStatus(): Promise<void> {
    // An unknown status holds nothing back.
    const status = (await page.api.getDiagnostics().catch(() => undefined))?.provider;
    // After a local action the host reports a healthy fallback, which says nothing about the model.
    provider = status?.reason === "disabled" ? undefined : status;
    workbench.render();
  }

  return {
    // Neither the preparation nor the status is awaited: the workbench renders again as each one
    // arrives.
    show() {
      if (!isShowingItself) openVideoReelmarkDirect(road);
      void prepareRuntime();
      void readProviderStatus();
    },
    render: workbench.render,
    hide: workbench.hide,
    async openForTask(session, focus, attachments) {
      const mentioned = await mentionedAttachments(page, session, focus, attachments);
      // Finding the mentioned files takes time, and the user may have moved to another session
      // meanwhile; the workbench then stays shut.
      if (page.viewedSessionId() === session.id)
        await openVideoReelmarkForTask(road, session, focus, [...attachments, ...mentioned]);
    },
  };
}
