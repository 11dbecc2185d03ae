// A style's poster and preview film: their markup, when they load, and which one plays.
import { html, nothing } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { VIDEO_REELMARK_PREVIEW_FRAME_RATIO } from "../../../../shared/video/catalog/style.ts";
import { icon } from "../../../controls/icon.ts";
import { type VideoReelmarkPanelStyle, worded } from "./panel-styles.ts";
import { t } from "./texts.ts";

/**
 * Films that someone has asked to play. The load handlers look here when their event arrives, so a
 * request can be made or withdrawn while a film is still loading. Being weak, the set doesn't keep
 * removed elements alive.
 */
const previewPlaybackRequested = new WeakSet<HTMLVideoElement>();

/** Keyed, since loading changes these elements behind the template's back. */
export function preview(style: VideoReelmarkPanelStyle, mode: "lazy" | "eager"): unknown {
  const { key, posterUrl, previewUrl } = style;
  const isEager = mode === "eager";
  const label = t("play", { name: worded(style, "name") });
  // A lazy poster has its address in data-src alone, which is how wireVideoReelmarkPreviewLoading
  // finds it later.
  const poster = html`<img
    alt=""
    decoding="async"
    src=${(isEager && posterUrl) || nothing}
    data-src=${isEager ? nothing : posterUrl}
  />`;
  // Even an eager film starts without a src, which loadVideoReelmarkPreview sets once its
  // listeners are in place. The muted property is set beside the attribute because the attribute
  // gives just the initial state, and browsers restrict films with sound from playing by
  // themselves.
  const film = html`<video
      muted
      .muted=${true}
      loop
      playsinline
      preload=${isEager ? "auto" : "none"}
      data-src=${previewUrl}
      data-mode=${mode}
      data-style-key=${key}
      @playing=${markPlayback}
      @pause=${markPlayback}
    ></video>
    <span role="status" ?hidden=${!isEager} .textContent=${t("previewLoading")}></span>
    <button type="button" class="reelmark-play" aria-label=${label} title=${t("playTitle")} @click=${togglePlayback}>
      ${icon("player-play")}${icon("player-pause")}
    </button>`;
  return keyed(
    key,
    html`<div class="reelmark-frame" data-state="loading">
      ${posterUrl ? poster : nothing} ${previewUrl ? film : html`<span role="status">${t("previewUnavailable")}</span>`}
    </div>`,
  );
}

const frameOf = (element: Element) => element.closest<HTMLElement>(".reelmark-frame");

function markPlayback(event: Event): void {
  const video = event.target as HTMLVideoElement;
  // Serves both events, so it reads the film's present state instead of the event's name.
  frameOf(video)?.toggleAttribute("data-playing", !video.paused);
}

function togglePlayback(event: Event): void {
  const video = frameOf(event.target as Element)!.querySelector("video")!;
  // Read before stopPreviews, which pauses this film too. A film with an error counts as not
  // playing, so a click on it tries to load it again.
  const wasPlaying = !video.paused && !video.error;
  // Stops the other films of the same workbench as well, so that the one started next plays alone.
  // Outside a workbench it reaches no further than the film's own frame.
  stopPreviews(video.closest(".reelmark") ?? video.parentElement!);
  if (!wasPlaying) loadVideoReelmarkPreview(video, true);
}

export function stopPreviews(root: Element): void {
  for (const video of root.querySelectorAll("video")) {
    // Pausing alone isn't enough: a film that is still loading would start when its data arrives.
    previewPlaybackRequested.delete(video);
    video.pause();
  }
}

function setVideoReelmarkPreviewState(video: HTMLVideoElement, state: "loading" | "ready" | "error"): void {
  const frame = frameOf(video);
  if (!frame) return;
  frame.dataset.state = state;
  // The template gives a frame one status label whether or not it has a film.
  const label = frame.querySelector<HTMLElement>("[role=status]")!;
  label.hidden = state === "ready";
  label.textContent = t(state === "error" ? "previewUnavailable" : "previewLoading");
}

function loadPoster(poster: HTMLImageElement | null | undefined): void {
  // A poster that already has its src is left alone, so repeated calls do no harm.
  if (poster?.dataset.src && !poster.src) poster.src = poster.dataset.src;
}

function play(video: HTMLVideoElement): void {
  // A pause interrupts the request, and a real failure also arrives as the film's error event.
  video.play().catch(() => {});
}

/**
 * Loads a film and either plays it or leaves it paused on a still. For a still the path is
 * metadata, seek, pause, ready. With autoplay the film is marked as wanted first, and the handlers
 * below then play it instead of seeking.
 */
export function loadVideoReelmarkPreview(video: HTMLVideoElement, autoplay = false): void {
  loadPoster(frameOf(video)?.querySelector("img"));
  if (autoplay) previewPlaybackRequested.add(video);
  // A film that already has its source is not loaded again: a request to play restarts it from the
  // beginning, and any other call changes nothing. After an error the function goes on and loads
  // it anew.
  if (video.src && !video.error) {
    if (!autoplay) return;
    video.currentTime = 0;
    play(video);
    return;
  }
  if (!video.dataset.src) return;

  // A function and not a value, since the answer may change before the events arrive.
  const isWanted = () => previewPlaybackRequested.has(video);
  const ready = () => setVideoReelmarkPreviewState(video, "ready");
  const once = (event: string, handle: () => void) => video.addEventListener(event, handle, { once: true });
  setVideoReelmarkPreviewState(video, "loading");
  once("loadedmetadata", () => {
    // The still lies at a fixed share of the film's length. If the length isn't finite, or the
    // film already stands within 0.01 seconds of that point, no seek is made. No seeked event
    // would follow then, so the frame is marked ready here.
    const still = video.duration * VIDEO_REELMARK_PREVIEW_FRAME_RATIO;
    if (isWanted()) play(video);
    else if (!Number.isFinite(still) || Math.abs(video.currentTime - still) <= 0.01) ready();
    else video.currentTime = still;
  });
  once("seeked", () => {
    // If playing was requested during the seek, the film is left running.
    if (!isWanted()) video.pause();
    ready();
  });
  // Concerns wanted films. For the others the first data isn't enough, since the still may not be
  // reached yet.
  once("loadeddata", () => {
    if (!isWanted()) return;
    ready();
    play(video);
  });
  once("error", () => setVideoReelmarkPreviewState(video, "error"));
  // The src also marks the film as taken for the selectors below and for the check above.
  video.src = video.dataset.src;
  video.load();
  if (autoplay) play(video);
}

/** Loads the eager previews now. With `observeLazy`, returns the observer that loads the others as they come near. */
export function wireVideoReelmarkPreviewLoading(root: Element, observeLazy = false): IntersectionObserver | undefined {
  for (const video of root.querySelectorAll<HTMLVideoElement>("video[data-mode=eager]:not([src])"))
    loadVideoReelmarkPreview(video);
  // The eager films have their src by now, so what is left are lazy films and posters.
  const waiting = root.querySelectorAll("[data-src]:not([src])");
  if (!observeLazy || waiting.length === 0) return undefined;
  // The margin widens the root by 320 pixels above and below: an element 300 pixels under its
  // lower edge is loaded, one at 400 pixels still waits.
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target } of entries.filter((entry) => entry.isIntersecting)) {
        // One load is enough, so the element is no longer watched.
        observer.unobserve(target);
        if (target instanceof HTMLVideoElement) loadVideoReelmarkPreview(target);
        else loadPoster(target as HTMLImageElement);
      }
    },
    { root, rootMargin: "320px 0px" },
  );
  for (const element of waiting) observer.observe(element);
  return observer;
}
