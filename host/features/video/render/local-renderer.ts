/*
 * Carries out a render from the permission check to the registered result. The executor first
 * compares the request with the authority, resolves the attachments and has the scene checked;
 * only then does it prepare the output parent and the runtime. It writes the project into a
 * private staging folder, runs the job and registers what was published in the output folder. The
 * staging folder is removed however the job ends, and the output folder only if it is empty.
 */
import { mkdir, mkdtemp, realpath, rm, rmdir } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { VideoCorvantaAttachmentBinding } from "../../../../shared/video/attachment-roles.ts";
import {
  VIDEO_CORVANTA_ARTIFACT_KINDS,
  type VideoCorvantaRenderAuthority,
  type VideoCorvantaRenderRequest,
  type VideoCorvantaRenderResult,
} from "../../../../shared/video/render.ts";
import { isSceneFault } from "../../../../shared/video/render-failure.ts";
import {
  isCompleteArtifactSet,
  mp4Sidecar,
  type RenderRegistration,
  type ResolvedMaterial,
  type TerminalArtifact,
} from "../files/artifacts.ts";
import { isWithin } from "../files/link-free-path.ts";
import { sha256OfText } from "../files/text-digest.ts";
import { writeVideoCorvantaProject } from "../project/write-project.ts";
import type { VideoCorvantaLocalRuntime } from "../runtime/installed-tools.ts";
import type { SceneToCheck, ValidatedVideoCorvantaScene } from "../scene/scene-records.ts";
import { assertRenderAuthority, assertResolvedMaterials } from "./check-request.ts";
import { chooseScene } from "./choose-scene.ts";
import { prepareOutputParent, renderScope } from "./output-folder.ts";
import type { RenderEnding, VideoCorvantaRenderJob } from "./render-job.ts";
import { SceneFaultError } from "./scene-fault.ts";

export interface RenderControls {
  signal?: AbortSignal | undefined;
  /** Rises from 0 to 100. */
  onProgress?(percent: number): void;
}

/** What the executor needs of the private store. */
export interface RenderStore {
  /**
   * The answer is compared with the bindings before it is used.
   */
  resolveAttachments(request: {
    sessionId: string;
    frozenEnvelopeHash: string;
    bindings: VideoCorvantaAttachmentBinding[];
  }): Promise<ResolvedMaterial[]>;
  registerRender(registration: RenderRegistration): Promise<VideoCorvantaRenderResult>;
}

export interface VideoCorvantaRendererDependencies extends RenderStore {
  /** Renders are staged below it. */
  dataRoot: string;
  /** The default for renders outside a workspace. The executor writes where the authority says. */
  outputRoot?: string;
  checkScene(scene: SceneToCheck): Promise<ValidatedVideoCorvantaScene>;
  ensureRuntime(): Promise<VideoCorvantaLocalRuntime>;
  runRender(job: VideoCorvantaRenderJob, controls: RenderControls): Promise<RenderEnding>;
}

export type RenderExecutor = (
  request: VideoCorvantaRenderRequest,
  authority: VideoCorvantaRenderAuthority,
  controls?: RenderControls,
) => Promise<VideoCorvantaRenderResult>;

export const stagingParentOf = (dataRoot: string): string => resolve(dataRoot, "video-corvanta-staging");

/**
 * Turns a permitted request into a registered render. A refused scene has touched neither a folder nor the runtime, and
 * one that can't be drawn leaves nothing behind.
 */
export function createVideoCorvantaLocalRenderer(dependencies: VideoCorvantaRendererDependencies): RenderExecutor {
  return async (request, authority, controls = {}) => {
    const { taskId, frozenEnvelopeHash, recipeHash, attachmentBindings: bindings } = request;
    assertRenderAuthority(request, authority);
    const materials = await dependencies.resolveAttachments({ sessionId: taskId, frozenEnvelopeHash, bindings });
    assertResolvedMaterials(bindings, materials);
    const scene = await dependencies.checkScene(chooseScene(request, authority.clipCustomization, materials));

    const outputParent = await prepareOutputParent(authority);
    // The template, its identity and the registries go into the project; the rest, with the two
    // versions, goes into the job.
    const { template, templateIdentity, trustedRegistries, ...tools } = await dependencies.ensureRuntime();
    // Preparing the runtime may take long, so an abort during it is noticed here, before this
    // render has folders of its own.
    controls.signal?.throwIfAborted();
    const { outputRoot, stagingRoot } = await makeFolders(
      dependencies.dataRoot,
      outputParent,
      renderScope(taskId, frozenEnvelopeHash),
    );
    // The folders are made before the `try` on purpose. When a second render of the same scope
    // fails because the folder exists, the `finally` must not touch the folder of the first.
    try {
      const { projectRoot, sceneHash } = await writeVideoCorvantaProject({
        stagingRoot,
        outputName: "project",
        scene,
        materials,
        template,
        templateIdentity,
        trustedRegistries,
        identity: { selectedStyleKey: request.selectedStyle.styleKey, recipeHash, frozenEnvelopeHash },
      });
      const job: VideoCorvantaRenderJob = {
        operation: "render",
        renderId: frozenEnvelopeHash,
        stagingRoot,
        outputRoot,
        project: projectRoot,
        preview: join(stagingRoot, "preview"),
        mp4: join(stagingRoot, "video.mp4"),
        sceneHash,
        durationFrames: scene.durationFrames,
        audio: "silent",
        ...tools,
      };
      const outcome = await dependencies.runRender(job, controls);
      // A verified video is worth keeping even if the scene was at fault elsewhere, so such an
      // outcome is registered instead of thrown.
      const hasVideo = outcome.artifacts.some(
        ({ kind, verificationState }) => kind === "mp4" && verificationState === "verified",
      );
      if (isSceneFault(outcome.failure) && !hasVideo && outcome.status !== "cancelled") {
        // The corrected scene is rendered into the same place. Whatever else lies there is the user's.
        const published = outcome.artifacts.flatMap(({ path }) => (path ? [path, mp4Sidecar(path)] : []));
        // With these gone, `rmdir` below can remove the empty folder, and the exclusive `mkdir`
        // succeeds when the same scope is rendered again. `force` ignores paths that were never
        // written, such as the sidecar of a folder.
        for (const path of published) await rm(path, { recursive: true, force: true, maxRetries: 3 });
        throw new SceneFaultError(outcome.failure, outcome.complaint);
      }
      const { status, artifacts, retry } = await dependencies.registerRender({
        taskId,
        frozenEnvelopeHash,
        recipeHash,
        sceneHash,
        runtimeVersion: tools.runtimeVersion,
        protocolVersion: tools.protocolVersion,
        status: outcome.status,
        artifacts: terminalArtifacts(outcome.artifacts, outputRoot),
      });
      // `retry` and `failure` are left out when absent instead of being set to undefined.
      return { status, artifacts, ...(retry && { retry }), ...(outcome.failure && { failure: outcome.failure }) };
    } finally {
      // A leftover must not turn a registered video into a failure; the next start removes it.
      await rm(stagingRoot, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
      // Goes only if it is empty: a render that was stopped has published nothing.
      await rmdir(outputRoot).catch(() => {});
    }
  };
}

/** The output folder is created exclusively, so that one scope is rendered into at most once. */
async function makeFolders(dataRoot: string, outputParent: string, scope: string) {
  const stagingParent = stagingParentOf(dataRoot);
  const outputRoot = join(outputParent, scope);
  await mkdir(stagingParent, { recursive: true, mode: 0o700 });
  // Not recursive, unlike the call above, so it fails if the folder already exists.
  await mkdir(outputRoot, { mode: 0o700 });
  // `mkdtemp` adds random characters, so leftovers of an earlier attempt are never reused. The
  // real path of the parent keeps links out of the job's staging paths.
  const stagingRoot = await mkdtemp(join(await realpath(stagingParent), `vc-${sha256OfText(scope).slice(0, 12)}-`));
  return { outputRoot, stagingRoot };
}

/**
 * Brings the artifacts into the fixed order of the kinds and drops other fields, such as `exists`.
 * The check for a complete set comes first because the lookup below assumes an entry for each
 * kind.
 */
function terminalArtifacts(artifacts: readonly TerminalArtifact[], outputRoot: string): TerminalArtifact[] {
  if (!isCompleteArtifactSet(artifacts)) throw new Error("Video Corvanta renderer returned an invalid artifact set");
  return VIDEO_CORVANTA_ARTIFACT_KINDS.map((kind) => {
    const { path, verificationState } = artifacts.find((artifact) => artifact.kind === kind)!;
    // Applies to artifacts that were not produced as well, so they too need a path in the output
    // folder.
    if (!path || !isWithin(outputRoot, path))
      throw new Error("Video Corvanta renderer returned an unsafe artifact path");
    // A finished render has nothing left to wait for: a preview that is "missing" is registered as
    // "failed", with the path it would have had.
    return {
      kind,
      path: resolve(path),
      verificationState: verificationState === "missing" ? "failed" : verificationState,
    };
  });
}
