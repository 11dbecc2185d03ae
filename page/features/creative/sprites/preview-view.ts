/*
 * Draws the preview of a sheet: the stage with its canvas, the controls for playing, the downloads
 * and the frame buttons. `previewView` is part of the panel's drawing, while `renderFrameMask`
 * fills its own element and can run without the rest. Both read `sprites.previewState`, which is
 * undefined when no sheet is open. The downloads work from the data URL of the sheet and not from
 * the canvas, with the settings that hold at the click.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { workOnPicture } from "../game-ui/raster/work-on-picture.ts";
import { downloadBlob, downloadDataUrl } from "../pictures/download.ts";
import { dropHandlers } from "../pictures/drop-zone.ts";
import { activeFrameNumbers, type Background } from "./frames.ts";
import type { PreviewState } from "./sheet-preview.ts";
import type { Sprites } from "./sprites.ts";
import { t } from "./texts.ts";

/**
 * Each value is also the key of its text and the end of a class name, such as `background-light`.
 */
const backgrounds: readonly Background[] = ["checker", "transparent", "light"];

/**
 * `sprites.canvas` and `mask` are put in as they are, not as templates, so a new drawing of the
 * panel keeps what was drawn in them. Background and speed come from `sprites`, so they have
 * values even without a sheet.
 */
export function previewView(sprites: Sprites, mask: HTMLElement): TemplateResult {
  const { previewState: preview, background, fps } = sprites;
  // A file dropped here opens as a sheet to look at; it doesn't become the reference of an order.
  const drop = dropHandlers((files) => void sprites.openPreviewFromFiles(files));
  const isPlaying = preview?.playing ?? false;
  return html`<section
    id="sprite-animate-preview"
    class="background-${background} ${preview ? "" : "is-empty"}"
    @dragover=${drop.over}
    @dragleave=${drop.leave}
    @drop=${drop.drop}
  >
    <header>
      <h3 id="sprite-animate-preview-title">${preview?.label ?? t("previewEmpty")}</h3>
      <label>
        <span>${t("background")}</span>
        ${selectControl({
          id: "sprite-animate-background",
          label: t("background"),
          value: background,
          options: backgrounds.map((value) => ({ value, label: t(value) })),
          choose: (value) => sprites.setBackground(value as Background),
        })}
      </label>
    </header>
    <div class="sprite-stage">${sprites.canvas}</div>
    <div class="sprite-controls" ?hidden=${!preview}>
      <button type="button" id="sprite-animate-play" class="button" ?disabled=${!preview} @click=${() => sprites.setPlaying(!isPlaying)}>
        ${icon(isPlaying ? "player-pause" : "player-play")} ${t(isPlaying ? "pause" : "play")}
      </button>
      <input
        type="range"
        id="sprite-animate-fps"
        aria-label=${t("speed")}
        min="2"
        max="24"
        .value=${live(String(fps))}
        ?disabled=${!preview}
        @input=${({ target }: Event) => sprites.setSpeed(Number.parseFloat((target as HTMLInputElement).value))}
      />
      <output id="sprite-animate-fps-value">${fps} fps</output>
      <span class="downloads">${preview ? downloads(sprites, preview) : nothing}</span>
    </div>
    ${mask}
  </section>`;
}

function downloads(sprites: Sprites, preview: PreviewState): TemplateResult[] {
  const { label, dataUrl } = preview;
  // Only the last ending goes: "hero.walk.png" gives "hero.walk". A label such as ".png" would
  // leave nothing, so it is then used whole.
  const stem = label.replace(/\.[^.]*$/, "") || label;
  // The frames are switched on and off without a new drawing of these buttons.
  const order = () => {
    const { activeFrames, background, fps } = preview;
    return { frames: activeFrameNumbers(activeFrames), background, fps };
  };
  const button = (id: string, text: string, run: () => unknown) =>
    html`<button type="button" id="sprite-animate-download-${id}" class="button small" @click=${run}>${text}</button>`;
  // A label with a dot is taken to have its ending already: "hero.png" stays, and "Walk" becomes
  // "Walk.png".
  return [
    button("sheet", t("downloadSheet"), () => downloadDataUrl(dataUrl, label.includes(".") ? label : `${label}.png`)),
    button("strip", t("downloadStrip"), () =>
      orSayWhy(sprites, async () => downloadBlob(await workOnPicture("strip", dataUrl, order()), `${stem}-strip.png`)),
    ),
    button("gif", t("downloadGif"), () =>
      orSayWhy(sprites, async () => {
        // Counted before the wait, like the frames that are handed over, so a frame switched off
        // during the encoding doesn't change the number in the message.
        const { frames } = order();
        downloadBlob(await workOnPicture("animate", dataUrl, order()), `${stem}.gif`);
        sprites.say("gifDone", { count: frames.length });
      }),
    ),
  ];
}

/**
 * `make` is called inside the try block, so a failure to read, encode or download ends as a
 * message in the status, not as an unhandled rejection.
 */
async function orSayWhy(sprites: Sprites, make: () => Promise<void>): Promise<void> {
  try {
    await make();
  } catch (error) {
    sprites.fail("exportFailed", { reason: errorReason(error) });
  }
}

/** Drawn by itself, since it follows every frame that plays. */
export function renderFrameMask(mask: HTMLElement, sprites: Sprites): void {
  const { previewState: preview } = sprites;
  // Without a sheet the element is hidden and, by `nothing` below, also emptied.
  mask.hidden = !preview;
  mask.ariaLabel = t("frames");
  // `active` says whether a frame takes part in the loop and `current` whether it is on the stage;
  // a frame can be both. Frames count from 0 but are labelled from 1, so frame 15 reads 16.
  const toggle = (isActive: boolean, frame: number) =>
    html`<button
      type="button"
      class="sprite-frame-toggle ${isActive ? "active" : ""} ${frame === preview?.frame ? "current" : ""}"
      aria-pressed=${isActive}
      @click=${() => sprites.toggleFrame(frame)}
    >
      ${frame + 1}
    </button>`;
  render(preview?.activeFrames.map(toggle) ?? nothing, mask);
}
