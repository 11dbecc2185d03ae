/*
 * Joins the video feature to the host: its state, the operations on it, what is saved and
 * restored, and the requests it answers. The state is created once from the host's options, with
 * the renderer and the settlement reconciler sharing one private store. Permission state moves
 * between memory and the saved record through the save and restore entries, while running renders
 * are kept in memory and make the host report itself as busy. Settlement goes back through the
 * host's own operations, so the host must be complete before a reconciling pass begins.
 */
import { join } from "node:path";
import { RENDERED_CLIP_PREFIX } from "../../../shared/video/artifact-reference.ts";
import type { VideoCorvantaRenderAuthority } from "../../../shared/video/render.ts";
import { canonicalPath } from "../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import {
  awaitsVideoRender,
  confirmVideoSelection,
  persistVideoCorvantaContext,
  videoRenderAuthorityOfTurn,
} from "./permission/grant-authority.ts";
import { missingVideoReason } from "./permission/render-report.ts";
import { executeVideoCorvantaRenderToolCall } from "./permission/render-tool-call.ts";
import { restoreRenderPermissions } from "./permission/restore-authority.ts";
import {
  getVideoCorvantaSettlementRecoveryCandidates,
  reconcileVideoCorvantaSettlement,
  settleRenderingTurns,
} from "./permission/settle-render.ts";
import { VideoCorvantaPrivateStore } from "./private-store/private-store.ts";
import { createVideoCorvantaSettlementReconciler } from "./private-store/settlement-reconciler.ts";
import type { RenderExecutor } from "./render/local-renderer.ts";
import { createLazyRenderer, type LazyRenderer, VIDEO_PLUGIN_ID } from "./renderer.ts";
import { answerVideoRequests, serveRenderedClip } from "./requests.ts";

export interface VideoState {
  /**
   * Holds at most one authority for a session: setting another replaces the first.
   */
  readonly videoCorvantaRenderAuthorityBySession: Map<string, VideoCorvantaRenderAuthority>;
  /** The identities for which a render call has been let through. */
  readonly consumedVideoCorvantaRenderIdentities: Set<string>;
  /** Those whose one correction of a refused scene has been granted. */
  readonly videoCorvantaSourceCorrectionUsedIdentities: Set<string>;
  /**
   * Isn't saved, so it starts empty after a restart; the busy message depends on it.
   */
  readonly runningVideoRenders: Set<string>;
  readonly videoPrivateStore: VideoCorvantaPrivateStore;
  readonly videoRenderer: LazyRenderer;
  /**
   * The one field that can be reassigned. It starts as the lazy renderer's render function, and
   * replacing it doesn't change which renderer is disposed of at the end.
   */
  videoCorvantaRenderExecutor: RenderExecutor;
  /** Shows every thread the finished video that it was never told of. Never rejects. */
  readonly reconcileVideoSettlements: () => Promise<void>;
}

/**
 * These are reached as methods of the host, as the reconciler below does when it calls two of them
 * without passing the host. A function added here must therefore take the host as its first
 * parameter, as resolveVideoArtifact does.
 */
const operations = {
  awaitsVideoRender,
  confirmVideoSelection,
  persistVideoCorvantaContext,
  videoRenderAuthorityOfTurn,
  executeVideoCorvantaRenderToolCall,
  missingVideoReason,
  getVideoCorvantaSettlementRecoveryCandidates,
  reconcileVideoCorvantaSettlement,
  /** The file of a verified, unchanged artifact. */
  resolveVideoArtifact: async (host: CorvantaBackendHost, artifactId: string): Promise<string> =>
    (await host.videoPrivateStore.resolveArtifact(artifactId)).path,
};

/**
 * Needs the host's options and storage root to be set already. The folder comes from the storage
 * layout if there is one, and otherwise lies directly under the storage root.
 */
function createVideoState(host: CorvantaBackendHost): VideoState {
  // The store refuses links, and the user's data folder may well lie behind one.
  const dataRoot = canonicalPath(
    host.options.storageLayout?.pluginRoot(VIDEO_PLUGIN_ID) ?? join(host.storageRoot, VIDEO_PLUGIN_ID),
  );
  const store = new VideoCorvantaPrivateStore(join(dataRoot, "state"));
  // The renderer gets the same store object that the reconciler searches, so both work on one
  // record of finished renders.
  const renderer = createLazyRenderer(host.options, dataRoot, store);
  return {
    videoCorvantaRenderAuthorityBySession: new Map(),
    consumedVideoCorvantaRenderIdentities: new Set(),
    videoCorvantaSourceCorrectionUsedIdentities: new Set(),
    runningVideoRenders: new Set(),
    videoPrivateStore: store,
    videoRenderer: renderer,
    videoCorvantaRenderExecutor: renderer.render,
    reconcileVideoSettlements: createVideoCorvantaSettlementReconciler({
      // The callbacks look up the host's methods when they are called, not now, as the host may
      // not have its operations while its state is still being created.
      getCandidates: () => host.getVideoCorvantaSettlementRecoveryCandidates(),
      findVerifiedMp4Settlement: (candidate) => store.findVerifiedMp4Settlement(candidate),
      reconcileSettlement: (settlement) => host.reconcileVideoCorvantaSettlement(settlement),
      settleTurns: () => settleRenderingTurns(host),
      // A candidate that fails is logged by its task, apart from the failure of a whole pass, so
      // the log tells which render is still unsettled.
      onCandidateError: ({ taskId }, error) => console.warn(`[video] The render of ${taskId} was not settled.`, error),
      onPassError: (error) => console.warn("[video] Finished renders could not be settled.", error),
    }),
  };
}

export const video: Subject<VideoState, typeof operations> = {
  operations,
  createState: createVideoState,
  // Lists the maps keyed by session, so that code which handles a session's state can find them.
  // The two identity sets aren't keyed that way and don't belong here.
  bySession: (host) => [host.videoCorvantaRenderAuthorityBySession],
  save: {
    // Spreading turns the map into pairs of session and authority, and the sets below into plain
    // arrays, because JSON would write a Map or a Set as an empty object. The restoring side has
    // to read these same names and shapes.
    videoCorvantaRenderAuthorities: (host) => [...host.videoCorvantaRenderAuthorityBySession],
    consumedVideoCorvantaRenderIdentities: (host) => [...host.consumedVideoCorvantaRenderIdentities],
    videoCorvantaSourceCorrectionUsedIdentities: (host) => [...host.videoCorvantaSourceCorrectionUsedIdentities],
  },
  restore: restoreRenderPermissions,
  answer: answerVideoRequests,
  serve: { [RENDERED_CLIP_PREFIX]: serveRenderedClip },
  // Gives false when nothing is running and otherwise the reason in both languages, so the result
  // serves as the test and the text at once.
  busy: ({ runningVideoRenders }) =>
    runningVideoRenders.size > 0 && { "zh-CN": "正在渲染视频", "en-US": "A video is being rendered" },
  dispose: { others: (host) => host.videoRenderer.dispose() },
};
