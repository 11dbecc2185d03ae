// A frame may be captured only when its pictures, fonts and films have arrived.
import { holdsReleased } from "../framework/holds.ts";

/** A film's frame begins at its exact moment, and rounding could land just before it. */
const INTO_FRAME_SECONDS = 0.001;

const nameOf = (element: Element) => element.getAttribute("src") ?? "";

/** Styles and SVG load pictures without telling anybody, so every picture is loaded before the first frame. */
export async function preloadPictures(assets: readonly string[]): Promise<HTMLImageElement[]> {
  const pictures = assets
    .filter((name) => /\.(png|jpe?g|webp|gif|svg)$/.test(name))
    .map((src) => Object.assign(new Image(), { src }));
  // A broken picture fails only the frame that shows it.
  await Promise.allSettled(pictures.map(pictureLoaded));
  return pictures;
}

export async function settle(stage: HTMLElement, seconds: number): Promise<void> {
  await holdsReleased();
  // CSS animations follow the clip's time, not the clock. A transition has no place in it, since frames come in any order.
  for (const animation of stage.getAnimations({ subtree: true })) {
    if (animation instanceof CSSTransition) animation.cancel();
    else {
      animation.pause();
      animation.currentTime = seconds * 1000;
    }
  }
  await Promise.all([
    document.fonts.ready,
    ...[...stage.querySelectorAll("img")].filter(nameOf).map(pictureLoaded),
    ...[...stage.querySelectorAll("video")].filter(nameOf).map((film) => filmAt(film, seconds)),
  ]);
}

async function pictureLoaded(picture: HTMLImageElement): Promise<void> {
  if (picture.complete && picture.naturalWidth > 0) return;
  await picture.decode().catch(() => {
    throw new Error(`The picture "${nameOf(picture)}" can't be shown.`);
  });
}

async function filmAt(film: HTMLVideoElement, clipSeconds: number): Promise<void> {
  film.muted = true;
  film.pause();
  await filmShown(film);
  const wanted = Number(film.dataset.seconds ?? clipSeconds) + INTO_FRAME_SECONDS;
  const moment = film.loop ? wanted % film.duration : Math.min(wanted, film.duration);
  if (Math.abs(film.currentTime - moment) < INTO_FRAME_SECONDS / 2) return;
  // "seeked" only tells that the picture is decoded; it reaches the screen a little later.
  const shown = new Promise((resolve) => film.requestVideoFrameCallback(resolve));
  film.currentTime = moment;
  await filmEvent(film, "seeked");
  await shown;
}

const shownFilms = new WeakSet<HTMLVideoElement>();

/** Until its first picture is on the screen, that one could be taken for the one that is sought. */
async function filmShown(film: HTMLVideoElement): Promise<void> {
  const isLoaded = film.readyState >= film.HAVE_CURRENT_DATA;
  if (isLoaded && shownFilms.has(film)) return;
  shownFilms.add(film);
  const shown = new Promise((resolve) => film.requestVideoFrameCallback(resolve));
  // It may have been on the screen before anybody asked.
  if (isLoaded) film.load();
  await filmEvent(film, "loadeddata");
  await shown;
}

function filmEvent(film: HTMLVideoElement, name: string): Promise<unknown> {
  const done = new AbortController();
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error(`The film "${nameOf(film)}" can't be played.`));
    if (film.error) fail();
    film.addEventListener(name, resolve, done);
    film.addEventListener("error", fail, done);
  }).finally(() => done.abort());
}
