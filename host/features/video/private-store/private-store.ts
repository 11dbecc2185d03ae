/*
 * Puts attachments and renders behind one object whose whole state lies in a single store file.
 * Files are digested before a change enters the store's queue, so slow reading doesn't hold up
 * other changes. Whatever hands out a path or a settlement inspects the file again first, since
 * the stored verified flag only tells how things were when it was recorded. registerRender creates
 * the ids that the later calls take: artifact ids for resolveArtifact, the render id for
 * resolveRetry and updateRender.
 */
import { randomUUID } from "node:crypto";
import { assertIdentifier } from "../../../../shared/video/identifiers.ts";
import type {
  VideoCorvantaArtifactKind,
  VideoCorvantaRenderResult,
  VideoCorvantaRetryOperation,
} from "../../../../shared/video/render.ts";
import { allowedRetryOperations, type RenderRegistration, type ResolvedMaterial } from "../files/artifacts.ts";
import { type BindRequest, bindAttachments, type FrozenBindings, resolveAttachments } from "./attachment-bindings.ts";
import {
  isUnchanged,
  pinArtifacts,
  publicRender,
  sameStoredPath,
  type VideoCorvantaRenderRecord,
} from "./render-records.ts";
import type { VideoCorvantaSettlement, VideoCorvantaSettlementCandidate } from "./settlement-reconciler.ts";
import { openStoreFile, type StoreFile } from "./store-file.ts";

/**
 * Keeps, outside every workspace, which files a confirmed video uses and which files its render made. Paths stay in the
 * host: the model and the page only get ids.
 */
export class VideoCorvantaPrivateStore {
  readonly #file: StoreFile;
  readonly #randomId: () => string;

  /**
   * By default an id's random part is a UUID without its dashes, 32 hexadecimal digits. A caller
   * may pass another source, which must not repeat itself, because records are looked up by id
   * alone.
   */
  constructor(root: string, { randomId = (): string => randomUUID().replaceAll("-", "") } = {}) {
    this.#file = openStoreFile(root);
    this.#randomId = randomId;
  }

  bindAttachments(request: BindRequest): Promise<void> {
    return bindAttachments(this.#file, request);
  }

  resolveAttachments(request: FrozenBindings): Promise<ResolvedMaterial[]> {
    return resolveAttachments(this.#file, request);
  }

  async registerRender({ artifacts, ...identity }: RenderRegistration): Promise<VideoCorvantaRenderResult> {
    // Rejects if a verified artifact can't be inspected, and then no render is stored.
    const pinned = await pinArtifacts(artifacts);
    const render: VideoCorvantaRenderRecord = {
      renderId: `vr_${this.#randomId()}`,
      ...identity,
      artifacts: pinned.map(({ kind, ...rest }) => ({ kind, artifactId: `va_${this.#randomId()}`, ...rest })),
    };
    // Added at the end, which keeps the list oldest first; findVerifiedMp4Settlement relies on
    // that order.
    await this.#file.mutate(({ renders }) => renders.push(render));
    return publicRender(render);
  }

  /** After a retry. What was verified must still be there, unchanged. */
  async updateRender(
    update: { renderId: string } & Pick<RenderRegistration, "status" | "artifacts">,
  ): Promise<VideoCorvantaRenderResult> {
    assertIdentifier(update.renderId, "renderId");
    const pinned = await pinArtifacts(update.artifacts);
    // The record is edited in place on a state read just for this change. A throw part of the way
    // leaves the stored document untouched, even though the status has already been set in memory.
    return this.#file.mutate(({ renders }) => {
      const render = findRender(renders, update.renderId);
      render.status = update.status;
      render.artifacts = render.artifacts.map((before) => {
        // The pinned values carry no artifactId, so the old id survives the spread. An unverified
        // MP4 with id "va_1" and path null becomes a verified one with a path, still as "va_1".
        const after = { ...before, ...pinned.find(({ kind }) => kind === before.kind) };
        // This also stops a verified artifact from being downgraded: a failed one has a null
        // identity, which equals nothing.
        if (before.verified && !sameStoredPath(before.identity, after.identity)) throw changed(before.kind);
        return after;
      });
      return publicRender(render);
    });
  }

  async resolveArtifact(
    artifactId: string,
  ): Promise<{ artifactId: string; kind: VideoCorvantaArtifactKind; path: string }> {
    assertIdentifier(artifactId, "artifactId");
    const { renders } = await this.#file.read();
    const artifact = renders.flatMap(({ artifacts }) => artifacts).find((stored) => stored.artifactId === artifactId);
    if (!artifact) throw new Error("Unknown Video Corvanta artifact");
    const { kind, path, verified, identity } = artifact;
    // Stops here for an artifact whose render failed, before any file is inspected.
    if (!verified || !path || !identity) throw new Error("Video Corvanta artifact is not verified");
    // False means that the file is there but differs. If it can't be inspected, the inspection's
    // own error comes through instead.
    if (!(await isUnchanged(artifact))) throw new Error("Verified Video Corvanta artifact changed");
    return { artifactId, kind, path };
  }

  async resolveRetry(renderId: string, operation: VideoCorvantaRetryOperation) {
    const render = findRender((await this.#file.read()).renders, renderId);
    if (!allowedRetryOperations(render).includes(operation)) throw new Error("Video Corvanta retry is not allowed");
    // A retry builds on what is already verified, so those files must be intact. Unverified
    // artifacts have no path to compare and are skipped.
    for (const artifact of render.artifacts) {
      if (artifact.verified && !(await isUnchanged(artifact))) throw changed(artifact.kind);
    }
    function slot(kind: VideoCorvantaArtifactKind) {
      // The defaults serve a kind that has no record. A failed artifact gives the same pair,
      // because its stored path is null already.
      const { path = null, verified = false } = render.artifacts.find((artifact) => artifact.kind === kind) ?? {};
      return { path, verified };
    }
    const { sceneHash, runtimeVersion, protocolVersion } = render;
    const slots = { project: slot("remotion_project"), preview: slot("html_preview"), mp4: slot("mp4") };
    return { renderId, sceneHash, runtimeVersion, protocolVersion, ...slots };
  }

  /** The newest complete render of this context whose MP4 is intact. */
  async findVerifiedMp4Settlement({
    taskId,
    frozenEnvelopeHash,
  }: VideoCorvantaSettlementCandidate): Promise<VideoCorvantaSettlement | undefined> {
    assertIdentifier(taskId, "taskId");
    assertIdentifier(frozenEnvelopeHash, "frozenEnvelopeHash");
    const renders = (await this.#file.read()).renders.filter(
      (render) => render.taskId === taskId && render.frozenEnvelopeHash === frozenEnvelopeHash,
    );
    // filter has made a new array, so reversing it in place leaves the order of the state alone.
    // The search ends at the first intact match, and older files aren't digested.
    for (const { renderId, status, artifacts } of renders.reverse()) {
      const mp4 = artifacts.find(({ kind, verified }) => kind === "mp4" && verified);
      // A file that is gone counts as changed.
      if (status === "complete" && mp4 && (await isUnchanged(mp4).catch(() => false)))
        return { renderId, taskId, frozenEnvelopeHash, status, mp4ArtifactId: mp4.artifactId };
    }
    return undefined;
  }

  /**
   * Reports what is recorded without inspecting files, so `verified` here doesn't prove that a
   * file is still intact. Paths, digests and envelope hashes are left out.
   */
  async publicSnapshot() {
    const { attachments, renders } = await this.#file.read();
    return {
      attachmentBindings: attachments.map(({ sessionId, role, attachmentId }) => ({ sessionId, role, attachmentId })),
      renders: renders.map((render) => {
        const { status, artifacts } = publicRender(render);
        return { renderId: render.renderId, status, artifacts };
      }),
    };
  }
}

const changed = (kind: VideoCorvantaArtifactKind) => new Error(`Verified Video Corvanta ${kind} changed`);

/**
 * Throws instead of returning undefined, which inside mutate also prevents the write.
 */
function findRender(renders: VideoCorvantaRenderRecord[], renderId: string): VideoCorvantaRenderRecord {
  const render = renders.find((stored) => stored.renderId === renderId);
  if (!render) throw new Error("Unknown Video Corvanta render");
  return render;
}
