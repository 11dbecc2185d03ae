/*
 * Collects the facts about a preview folder in two stages, first from its texts and then from a
 * browser. The sidecar names the scene hash and the frame count, and markers in the sources must
 * confirm the hash and the probe protocol before a page is opened. Frames are captured only if the
 * references are free of network addresses and outside paths; otherwise all samples are unusable
 * from the start.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { FRAME_PARAMETER } from "../capture/capture-request.ts";
import { PREVIEW_SIDECAR } from "../files/artifacts.ts";
import type { PreviewFacts } from "./artifact-verifier.ts";
import {
  inTemporaryFolder,
  invalidSamples,
  isUsable,
  type Sample,
  type SamplePoint,
  sampleFrames,
  UNUSABLE,
} from "./frame-samples.ts";
import { previewSources } from "./preview-sources.ts";
import type { ProbeTools } from "./probe-tools.ts";
import { inspectPngFrame } from "./read-frames.ts";
import { inspectPreviewReferences } from "./references/follow-references.ts";

const PROTOCOL = "frame-query-v2";

export async function probePreview(path: string, tools: ProbeTools): Promise<PreviewFacts> {
  const [sidecarText, sources, { complete, hasNetworkReference, hasAbsolutePath }] = await Promise.all([
    readFile(join(path, PREVIEW_SIDECAR), "utf8"),
    previewSources(path),
    inspectPreviewReferences(path),
  ]);
  const sidecar = JSON.parse(sidecarText);
  const sceneHash = String(sidecar.sceneHash);
  const frames = Number(sidecar.durationFrames);
  // `data-corvanta-replay="true"` yields the name "replay" and the value "true"; quotes and spaces
  // around the equals sign are optional. All sources are searched as one text, so a marker may
  // stand in a script as well as in the page.
  const markers = [...sources.join("\n").matchAll(/data-corvanta-([a-z-]+)\s*=\s*["']?\s*([^\s"'>]*)/g)];
  // Counts occurrences with exactly this value: two markers `autoplay-count="1"` give 2, and one
  // with the value "2" adds nothing.
  const markerCount = (name: string, value: string) =>
    markers.filter((one) => one[1] === name && one[2] === value).length;
  if (markerCount("probe-protocol", PROTOCOL) === 0) throw new Error("Preview probe protocol is unavailable");
  if (markerCount("scene-hash", sceneHash) === 0) throw new Error("Preview scene hash marker is unavailable");

  const offline = !hasNetworkReference && !hasAbsolutePath;
  // No page is loaded unless it is offline, so opening it for the probe doesn't request an address
  // that the scan has found.
  const samples = offline ? await previewSamples(path, frames, tools) : invalidSamples(frames);
  return {
    offline,
    // References that only a running page can resolve are proved by its frames.
    completeReferences: offline && (complete || samples.every(isUsable)),
    hasNetworkReference,
    hasAbsolutePath,
    autoplayCount: markerCount("autoplay-count", "1"),
    finalHold: markerCount("final-hold", "true") > 0,
    replay: markerCount("replay", "true") > 0,
    sceneHash,
    samples,
  };
}

/** One browser at a time. */
function previewSamples(path: string, frames: number, tools: ProbeTools): Promise<Sample[]> {
  return inTemporaryFolder("video-corvanta-preview-probe-", async (folder) => {
    const samples: Sample[] = [];
    // Awaiting inside the loop is what keeps the captures in sequence; mapping the points to
    // promises would start them together.
    for (const point of sampleFrames(frames)) samples.push(await previewSample(path, point, folder, tools));
    return samples;
  });
}

async function previewSample(path: string, point: SamplePoint, folder: string, tools: ProbeTools): Promise<Sample> {
  const { frame, position } = point;
  const output = join(folder, `preview-${position}.png`);
  try {
    // The frame goes into the address, and the same number is the value expected in the frame
    // attribute, written as text.
    await tools.capturePlayerTarget({
      url: `${pathToFileURL(join(path, "index.html"))}?${FRAME_PARAMETER}=${frame}`,
      frame,
      selector: `[data-corvanta-preview-target="${PROTOCOL}"]`,
      readyAttribute: "data-corvanta-probe-ready",
      readyValue: "true",
      frameAttribute: "data-corvanta-probe-frame",
      frameValue: `${frame}`,
      output,
    });
    return { ...point, ...(await inspectPngFrame(output)) };
  } catch {
    // The verifier refuses such a sample.
    return { ...point, ...UNUSABLE };
  }
}
