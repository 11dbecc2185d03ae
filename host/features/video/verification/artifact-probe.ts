/*
 * Gathers the facts about a project, a preview or a film that the verifier then judges. Projects
 * are read directly from their manifest; the other two are passed on to their own probes, after a
 * test that the tools they need are present.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { PROJECT_MANIFEST } from "../files/artifacts.ts";
import type { ArtifactProbe, Mp4Facts, PreviewFacts, ProjectFacts } from "./artifact-verifier.ts";
import { probeMp4 } from "./mp4-probe.ts";
import { probePreview } from "./preview-probe.ts";
import type { ProbeTools } from "./probe-tools.ts";

/** Measures the artifacts with the programs of the installed runtime. */
export class ProductionVideoCorvantaArtifactProbe implements ArtifactProbe {
  readonly #tools: ProbeTools;

  constructor(tools: ProbeTools) {
    this.#tools = tools;
  }

  /**
   * The size is that of the manifest, not of the whole project. The scene hash is passed on
   * unchecked, and a manifest that isn't valid JSON makes the call reject.
   */
  async project(path: string): Promise<ProjectFacts> {
    const manifest = await readFile(join(path, PROJECT_MANIFEST));
    return { bytes: manifest.length, sceneHash: JSON.parse(manifest.toString()).sceneHash };
  }

  async preview(path: string): Promise<PreviewFacts> {
    // Tools may be left out, so a missing one is reported when it is first needed and not on
    // construction: a probe without a capture tool can still measure projects and films.
    if (!this.#tools.capturePlayerTarget) throw new Error("production Player target capture port is required");
    return probePreview(path, this.#tools);
  }

  async mp4(path: string): Promise<Mp4Facts> {
    if (!this.#tools.ffprobePath || !this.#tools.ffmpegPath) throw new Error("fixed media executable is required");
    if (!this.#tools.execute) throw new Error("production process executor is required");
    return probeMp4(path, this.#tools);
  }
}
