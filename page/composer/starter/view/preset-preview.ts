// Shows a preset's prompt before it is chosen: in the composer where it fits, else beside the card.
import { html, nothing, render } from "lit-html";
import type { ThreadStarterPreset } from "../catalog/records.ts";
import { t } from "../texts.ts";
import { availableBounds, inPixels, intersection, liesInside, previewPosition, previewSize } from "./placement.ts";

const GAP_BELOW_CHIP = 6;
const previewing = "thread-starter-creative-previewing";

/**
 * The composer must already have a parent, since the inline layer is added there at once. The
 * floating layer is made only when a prompt first fails to fit.
 */
export function createPresetPreview(composer: HTMLElement) {
  const parent = composer.parentElement!;
  const inline = createLayer(parent, "thread-starter-creative-preview");
  let floating: HTMLElement | undefined;
  // The focus may come back from a dialog that closed above a card.
  composer.addEventListener("focusin", clear);

  function show(source: Element, { title, prompt }: ThreadStarterPreset): void {
    clear();
    // While the focus is in the composer, nothing is shown over the draft or beside the card.
    if (composer.contains(document.activeElement)) return;
    const content = html`<small>${t("preview")} · ${title}</small><p>${prompt}</p>`;
    const bounds = availableBounds(composer);
    render(content, inline);
    // The layer must be filled and visible before placeInline, because a hidden element has no
    // size to measure.
    inline.hidden = false;
    if (placeInline(bounds)) {
      composer.classList.add(previewing);
      return;
    }
    clear();
    floating ??= createLayer(document.body, "thread-starter-floating-preview");
    render(content, floating);
    floating.hidden = false;
    // The size is set before the position, which depends on the height that results. With bounds
    // ending at 700, a card from 560 to 660 and a preview 200 high, below would reach 868, so it
    // goes above at 352 if the bounds allow.
    Object.assign(floating.style, inPixels(previewSize(bounds)));
    Object.assign(
      floating.style,
      inPixels(previewPosition(source.getBoundingClientRect(), floating.getBoundingClientRect(), bounds)),
    );
  }

  /** Lays the layer over the draft's text. Returns false if anything would be cut off or covered. */
  function placeInline(bounds: DOMRect): boolean {
    const editor = composer.getBoundingClientRect();
    const chip = composer.querySelector(".composer-skill-chip")?.getBoundingClientRect();
    // A skill chip stays visible and the preview starts under it: a chip ending at 120 puts the
    // top at 126.
    const top = chip ? chip.bottom + GAP_BELOW_CHIP : editor.top;
    const height = Math.max(0, editor.bottom - top);

    const { x, y } = parent.getBoundingClientRect();
    // The parent's inner area without borders and scroll bars, which is where its content can be
    // seen.
    const client = new DOMRect(x + parent.clientLeft, y + parent.clientTop, parent.clientWidth, parent.clientHeight);
    // Turns window coordinates into offsets within the parent's scrolled content: an editor at
    // 300, an inner edge at 100 and a scrollLeft of 20 give 220.
    const offset = { left: editor.left - client.left + parent.scrollLeft, top: top - client.top + parent.scrollTop };
    Object.assign(inline.style, inPixels({ ...offset, width: editor.width, height }));
    inline.classList.toggle("thread-starter-creative-preview-has-skill", chip !== undefined);

    const visibleEditor = intersection(editor, intersection(client, bounds));
    // A scrollHeight above the clientHeight means the prompt is longer than the layer. The chip
    // must be in full view as well.
    return (
      height > 0 &&
      inline.scrollHeight <= inline.clientHeight &&
      liesInside(inline.getBoundingClientRect(), visibleEditor) &&
      (!chip || liesInside(chip, visibleEditor))
    );
  }

  function clear(): void {
    composer.classList.remove(previewing);
    for (const layer of floating ? [inline, floating] : [inline]) {
      layer.hidden = true;
      render(nothing, layer);
    }
  }

  function dispose(): void {
    clear();
    composer.removeEventListener("focusin", clear);
    inline.remove();
    floating?.remove();
  }

  return { show, clear, dispose };
}

/**
 * The layer starts hidden, and aria-hidden keeps it from assistive technology even while it is
 * shown.
 */
function createLayer(parent: Element, className: string): HTMLElement {
  return parent.appendChild(
    Object.assign(document.createElement("div"), { className, hidden: true, ariaHidden: "true" }),
  );
}
