/// <reference types="vite/client" />
// The clip with the user's own content. It is drawn by the components of which the render gets the source.
import { html } from "lit-html";
import { createElement, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { findVideoReelmarkStyle } from "../../../../shared/video/catalog/catalog.ts";
import { AVATAR_GRID_STYLE_KEY, VIDEO_REELMARK_PREVIEW_FRAME_RATIO } from "../../../../shared/video/catalog/style.ts";
import type { ClipCustomizationField } from "../../../../shared/video/clip-customization/spec.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../../shared/video/limits.ts";
import { icon } from "../../../controls/icon.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { LogoLook } from "../scenes/assemble-scene.ts";
import { type Clip, Stage } from "../scenes/kit/clip.tsx";
import { lookOfLogo } from "./logo-look.ts";
import { t } from "./texts.ts";
import "@fontsource-variable/source-serif-4";

/**
 * Maps each path to a function that imports the module, so a family is loaded only when it is
 * called for. `show` builds the same relative path as its key, so moving the folder means changing
 * both.
 */
const families = import.meta.glob<Record<string, (clip: Clip) => ReactNode>>("../scenes/families/*.tsx");
const { width, height, fps } = VIDEO_CORVANTA_VIDEO_PROFILE;

/** The host supplies the scene of one style, which the page doesn't have. */
export const hasOwnClip = (styleKey: string): boolean => styleKey !== AVATAR_GRID_STYLE_KEY;

export interface OwnClip {
  markup(name: string): unknown;
  /** Draws the moment of the poster, or goes on playing with the new content. */
  show(styleKey: string, fields: readonly ClipCustomizationField[]): Promise<void>;
  stop(): void;
}

/** `addressOf` resolves to a picture's `src`. */
export function createOwnClip(addressOf: (attachmentId: string) => Promise<string>): OwnClip {
  // This one node is put into every markup, so the React root and a running animation outlast
  // redraws of the page around it.
  const screen = document.createElement("div");
  screen.className = "reelmark-own";
  screen.ariaHidden = "true";
  const stage = screen.appendChild(document.createElement("div"));
  Object.assign(stage.style, { width: `${width}px`, height: `${height}px`, transformOrigin: "0 0" });
  // The stage keeps the full pixel size of the video and is scaled from its top left corner: a
  // screen half as wide as the video gives 0.5.
  new ResizeObserver(() => {
    stage.style.scale = `${screen.clientWidth / width}`;
  }).observe(screen);
  // The window's own styles end here.
  const root = createRoot(stage.attachShadow({ mode: "open" }));
  const latest = createLatestOnlyGuard();
  // Holds promises, not results, so slots with the same attachment share one read, even while it
  // is under way. A failed read is kept too, as undefined, and isn't repeated.
  const pictures = new Map<string, Promise<{ address: string; look: LogoLook } | undefined>>();
  // Does nothing until `show` has loaded a scene, so `stop` may come earlier.
  let draw = (_moment: number): void => {};
  // While this is 0, the division in `next` gives no moment within the clip, and playing ends at
  // its first frame.
  let seconds = 0;
  // The id of the requested animation frame, which is never 0, so it also tells whether the clip
  // is playing.
  let playing = 0;

  function pictureOf(attachmentId: string | null) {
    if (!attachmentId) return undefined;
    const known = pictures.get(attachmentId);
    if (known) return known;
    const read = addressOf(attachmentId).then(async (address) => ({ address, look: await lookOfLogo(address) }));
    // The style's own drawing stays in the place of a picture that can't be read.
    const picture = read.catch(() => undefined);
    pictures.set(attachmentId, picture);
    return picture;
  }

  // Also ends a clip that has played through, and goes back to the poster's moment. The screen has
  // no parent until the markup is placed, hence the `?.`.
  function stop(): void {
    cancelAnimationFrame(playing);
    playing = 0;
    screen.parentElement?.removeAttribute("data-playing");
    draw(VIDEO_REELMARK_PREVIEW_FRAME_RATIO);
  }

  function play(): void {
    screen.parentElement!.toggleAttribute("data-playing", true);
    const start = performance.now();
    function next(): void {
      const moment = (performance.now() - start) / 1000 / seconds;
      // The moment runs from 0 to 1 over the clip. A screen that is hidden or taken off the page
      // isn't visible, which ends the loop without a call from outside.
      if (moment <= 1 && screen.checkVisibility()) {
        draw(moment);
        playing = requestAnimationFrame(next);
      } else stop();
    }
    playing = requestAnimationFrame(next);
  }

  return {
    stop,
    markup: (name) => html`<div class="reelmark-frame" data-state="ready">
      ${screen}
      <button type="button" class="reelmark-play" aria-label=${t("play", { name })} title=${t("playTitle")} @click=${() => (playing ? stop() : play())}>
        ${icon("player-play")}${icon("player-pause")}
      </button>
    </div>`,

    async show(styleKey, fields) {
      const isLatest = latest.begin();
      const { family, component, palette, durationInFrames } = findVideoReelmarkStyle(styleKey)!.recipe;
      const slots = fields.flatMap((field) => (field.kind === "media_slots" ? field.value : []));
      const logoField = fields.find((field) => field.kind === "logo");
      // `Promise.all` keeps the order, so the media line up with their slots, and a slot without a
      // picture stays undefined in its place.
      const [scenes, logo, ...media] = await Promise.all([
        families[`../scenes/families/${family}.tsx`]!(),
        pictureOf(logoField?.attachmentId ?? null),
        ...slots.map(({ attachmentId }) => pictureOf(attachmentId)),
      ]);
      // An older call may finish loading after a newer one, and must not draw over its content.
      if (!isLatest()) return;
      const drawn = (src: string, objectFit: "cover" | "contain") =>
        createElement("img", { src, alt: "", style: { display: "block", width: "100%", height: "100%", objectFit } });
      const given = {
        Style: scenes[component]!,
        content: { fields: [...fields] },
        c: palette,
        pictures: media.map((picture) => picture && drawn(picture.address, "cover")),
        logo: logo && { picture: drawn(logo.address, "contain"), ...logo.look },
      };
      seconds = durationInFrames / fps;
      // Replaces the function that a running animation looks up at each frame, so new content
      // appears without starting over. When nothing plays, the poster has to be drawn here.
      draw = (moment) => root.render(createElement(Stage, { ...given, t: moment }));
      if (!playing) draw(VIDEO_REELMARK_PREVIEW_FRAME_RATIO);
    },
  };
}
