// The pictures and films on the library's cards. A film loads nothing until it comes near, and plays under the pointer.
import { html, noChange, type TemplateResult } from "lit-html";
import { AsyncDirective, directive, type ElementPart } from "lit-html/async-directive.js";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";

const REPORTED_SLUG_LENGTH = 120;

/**
 * Shared by all cards, which is how starting one film can stop another.
 */
let playing: HTMLVideoElement | undefined;

export function cardMedia(studio: ImageStudio, item: PromptLibraryCase): TemplateResult {
  const { title, mediaType, mediaUrl, posterUrl } = item;
  // The film's address goes to the directive instead of a src attribute, so drawing the card asks
  // for the poster at most.
  if (mediaType === "video") {
    const reportMedia = ({ target }: Event) => markBroken(studio, item, target as HTMLVideoElement);
    return html`<video
      muted
      loop
      playsinline
      preload="none"
      data-plays-under-pointer
      aria-label=${title}
      poster=${posterUrl ?? ""}
      @error=${reportMedia}
      ${nearbyFilm(mediaUrl)}
    ></video>`;
  }
  // Can run twice for one picture: when the poster fails it is replaced by the original, and if
  // that fails too the card is marked as broken.
  function useOriginal({ target }: Event): void {
    const image = target as HTMLImageElement;
    // Reads the attribute because the src property would give the resolved address, which may
    // differ from the text of mediaUrl. Without this check a failing original would be requested
    // over and over.
    if (!posterUrl || image.getAttribute("src") === mediaUrl) {
      markBroken(studio, item, image);
      return;
    }
    reportPromptCorvantaExploreMediaFailure(studio, item, "poster");
    image.src = mediaUrl;
  }
  return html`<img
    src=${posterUrl ?? mediaUrl}
    alt=${title}
    loading="lazy"
    decoding="async"
    referrerpolicy="no-referrer"
    @error=${useOriginal}
  />`;
}

function markBroken(studio: ImageStudio, item: PromptLibraryCase, media: HTMLElement): void {
  reportPromptCorvantaExploreMediaFailure(studio, item, "media");
  media.closest(".picture-card")?.classList.add("is-broken");
}

/** Into the host's log; the user sees the card without its picture. */
export function reportPromptCorvantaExploreMediaFailure(
  studio: ImageStudio,
  { slug, mediaType, mediaUrl, posterUrl }: PromptLibraryCase,
  phase: "poster" | "media",
): void {
  // Only the host name is logged, not the whole address. URL.parse gives null for an address it
  // can't read, where the constructor would throw.
  const host = URL.parse((phase === "poster" && posterUrl) || mediaUrl)?.hostname ?? "invalid-url";
  studio.page.api.logRendererDebug({
    sessionId: "prompt-corvanta-library",
    payload: {
      kind: "prompt_corvanta_library_media",
      slug: slug.slice(0, REPORTED_SLUG_LENGTH),
      mediaType,
      host,
      phase,
    },
  });
}

/** For the pointer over a card. One film plays at a time. */
export function playPromptCorvantaExploreVideo({ currentTarget }: Event): void {
  const video = (currentTarget as Element).querySelector("video");
  if (!video || matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  cleanupPromptCorvantaExploreMedia();
  playing = video;
  prepare(video, "auto");
  // The pointer may have gone before the film could start.
  video.play().catch(() => {
    // Pausing a film that is still starting rejects its promise, by which time another may be
    // playing. Clearing that one here would put it out of reach of the cleanup.
    if (playing === video) playing = undefined;
  });
}

export function cleanupPromptCorvantaExploreMedia(): void {
  playing?.pause();
  playing = undefined;
}

function prepare(video: HTMLVideoElement, preload: "metadata" | "auto"): void {
  video.preload = preload;
  // Set only if absent, since assigning src again would restart the loading.
  if (!video.hasAttribute("src")) video.src = video.dataset.promptExploreSrc ?? "";
}

class NearbyFilm extends AsyncDirective {
  #video: HTMLVideoElement | undefined;
  readonly #view = new IntersectionObserver(
    (seen) => {
      // Several changes may arrive in one call; the last one tells where the film is now.
      if (!seen.at(-1)?.isIntersecting || !this.#video) return;
      this.#view.disconnect();
      prepare(this.#video, "metadata");
    },
    { scrollMargin: "1200px" },
  );

  override update({ element }: ElementPart, [address]: [string]): unknown {
    const video = element as HTMLVideoElement;
    // A redraw with the same address leaves a loaded or playing film alone.
    if (this.#video && video.dataset.promptExploreSrc === address) return noChange;
    this.#video = video;
    video.dataset.promptExploreSrc = address;
    this.reconnected();
    return noChange;
  }

  render(_address: string): unknown {
    return noChange;
  }

  /** A card that leaves the page must hold no film. */
  override disconnected(): void {
    this.#view.disconnect();
    if (!this.#video) return;
    if (playing === this.#video) cleanupPromptCorvantaExploreMedia();
    this.#video.removeAttribute("src");
    // Removing the attribute alone doesn't let go of the film; load() makes the element drop it.
    this.#video.load();
  }

  /**
   * The address is still in the dataset, so a card that returns loads its film again once it is
   * near.
   */
  override reconnected(): void {
    if (this.#video) this.#view.observe(this.#video);
  }
}

const nearbyFilm = directive(NearbyFilm);
