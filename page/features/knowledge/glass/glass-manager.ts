import { type GlassOwner, LlmWikiFluidGlassRenderer } from "./glass-renderer.ts";
import { qualityProfile } from "./quality.ts";

/** The browser drops the oldest context of a page at about sixteen. */
const MAX_CONTEXTS = 6;

/** Keeps a renderer for each shown card and draws them from one loop, which rests while none is in sight. */
export class LlmWikiFluidGlassManager implements GlassOwner {
  readonly #renderers = new Map<HTMLElement, LlmWikiFluidGlassRenderer>();
  readonly #life = new AbortController();
  #contexts = 0;
  #lastFrame = 0;
  #animationFrame: number | null = null;

  constructor() {
    const { signal } = this.#life;
    document.addEventListener("visibilitychange", () => this.#drawAtOnce(), { signal });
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
    if (!document.hidden && now - this.#lastFrame >= 1000 / profile.fps) {
      this.#lastFrame = now;
      for (const renderer of this.#renderers.values()) renderer.draw(now, profile);
    }
    this.start();
  }

  #drawAtOnce(): void {
    this.#lastFrame = 0;
  }
}
