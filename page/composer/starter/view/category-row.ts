/*
 * Draws the row of entries between two page buttons and keeps those buttons in step with the
 * scroll position. The template sets no disabled state on the page buttons; that is done by a
 * separate refresh, which has to run after the row is drawn because it measures the track. A click
 * on a page button only scrolls the track.
 */
import { html, nothing } from "lit-html";
import { entryTitle, type ThreadStarterApp, type ThreadStarterCategory } from "../catalog/records.ts";
import { t } from "../texts.ts";
import type { Controls } from "./controls.ts";

type Entry = ThreadStarterCategory | ThreadStarterApp;

/**
 * A page turn moves by this share of the visible width, so part of the old page stays in sight: a
 * track 500 pixels wide moves by 400.
 */
const PAGE_SHARE = 0.8;

const iconNames: Readonly<Record<string, string>> = {
  fire: "flame",
  film: "movie",
  megaphone: "speakerphone",
  music: "music",
  palette: "palette",
  gamepad: "device-gamepad-2",
  "ri-window-line": "browser",
  "ri-slideshow-line": "presentation",
  "ri-image-line": "photo",
  "ri-megaphone-line": "speakerphone",
  "ri-smartphone-line": "device-mobile",
  "ri-code-box-line": "code",
};

/**
 * A value that starts with "ti " is used as a complete class. Other names go through the table:
 * "fire" becomes "ti ti-flame", and an unlisted name becomes "ti ti-sparkles".
 */
const iconClass = (icon: string) => (icon.startsWith("ti ") ? icon : `ti ti-${iconNames[icon] ?? "sparkles"}`);

export function categoryRow(
  entries: readonly Entry[],
  currentId: string,
  controls: Controls,
  choose: (entry: Entry) => void,
) {
  // An entry with an action starts something and does not stay selected, so it gets no
  // aria-pressed at all.
  const entryButton = (entry: Entry) =>
    html`<button
      type="button"
      class="button quiet"
      aria-pressed=${"action" in entry ? nothing : entry.id === currentId}
      ?disabled=${controls.disabled}
      @click=${controls.click(() => choose(entry))}
    >
      <i class=${iconClass(entry.icon)} aria-hidden="true"></i>${entryTitle(entry)}
    </button>`;
  const pageButton = (name: "previous" | "next", glyph: string, direction: number) =>
    html`<button
      type="button"
      class="icon-button small"
      data-page=${name}
      aria-label=${t(name)}
      @click=${controls.click((button) => turnPage(button.parentElement!, direction))}
    >${glyph}</button>`;
  return html`${pageButton("previous", "‹", -1)}
    <div class="thread-starter-track">${entries.map(entryButton)}</div>
    ${pageButton("next", "›", 1)}`;
}

/** Each page button works only while there is more of the track on its side. */
export function refreshPageButtons(row: HTMLElement, disabled: boolean): void {
  const track = trackOf(row);
  if (!track) return;
  // The names rely on document order: the previous button must stand before the next one.
  const [previous, next] = row.querySelectorAll<HTMLButtonElement>("[data-page]");
  // This is the largest possible scrollLeft, and the pixel of tolerance below absorbs fractions.
  // With 900 pixels of content in a track of 500 it is 400, and the next button goes off from 399.
  const overflow = track.scrollWidth - track.clientWidth;
  row.classList.toggle("has-pages", overflow > 1);
  previous!.disabled = disabled || track.scrollLeft <= 1;
  next!.disabled = disabled || track.scrollLeft >= overflow - 1;
}

const trackOf = (row: HTMLElement) => row.querySelector(".thread-starter-track");

/** The style sheet decides whether the track glides or jumps. */
function turnPage(row: HTMLElement, direction: number): void {
  const track = trackOf(row);
  track?.scrollBy({ left: direction * PAGE_SHARE * track.clientWidth });
}
