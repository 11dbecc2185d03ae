/*
 * Defines what a render job is given and what it yields, and holds the checks a retry must pass.
 * `slots` sets up one record for each artifact before any work is done. `validRetry` compares a
 * job with the earlier render it names, and returns that render only if it matches and the paths
 * lie in the right roots.
 */
import { isAbsolute, join } from "node:path";
import type { VideoCorvantaRenderStatus } from "../../../../shared/video/render.ts";
import type { RenderFailure } from "../../../../shared/video/render-failure.ts";
import type { TerminalArtifact } from "../files/artifacts.ts";
import { isWithin } from "../files/link-free-path.ts";
import { safeAncestors, safeRoots } from "../publishing/safe-paths.ts";
import type { RuntimeTools } from "../runtime/installed-tools.ts";
import type { Audio } from "../verification/artifact-verifier.ts";
import type { ChildCommand } from "./child-process.ts";
import type { VideoCorvantaRenderProgressFrame } from "./progress-frames.ts";

/**
 * A verified artifact must have a path; an unverified one may have none.
 */
type PriorArtifact = { verified: true; path: string } | { verified: false; path: string | null };

/** The published render whose project a retry starts from. */
export interface PriorRender {
  project: { path: string; verified: boolean; sceneHash: string; runtimeVersion: string; protocolVersion: string };
  preview: PriorArtifact;
  mp4: PriorArtifact;
}

export interface RenderJob {
  operation: "render" | "retry_export" | "retry_preview";
  stagingRoot: string;
  outputRoot: string;
  /** These three are in the staging root. */
  project: string;
  preview: string;
  mp4: string;
  sceneHash: string;
  durationFrames: number;
  audio: Audio;
  runtimeVersion: string;
  protocolVersion: string;
  /**
   * Needed by the two retry operations; `validRetry` throws without it.
   */
  retry?: PriorRender;
}

export interface VideoCorvantaRenderJob extends RenderJob, RuntimeTools {
  renderId: string;
}

export interface ArtifactSlot extends TerminalArtifact {
  /** The job has published the artifact at `path`, or found it there verified. */
  exists: boolean;
}

export interface RenderOutcome {
  status: VideoCorvantaRenderStatus;
  artifacts: ArtifactSlot[];
  progress: VideoCorvantaRenderProgressFrame[];
  /** Of the driver's first run. */
  command: ChildCommand;
}

/** What leaves the render's thread. */
export interface RenderEnding extends Pick<RenderOutcome, "status" | "artifacts"> {
  failure?: RenderFailure | undefined;
  /** The driver's own words for it. They may come from the scene. */
  complaint?: string | undefined;
}

export function slots({ outputRoot }: RenderJob, retry?: PriorRender) {
  // A verified earlier artifact starts as "pending", because its old verdict isn't taken over as
  // the new one, and anything else starts as "missing". Without an earlier path the default
  // applies, so an mp4 with path null gets `video.mp4` in the output root.
  const slot = (kind: ArtifactSlot["kind"], name: string, prior?: { path: string | null; verified: boolean }) =>
    ({
      kind,
      path: prior?.path ?? join(outputRoot, name),
      exists: false,
      verificationState: prior?.verified ? "pending" : "missing",
    }) as ArtifactSlot;
  return {
    project: slot("remotion_project", "project", retry?.project),
    preview: slot("html_preview", "preview", retry?.preview),
    mp4: slot("mp4", "video.mp4", retry?.mp4),
  };
}

/**
 * Checks the values at run time and doesn't rely on their types. The comparisons need no file
 * access and run first; the checks of the folders follow.
 */
export async function validRetry(job: RenderJob): Promise<PriorRender> {
  const { retry, outputRoot, stagingRoot } = job;
  const isIn = (root: string, path: unknown) => typeof path === "string" && isAbsolute(path) && isWithin(root, path);
  // The order matters: once the first condition has proved that `retry.project` exists, the later
  // ones can read it. The project must lie in the output root and not in the staging root, which
  // is temporary.
  const isSameRender =
    retry?.project?.verified === true &&
    (["sceneHash", "runtimeVersion", "protocolVersion"] as const).every((key) => retry.project[key] === job[key]) &&
    [retry.preview, retry.mp4].every((prior) => typeof prior?.verified === "boolean") &&
    [outputRoot, stagingRoot].every((root) => isAbsolute(root)) &&
    isIn(outputRoot, retry.project.path) &&
    !isIn(stagingRoot, retry.project.path);
  if (!isSameRender) throw new Error("retry identity is invalid");
  await safeRoots(stagingRoot, outputRoot);
  // Only verified artifacts need a path in the output root, as an unverified one may have null.
  if ([retry.preview, retry.mp4].some(({ verified, path }) => verified && !isIn(outputRoot, path))) {
    throw new Error("retry identity is invalid");
  }
  // A retry writes a single artifact, and it must go into staging, so a job that points straight
  // at the published file is refused.
  const target = job.operation === "retry_export" ? job.mp4 : job.preview;
  if (!isIn(stagingRoot, target)) throw new Error("retry target is invalid");
  await safeAncestors(stagingRoot, target);
  return retry;
}
