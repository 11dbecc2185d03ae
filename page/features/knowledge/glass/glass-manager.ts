import { type GlassOwner, LlmWikiFluidGlassRenderer } from "./glass-renderer.ts";
import { qualityProfile } from "./quality.ts";

/** The browser drops the oldest context of a page at about sixteen. */
const MAX_CONTEXTS = 6;

/** The liquid flows on for so long after the pointer's last move, and slows down in the last second. */
const AWAKE_MS = 4_000;
const SLOWING_MS = 1_000;

/**
 * Keeps a renderer for each shown card and draws them from one loop, which rests while none is in sight and while nobody
 * moves the pointer: even without a change each frame costs the page its share of a processor.
 */
export class LlmWikiFluidGlassManager implements GlassOwner {
  readonly #renderers = new Map<HTMLElement, LlmWikiFluidGlassRenderer>();
  readonly #life = new AbortController();
  #contexts = 0;
  #lastFrame = 0;
  #restsAt = 0;
  /** How long the liquid has flowed. */
  #flowMs = 0;
  #animationFrame: number | null = null;

  constructor() {
    const { signal } = this.#life;
    document.addEventListener("visibilitychange", () => this.#drawAtOnce(), { signal });
    addEventListener("pointermove", () => qualityProfile().speed > 0 && this.start(), { signal, passive: true });
    addEventListener("pagehide", () => this.destroy(), { signal });
  }

  sync(container: Element): void {
    if (this.#life.signal.aborted) return;
    const wanted = new Set(container.querySelectorAll<HTMLElement>("[data-fluid-glass-key]:not([aria-hidden=true])"));
    for (const [card, renderer] of this.#renderers) {
      if (wanted.has(card)) continue;
      renderer.destroy();
      this.#renderers.delete(card);
    }
    for (const card of wanted) if (!this.#renderers.has(card)) this.#add(card);
  }

  claimContext(): boolean {
    if (this.#contexts >= MAX_CONTEXTS) return false;
    this.#contexts++;
    return true;
  }

  releaseContext(): void {
    this.#contexts--;
  }

  start(): void {
    this.#restsAt = performance.now() + AWAKE_MS;
    this.#schedule();
  }

  #schedule(): void {
    if (![...this.#renderers.values()].some(({ canDraw }) => canDraw)) return;
    this.#animationFrame ??= requestAnimationFrame((now) => this.#frame(now));
  }

  destroy(): void {
    this.#life.abort();
    for (const renderer of this.#renderers.values()) renderer.destroy();
    this.#renderers.clear();
  }

  #add(card: HTMLElement): void {
    try {
      const renderer = new LlmWikiFluidGlassRenderer(card, this);
      this.#renderers.set(card, renderer);
      renderer.init();
      this.#drawAtOnce();
    } catch {
      // A card without its canvas keeps the style sheet's look, and the next sync tries again.
    }
  }

  #frame(now: number): void {
    this.#animationFrame = null;
    const profile = qualityProfile();
    const sinceLast = now - this.#lastFrame;
    const isDue = !document.hidden && sinceLast >= 1000 / profile.fps;
    if (isDue) {
      this.#lastFrame = now;
      this.#flowMs += Math.min(sinceLast, 100) * Math.min(1, Math.max(0, this.#restsAt - now) / SLOWING_MS);
      for (const renderer of this.#renderers.values()) renderer.draw(this.#flowMs, profile);
    }
    // What stands still is drawn once.
    if (profile.speed > 0 ? now < this.#restsAt : !isDue) this.#schedule();
  }

  #drawAtOnce(): void {
    this.#lastFrame = 0;
    this.start();
  }
}
