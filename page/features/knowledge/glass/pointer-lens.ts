/*
 * Turns pointer events over a card into smoothed values for the shader and into CSS variables.
 * Events only set targets and the velocity; `ease` then moves the public values a step closer with
 * each drawn frame, so the lens trails the pointer. When the pointer leaves, the targets go back
 * to the resting place and the lens fades out. The listeners end with the signal that the creator
 * passes in.
 */
import { motionReduced } from "../../../conversation/text/streaming/reduced-motion.ts";

type Point = readonly [x: number, y: number];

/** In card units, with y upwards. */
const REST: Point = [0.76, 0.46];
const FRAME_MS = 16.67;
const MAX_VELOCITY = 0.12;

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));
const eachAxis = (of: (axis: 0 | 1) => number): Point => [of(0), of(1)];

/** Follows the pointer over a card, for the lens in the liquid and the guardian's place. */
export class PointerLens {
  mouse = REST;
  velocity: Point = [0, 0];
  /** How present the pointer is, from 0 to 1. */
  mouseMix = 0;
  #mouseTarget = REST;
  #mouseMixTarget = 0;
  #movedAt = 0;
  readonly #card: HTMLElement;

  constructor(card: HTMLElement, signal: AbortSignal) {
    this.#card = card;
    const options = { passive: true, signal };
    for (const type of ["pointerenter", "pointermove", "pointerdown"] as const) {
      card.addEventListener(type, (event) => this.#follow(event), options);
    }
    card.addEventListener("pointerleave", () => this.#leave(), options);
  }

  /** Called once for each drawn frame. */
  ease(): void {
    // Covers 10.5% of the remaining way: from 0.76 towards 0.26 the first frame reaches 0.7075.
    this.mouse = eachAxis((axis) => this.mouse[axis] + (this.#mouseTarget[axis] - this.mouse[axis]) * 0.105);
    this.velocity = eachAxis((axis) => this.velocity[axis] * 0.9);
    this.mouseMix += (this.#mouseMixTarget - this.mouseMix) * 0.075;
  }

  #follow({ clientX, clientY, timeStamp }: PointerEvent): void {
    if (motionReduced()) return;
    const { left, top, width, height } = this.#card.getBoundingClientRect();
    const across = clamp((clientX - left) / Math.max(width, 1), 0, 1);
    const down = clamp((clientY - top) / Math.max(height, 1), 0, 1);
    // Flipped because the shader counts y from the bottom; the CSS variables below use `down` as
    // it is.
    const point: Point = [across, 1 - down];
    // At least 8 ms, so that events in quick succession don't blow up the speed. A move of 0.1
    // within 8 ms is 0.1 / 0.48 ≈ 0.21 per frame and is capped at 0.12.
    const frames = Math.max(8, timeStamp - this.#movedAt || 16) / FRAME_MS;
    this.velocity = eachAxis((axis) =>
      clamp((point[axis] - this.#mouseTarget[axis]) / frames, -MAX_VELOCITY, MAX_VELOCITY),
    );
    this.#mouseTarget = point;
    this.#mouseMixTarget = 1;
    this.#movedAt = timeStamp;

    const { style, classList } = this.#card;
    style.setProperty("--memory-guardian-x", `${(clamp(across, 0.16, 0.84) * 100).toFixed(2)}%`);
    style.setProperty("--memory-guardian-y", `${(clamp(down, 0.18, 0.72) * 100).toFixed(2)}%`);
    classList.add("is-pointer-inside");
  }

  #leave(): void {
    this.#mouseTarget = REST;
    this.#mouseMixTarget = 0;
    // The next entry then measures its time from the page's start, so the jump from the resting
    // place gives hardly any velocity.
    this.#movedAt = 0;
    this.#card.classList.remove("is-pointer-inside");
  }
}
