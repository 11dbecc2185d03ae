import type { AudioGraph } from "./audio-graph.ts";

const SPECTRUM_BAR_COUNT = 32;

/** From 0 to 1: the loudest of each bar's frequencies, in any input. */
function deriveSpectrumHeights(inputs: readonly Uint8Array[], barCount: number): number[] {
  return Array.from({ length: barCount }, (_, bar) => {
    const peaks = inputs.map((bins) =>
      Math.max(...bins.subarray((bar * bins.length) / barCount, ((bar + 1) * bins.length) / barCount)),
    );
    return Math.max(0, ...peaks) / 255;
  });
}

/** The level bars. They move by themselves, outside the panel's drawings, for as long as `source` gives a graph. */
export function createSpectrum(source: () => AudioGraph | undefined) {
  const dom = Object.assign(document.createElement("div"), {
    className: "meeting-assistant-spectrum",
    ariaHidden: "true",
  });
  const bars = Array.from({ length: SPECTRUM_BAR_COUNT }, () =>
    dom.appendChild(Object.assign(document.createElement("span"), { className: "meeting-assistant-spectrum-bar" })),
  );
  let isMoving = false;

  function startLevelAnimation(): void {
    const graph = source();
    const heights = deriveSpectrumHeights(graph?.readFrequencies() ?? [], bars.length);
    for (const [index, bar] of bars.entries()) bar.style.height = `${Math.round(heights[index]! * 100)}%`;
    isMoving = graph !== undefined;
    if (isMoving) requestAnimationFrame(startLevelAnimation);
  }

  return { dom, update: () => void (isMoving || startLevelAnimation()) };
}
