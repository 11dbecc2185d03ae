// Loads thumbnails when they come near the view, a few at a time.
import { noChange } from "lit-html";
import { Directive, directive, type ElementPart } from "lit-html/async-directive.js";

const MOST_AT_ONCE = 4;
/**
 * After this time a picture that has neither loaded nor failed counts as failed, so that it can't
 * hold one of the four places for good.
 */
const TIME_LIMIT_MS = 15_000;
const NEAR_VIEW = "160px";

interface Entry {
  image: HTMLImageElement;
  url: string;
  /**
   * Goes only forwards. A finished entry leaves the map but keeps its last state, so "active"
   * alone doesn't prove that it is still loading.
   */
  state: "waiting" | "queued" | "active";
  timer?: ReturnType<typeof setTimeout>;
  settle(): void;
}

/** Starts to load a picture into an image, and returns the function that gives up on it. */
export type LoadThumbnail = (image: HTMLImageElement, url: string) => () => void;

/**
 * Each image says in `data-thumbnail-state` whether its picture is "waiting", "ready" or "failed". One that leaves the
 * document gives its place to the next.
 */
export function createScheduler(document: Document): LoadThumbnail {
  // Holds unfinished entries only, at most one for an image.
  const entries = new Map<HTMLImageElement, Entry>();
  let queue: Entry[] = [];
  let active = 0;

  const view = new IntersectionObserver(
    (changes) => {
      for (const { target, isIntersecting } of changes) {
        const entry = entries.get(target as HTMLImageElement);
        // Only a waiting entry is queued, so none gets into the queue twice.
        if (!isIntersecting || entry?.state !== "waiting") continue;
        entry.state = "queued";
        queue.push(entry);
      }
      pump();
    },
    { rootMargin: NEAR_VIEW, scrollMargin: NEAR_VIEW },
  );
  const removals = new MutationObserver(() => {
    // An image that was merely moved is connected again by the time this runs, and keeps its
    // place.
    for (const entry of entries.values()) if (!entry.image.isConnected) cancel(entry);
    pump();
  });

  // Fills the free places in the order of the queue. finish() and cancel() don't call it, so
  // whoever frees a place has to.
  function pump(): void {
    while (active < MOST_AT_ONCE) {
      const entry = queue.shift();
      if (!entry) return;
      if (entry.image.isConnected) start(entry);
      else cancel(entry);
    }
  }

  function start(entry: Entry): void {
    const { image, url, settle } = entry;
    entry.state = "active";
    active++;
    view.unobserve(image);
    image.addEventListener("load", settle);
    image.addEventListener("error", settle);
    entry.timer = setTimeout(() => {
      cancel(entry);
      // cancel() leaves the state as it was, so the failure is noted here.
      image.dataset.thumbnailState = "failed";
      pump();
    }, TIME_LIMIT_MS);
    image.src = url;
  }

  function finish(entry: Entry): void {
    const { image, state, timer, settle } = entry;
    // Giving up after the end, or after a newer request for the same image, must change nothing;
    // otherwise active would be lowered twice.
    if (entries.get(image) !== entry) return;
    entries.delete(image);
    view.unobserve(image);
    if (state === "queued") queue = queue.filter((other) => other !== entry);
    if (state === "active") {
      active--;
      clearTimeout(timer);
      image.removeEventListener("load", settle);
      image.removeEventListener("error", settle);
    }
    if (entries.size === 0) removals.disconnect();
  }

  function cancel(entry: Entry): void {
    // Stops the download. The look into the map spares a finished picture, which would otherwise
    // vanish from the page.
    if (entry.state === "active" && entries.get(entry.image) === entry) entry.image.removeAttribute("src");
    finish(entry);
  }

  return (image, url) => {
    const earlier = entries.get(image);
    if (earlier) cancel(earlier);
    image.dataset.thumbnailState = "waiting";
    const entry: Entry = {
      image,
      url,
      state: "waiting",
      settle() {
        // A picture without any width counts as failed even if the browser reports it as loaded.
        image.dataset.thumbnailState = image.naturalWidth > 0 ? "ready" : "failed";
        finish(entry);
        pump();
      },
    };
    // Has to follow the cancelling of an earlier entry, which may have emptied the map and ended
    // the watch.
    if (entries.size === 0) removals.observe(document, { childList: true, subtree: true });
    entries.set(image, entry);
    view.observe(image);
    return () => {
      cancel(entry);
      pump();
    };
  };
}

let load: LoadThumbnail | undefined;

export const loadPromptCorvantaThumbnail: LoadThumbnail = (image, url) => {
  // One scheduler for the whole page, so that the limit of four holds across all its thumbnails.
  load ??= createScheduler(document);
  return load(image, url);
};

class Thumbnail extends Directive {
  #url = "";

  override update({ element }: ElementPart, [url]: [string]): unknown {
    // Each redraw of the template comes through here, and only another address may start a load.
    // On the first draw the image isn't in the document yet, which does no harm, as the scheduler
    // checks that later.
    if (url !== this.#url) loadPromptCorvantaThumbnail(element as HTMLImageElement, url);
    this.#url = url;
    return noChange;
  }

  render(_url: string): unknown {
    return noChange;
  }
}

/** For a template: `<img ${thumbnail(address)} />`. */
export const thumbnail = directive(Thumbnail);
