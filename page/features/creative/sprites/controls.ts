/*
 * Builds the settings of the sprite panel: the reference picture, the action with an optional
 * prompt, and the foot with the button that orders. The templates read the fields of `sprites`,
 * and their handlers write back to them or call its methods, so no state is kept here. A changed
 * action asks for a new drawing, while typing in the prompt doesn't.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { SPRITE_ACTIONS } from "../../../../shared/media/panel-images.ts";
import { keepText } from "../../../controls/kept-edits.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { studioSection } from "../../prompt-studio/look/studio-layout.ts";
import { localPicture } from "../../prompt-studio/results/local-picture.ts";
import { creativeFoot } from "../pictures/creative-foot.ts";
import { dropZone } from "../pictures/drop-zone.ts";
import { ACTION_PRESETS, selectedAction } from "./actions.ts";
import { actionLabel, runGenerate } from "./generate.ts";
import type { Sprites } from "./sprites.ts";
import { t } from "./texts.ts";

/**
 * The keys are the slots of the studio layout, into which the panel spreads the result. `pick`
 * opens the file dialog, which belongs to the panel.
 */
export function controls(sprites: Sprites, pick: () => void): Record<"prompt" | "setup" | "foot", TemplateResult> {
  return {
    prompt: studioSection(t("reference"), referenceDrop(sprites, pick)),
    setup: studioSection(
      t("actions"),
      html`${presets(sprites)} ${renderActionCards(sprites)} ${customPrompt(sprites)}`,
    ),
    foot: creativeFoot({
      name: "sprite-animate",
      status: sprites.status() || (sprites.gallery.length === 0 ? t("galleryEmpty") : ""),
      hasFailed: sprites.hasFailed,
      label: t("generate"),
      icon: "sparkles",
      busy: sprites.isGenerating,
      disabled: sprites.arriving !== undefined,
      note: t("cost"),
      // Nothing waits for the run: `runGenerate` reports the outcome through `sprites`, a rejected
      // order included.
      run: () => void runGenerate(sprites),
    }),
  };
}

/**
 * An empty `source` means that no reference is chosen; the zone then shows its hint in place of
 * the picture. The hidden input mirrors the path in the page.
 */
function referenceDrop(sprites: Sprites, pick: () => void): TemplateResult {
  const { source, sourceName: name } = sprites;
  return html`<input type="hidden" id="sprite-animate-source" .value=${source} />
    ${dropZone({
      id: "sprite-animate-drop-zone",
      label: t("pick"),
      hasSource: source !== "",
      take: (files) => void sprites.selectReferenceFromFiles(files),
      pick,
      content: source
        ? html`<span class="picture">${localPicture((path) => sprites.page.thumbnailAddress(path, 512), source, name)}</span>
            <p><b>${name}</b></p>`
        : html`<p><b>${t("dropHere")}</b><span>${t("dropHint")}</span></p>`,
    })}`;
}

/**
 * Of several ids only the first known one is kept, so the preset `battle` selects "attack". The
 * empty list of `clear` gives undefined: no card is checked, and `runGenerate` asks for an action.
 */
function choose(sprites: Sprites, ids: readonly string[]): void {
  sprites.action = selectedAction(ids);
  sprites.render();
}

/** Out of sight for as long as one movement is made at a time. */
function presets(sprites: Sprites): TemplateResult {
  // `Object.keys` gives plain strings, and the cast brings back the names. Each name serves as the
  // key of the preset, as part of the button's id and as the key of its text.
  const names = Object.keys(ACTION_PRESETS) as (keyof typeof ACTION_PRESETS)[];
  return html`<div class="filter-chips" hidden>
    ${names.map(
      (name) =>
        html`<button type="button" id="sprite-animate-preset-${name}" @click=${() => choose(sprites, ACTION_PRESETS[name])}>
          ${t(name)}
        </button>`,
    )}
  </div>`;
}

/**
 * The browser checks a radio button by itself on a click. `live` therefore compares with the state
 * in the page and not with the value drawn last, so a choice that is changed elsewhere still
 * reaches the buttons.
 */
function renderActionCards(sprites: Sprites): TemplateResult {
  const isChinese = currentLanguage() === "zh-CN";
  return html`<div id="sprite-animate-action-list" role="radiogroup" aria-label=${t("actions")}>
    ${SPRITE_ACTIONS.map(
      ({ id, subLabel }) =>
        html`<label class=${id === sprites.action ? "selected" : ""}>
          <input
            type="radio"
            name="sprite-animate-action"
            data-sprite-action=${id}
            .checked=${live(id === sprites.action)}
            @change=${() => choose(sprites, [id])}
          />
          <b>${actionLabel(id)}</b>${isChinese ? html`<small>${subLabel}</small>` : nothing}
        </label>`,
    )}
  </div>`;
}

/**
 * Each input goes into `sprites` and to `keepText` at once, so the next order has the text as it
 * stands. There is no new drawing here, as the textarea already shows what was typed; `live`
 * compares with that text when the panel is next drawn.
 */
function customPrompt(sprites: Sprites): TemplateResult {
  const keep = ({ target }: InputEvent) => {
    sprites.customPrompt = (target as HTMLTextAreaElement).value;
    keepText("sprite-prompt", sprites.customPrompt);
  };
  return html`<label class="setting-field">
    <span>${t("customPrompt")}</span>
    <textarea
      id="sprite-animate-custom-prompt"
      class="input"
      rows="2"
      placeholder=${t("customHint")}
      .value=${live(sprites.customPrompt)}
      @input=${keep}
    ></textarea>
  </label>`;
}
