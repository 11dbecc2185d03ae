/*
 * Draws the liquid on one card's canvas and falls back to plain styling when WebGL can't be had.
 * The owner calls `init`, which claims one of its limited contexts and builds the program, and
 * then `draw` for each frame; `destroy` ends it for good. Observers and context events change what
 * is drawable in between and wake the owner's loop through `start`. A program is held only
 * together with a claim, so both are given up in one place.
 */
import { PointerLens } from "./pointer-lens.ts";
import { hexToRgb, readFluidSettings } from "./presets.ts";
import type { QualityProfile } from "./quality.ts";
import { createGlassProgram, type GlassProgram } from "./shader-program.ts";

/**
 * What a renderer needs from whoever runs the frame loop. Each successful claim must be matched by
 * exactly one release, or the count of contexts drifts.
 */
export interface GlassOwner {
  /**
   * False means that the limit is reached and nothing was taken, so nothing may be released.
   */
  claimContext(): boolean;
  releaseContext(): void;
  /** The renderer has something to draw again. */
  start(): void;
}

/** Paints one card's surface. Whatever fails leaves the style sheet's look, with the reason in `data-fluid-fallback`. */
export class LlmWikiFluidGlassRenderer {
  readonly #manager: GlassOwner;
  readonly #surface: HTMLElement;
  readonly #canvas: HTMLCanvasElement;
  /**
   * Read once, so later changes to the card's data attributes show only with a new renderer.
   */
  readonly #settings: ReturnType<typeof readFluidSettings>;
  readonly #lens: PointerLens;
  readonly #listeners = new AbortController();
  readonly #resizeObserver: ResizeObserver;
  readonly #intersectionObserver: IntersectionObserver;
  #program: GlassProgram | null = null;
  /**
   * True until the observer first reports, so that the first frame needn't wait for it.
   */
  #visible = true;
  /** The pixel ratio that the canvas was sized for; null after the surface has changed its size. */
  #fittedDpr: number | null = null;

  constructor(card: HTMLElement, manager: GlassOwner) {
    const surface = card.querySelector<HTMLElement>(".doz-ariz-card-surface");
    const canvas = card.querySelector<HTMLCanvasElement>(".doz-ariz-fluid-canvas");
    // Thrown before any listener or observer exists, so a failed constructor leaves nothing to
    // tidy up.
    if (!surface || !canvas) throw new Error("fluid-glass-markup-missing");
    this.#manager = manager;
    this.#surface = surface;
    this.#canvas = canvas;
    this.#settings = readFluidSettings(card);
    const { a, b, c, surface: opacity } = this.#settings;
    const variables = { "--fluid-a": a, "--fluid-b": b, "--fluid-c": c, "--surface-opacity": String(opacity) };
    for (const [name, value] of Object.entries(variables)) surface.style.setProperty(name, value);

    const { signal } = this.#listeners;
    this.#lens = new PointerLens(card, signal);
    canvas.addEventListener("webglcontextlost", (event) => this.#loseContext(event), { signal });
    canvas.addEventListener("webglcontextrestored", () => this.init(), { signal });
    this.#resizeObserver = new ResizeObserver(() => {
      this.#fittedDpr = null;
      manager.start();
    });
    this.#resizeObserver.observe(surface);
    // The margin lets a card start drawing 80 px before it scrolls into view.
    this.#intersectionObserver = new IntersectionObserver((entries) => this.#seen(entries), { rootMargin: "80px" });
    this.#intersectionObserver.observe(card);
  }

  get canDraw(): boolean {
    return this.#program !== null && this.#visible;
  }

  init(): void {
    // A repeated call, as after a restored context, must not hold two claims.
    this.#cleanupGl();
    if (!this.#manager.claimContext()) {
      this.#fallback("context-budget");
      return;
    }
    try {
      this.#program = createGlassProgram(this.#canvas);
      this.#manager.start();
    } catch (error) {
      // `#program` is still null when building it fails, so `#cleanupGl` would skip this release.
      this.#manager.releaseContext();
      this.#fallback((error as Error).message || "initialization-failed");
    }
  }

  draw(flowMs: number, profile: QualityProfile): void {
    if (!this.#program || !this.#visible) return;
    // Setting a canvas's size clears it and allocates it anew, so this waits for a change of the
    // surface or of the pixel ratio.
    if (this.#fittedDpr !== profile.dpr) this.#resize(profile);
    this.#lens.ease();
    const { a, b, c, speed, intensity, pointer, seed, surface } = this.#settings;
    this.#program.draw({
      u_resolution: [this.#canvas.width, this.#canvas.height],
      u_mouse: [...this.#lens.mouse],
      u_mouseVelocity: [...this.#lens.velocity],
      u_mouseMix: [this.#lens.mouseMix],
      u_time: [flowMs / 1000],
      u_speed: [speed * profile.speed],
      u_intensity: [intensity],
      u_pointer: [pointer * profile.pointer],
      u_seed: [seed],
      u_surfaceOpacity: [surface],
      u_colorA: hexToRgb(a),
      u_colorB: hexToRgb(b),
      u_colorC: hexToRgb(c),
    });
    // Switched only after a drawn frame, so the fallback look never gives way to an empty canvas.
    if (this.#surface.matches(".is-fallback")) this.#surface.classList.replace("is-fallback", "is-webgl");
  }

  destroy(): void {
    this.#resizeObserver.disconnect();
    this.#intersectionObserver.disconnect();
    // Comes before the clean-up, which loses the context on purpose: the event that follows must
    // not count as a failure.
    this.#listeners.abort();
    this.#cleanupGl();
    // A canvas never gets a second context, so a card that comes back needs a fresh one.
    this.#canvas.replaceWith(this.#canvas.cloneNode());
  }

  #seen(entries: IntersectionObserverEntry[]): void {
    // Entries come oldest first, so the last one holds the present state.
    this.#visible = entries.at(-1)?.isIntersecting ?? true;
    this.#manager.start();
  }

  #resize({ dpr }: QualityProfile): void {
    const { width, height } = this.#surface.getBoundingClientRect();
    // A surface of 300 by 200 at a ratio of 0.5 gets 150 by 100 pixels; one without a size still
    // gets a single pixel.
    this.#canvas.width = Math.max(1, Math.round(width * dpr));
    this.#canvas.height = Math.max(1, Math.round(height * dpr));
    this.#fittedDpr = dpr;
  }

  #loseContext(event: Event): void {
    // Tells the browser that we want it restored.
    event.preventDefault();
    // Gives the claim back, so another card may take it meanwhile; the restored event then claims
    // afresh through `init`.
    this.#fallback("context-lost");
  }

  #fallback(reason: string): void {
    this.#cleanupGl();
    this.#surface.dataset.fluidFallback = reason;
  }

  #cleanupGl(): void {
    if (!this.#program) return;
    this.#program.dispose();
    this.#program = null;
    this.#manager.releaseContext();
    this.#surface.classList.replace("is-webgl", "is-fallback");
  }
}
