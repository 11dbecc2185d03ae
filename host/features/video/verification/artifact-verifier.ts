/*
 * Judges finished artifacts by the facts that a probe measures, and throws at the first one that
 * doesn't fit. Each method asks the probe once and compares the answer with the scene hash and,
 * for moving pictures, the length that the caller expects. Previews and films end in the same test
 * of three sampled frames. A method that resolves has found nothing wrong; there is no other
 * result.
 */
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../../shared/video/limits.ts";
import { ExplainedRenderError } from "../../../../shared/video/render-failure.ts";
import { type Sample, sampleFrames } from "./frame-samples.ts";

export type Audio = "silent" | "provided";

export interface ProjectFacts {
  bytes: number;
  /**
   * Comes straight from parsed JSON, hence unknown; the strict comparison with a string refuses
   * any other type.
   */
  sceneHash: unknown;
}

export interface PreviewFacts {
  offline: boolean;
  completeReferences: boolean;
  hasNetworkReference: boolean;
  hasAbsolutePath: boolean;
  autoplayCount: number;
  finalHold: boolean;
  replay: boolean;
  sceneHash: string;
  samples: Sample[];
}

export interface Mp4Facts {
  bytes: number;
  codec: unknown;
  pixelFormat: unknown;
  width: number;
  height: number;
  /**
   * A rate that is undefined fails the comparison with the profile, so it needs no test of its
   * own.
   */
  fps: number | undefined;
  durationFrames: number;
  audio: Audio;
  sceneHash: string;
  samples: Sample[];
}

/** Measures an artifact; the verifier judges it. */
export interface ArtifactProbe {
  project(path: string): Promise<ProjectFacts>;
  preview(path: string): Promise<PreviewFacts>;
  mp4(path: string): Promise<Mp4Facts>;
}

/**
 * The keys double as the names of the facts to compare. A key added to the shared profile is thus
 * checked too, and must exist in Mp4Facts under the same name or all films will be refused.
 */
const MP4_PROFILE = { codec: "h264", pixelFormat: "yuv420p", ...VIDEO_CORVANTA_VIDEO_PROFILE };

export class VideoCorvantaArtifactVerifier {
  readonly #probe: ArtifactProbe;

  constructor(probe: ArtifactProbe) {
    this.#probe = probe;
  }

  async verifyProject(path: string, sceneHash: string): Promise<void> {
    const project = await this.#probe.project(path);
    if (project.bytes === 0) throw new Error("project bytes are empty");
    if (project.sceneHash !== sceneHash) throw new Error("project scene hash mismatch");
  }

  /**
   * Policy comes before playback, hash and samples, so a preview with several faults is reported
   * by the first in that order.
   */
  async verifyPreview(path: string, sceneHash: string, durationFrames: number): Promise<void> {
    const preview = await this.#probe.preview(path);
    if (preview.hasNetworkReference || preview.hasAbsolutePath || !preview.offline || !preview.completeReferences) {
      throw new Error("Preview policy is invalid");
    }
    if (preview.autoplayCount !== 1 || !preview.finalHold || !preview.replay)
      throw new Error("Preview playback is invalid");
    if (preview.sceneHash !== sceneHash) throw new Error("Preview scene hash mismatch");
    assertSamples(preview.samples, durationFrames);
  }

  async verifyMp4(path: string, sceneHash: string, durationFrames: number, audio: Audio): Promise<void> {
    const mp4 = await this.#probe.mp4(path);
    if (mp4.bytes === 0) throw new Error("mp4 bytes are empty");
    if (Object.entries(MP4_PROFILE).some(([key, value]) => mp4[key as keyof typeof MP4_PROFILE] !== value)) {
      throw new Error("mp4 profile is invalid");
    }
    // The length may be off by one frame: 4 frames pass where 5 were asked for, but not where 6
    // were. Audio and scene hash must match exactly.
    if (Math.abs(mp4.durationFrames - durationFrames) > 1 || mp4.audio !== audio || mp4.sceneHash !== sceneHash) {
      throw new Error("mp4 metadata is invalid");
    }
    assertSamples(mp4.samples, durationFrames);
  }
}

/**
 * Takes the length that the caller asked for, not the measured one, so samples near the end of an
 * artifact that is too long are refused.
 */
function assertSamples(samples: readonly Sample[], frames: number): void {
  const expected = sampleFrames(frames);
  if (samples.length !== 3 || samples.some(({ position }, index) => position !== expected[index]!.position)) {
    throw new Error("samples are incomplete or unordered");
  }
  // With 150 frames the last sample is expected at 149, so 148 passes. Frame 150 is also just one
  // away, but the upper bound refuses it because numbering starts at 0.
  const isInPlace = ({ frame }: Sample, index: number) =>
    Number.isInteger(frame) && frame >= 0 && frame < frames && Math.abs(frame - expected[index]!.frame) <= 1;
  const invalid = "samples are invalid";
  if (!samples.every(isInPlace) || !samples.every(({ decodable }) => decodable)) throw new Error(invalid);
  // Tested last and thrown as an explained error, so that a frame counts as blank only if it was
  // decoded and in its place, and the caller can tell this failure from the rest.
  if (!samples.every(({ nonblank }) => nonblank)) throw new ExplainedRenderError("blank_frame", invalid);
}
