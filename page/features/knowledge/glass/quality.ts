import { motionReduced } from "../../../conversation/text/streaming/reduced-motion.ts";

export interface QualityProfile {
  /** Canvas pixels per layout pixel. */
  dpr: number;
  fps: number;
  /** Factors on every card's flow and pointer lens. */
  speed: number;
  pointer: number;
}

export function qualityProfile(): QualityProfile {
  // The liquid has no sharp edges, so half the screen's resolution looks the same at a quarter of the work.
  const dpr = Math.min(devicePixelRatio, 2) / 2;
  const standsStill = motionReduced() || !hasGraphicsCard();
  return standsStill ? { dpr, fps: 1, speed: 0, pointer: 0 } : { dpr, fps: 30, speed: 1, pointer: 1 };
}

let isAccelerated: boolean | undefined;

/** Without one, as on many remote desktops, each frame holds the page up, and typing with it. */
function hasGraphicsCard(): boolean {
  if (isAccelerated === undefined) {
    const probe = document.createElement("canvas").getContext("webgl", { failIfMajorPerformanceCaveat: true });
    probe?.getExtension("WEBGL_lose_context")?.loseContext();
    isAccelerated = probe !== null;
  }
  return isAccelerated;
}
