// The wave that runs through a label while its work goes on.
import { element } from "../element.ts";

/** How much later the wave reaches the last character of a text than its first. */
export const TURN_ACTIVITY_STAGGER_MS = 700;

const clockWave = "turn-work-glyph-wave";
const waveNames = [clockWave, "thread-activity-glyph-wave"];
const waveStartByFeed = new WeakMap<Element, number>();

export function createGlyphs(text: string, className: string): HTMLElement[] {
  const characters = [...text];
  return characters.map((character, index) => {
    const delay = (index * TURN_ACTIVITY_STAGGER_MS) / Math.max(1, characters.length - 1);
    return element("span", { class: className, style: `animation-delay: ${delay.toFixed(1)}ms` }, character);
  });
}

export function renderTurnActivityText(target: Element, text: string): void {
  target.replaceChildren(...createGlyphs(text, "thread-activity-glyph"));
}

/** Gives all waves of a feed one start, so that a label that appears later moves in step with the others. */
export function syncTurnActivityMotion(root: Element): void {
  for (const feed of root.querySelectorAll("[data-turn-feed]")) {
    const waves = feed.getAnimations({ subtree: true }).filter(isWave);
    if (waves.length === 0) continue;
    const start =
      waveStartByFeed.get(feed) ??
      waves.find(({ animationName }) => animationName === clockWave)?.startTime ??
      document.timeline.currentTime;
    if (typeof start !== "number") continue;
    waveStartByFeed.set(feed, start);
    for (const wave of waves) {
      if (typeof wave.startTime !== "number" || Math.abs(wave.startTime - start) > 0.01) wave.startTime = start;
    }
  }
}

const isWave = (animation: Animation): animation is CSSAnimation =>
  animation instanceof CSSAnimation && waveNames.includes(animation.animationName);
