/*
 * Builds the form for ordering pictures as three templates: the prompt section, the parameters and
 * the foot with its button. All values are read from the GameUi state at each render, and the
 * handlers write back to that same state. A choice in a select renders again at once, because
 * other parts depend on it; typing in the prompt only stores the text. The foot's button hands
 * over to runGameUiGenerate, which reads the form itself.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { displayNameForPath } from "../../../../../shared/paths.ts";
import { selectControl } from "../../../../controls/choice.ts";
import { keepText } from "../../../../controls/kept-edits.ts";
import { settingField, settingGrid, studioSection } from "../../../prompt-studio/look/studio-layout.ts";
import { creativeFoot } from "../../pictures/creative-foot.ts";
import type { GameUi } from "../game-ui.ts";
import { type TextKey, t } from "../texts.ts";
import { awaitsReference, runGameUiGenerate } from "./generate.ts";

/**
 * Each value is also the key of its label in the texts, so a new template needs a text of the same
 * name.
 */
const templates = ["ui-screenshot", "game-landscape", "game-portrait", "pc-game-site"] as const;
const sizes = ["1024x1024", "1536x1024", "1024x1536"];

export function controls(
  gameUi: GameUi,
  pickReference: () => void,
): Record<"prompt" | "setup" | "foot", TemplateResult> {
  const { form } = gameUi;
  // The field name does triple duty: as key in the form, as key of the label and as the end of the
  // control's id.
  const select = (field: "mode" | "template" | "size" | "count", options: [value: string, label: string][]) =>
    settingField(
      t(field),
      selectControl({
        id: `game-ui-${field}`,
        label: t(field),
        value: form[field],
        options: options.map(([value, label]) => ({ value, label })),
        // Options arrive as plain strings, so count is "4" here and becomes a number only when the
        // pending tiles are made.
        choose(value) {
          form[field] = value;
          gameUi.render();
        },
      }),
    );
  const modes: [string, TextKey][] = [
    ["generate", "modeGenerate"],
    ["edit", "modeEdit"],
  ];
  return {
    prompt: studioSection(
      t("generation"),
      html`${select(
        "mode",
        modes.map(([value, label]) => [value, t(label)]),
      )}
      ${referenceField(gameUi, pickReference)} ${promptField(gameUi)}`,
    ),
    setup: studioSection(
      t("parameters"),
      settingGrid([
        html`<div class="wide">${select(
          "template",
          templates.map((key) => [key, t(key)]),
        )}</div>`,
        select(
          "size",
          sizes.map((size) => [size, size.replace("x", "×")]),
        ),
        select("count", [
          ["1", "1"],
          ["4", "4"],
        ]),
      ]),
    ),
    foot: creativeFoot({
      name: "game-ui",
      status: gameUi.status(),
      hasFailed: gameUi.hasFailed,
      label: t("generate"),
      icon: "sparkles",
      busy: gameUi.isGenerating,
      disabled: awaitsReference(gameUi),
      note: t("cost"),
      // The promise is dropped, so runGameUiGenerate has to report a failed run through the
      // status.
      run: () => void runGameUiGenerate(gameUi),
    }),
  };
}

/**
 * Outside edit mode the field is hidden but stays in the page, and the source is kept, so
 * switching back finds the same reference.
 */
function referenceField({ form, source }: GameUi, pick: () => void): TemplateResult {
  return html`<div id="game-ui-source-field" class="reference-line" ?hidden=${form.mode !== "edit"}>
    <input type="hidden" id="game-ui-source" .value=${source} />
    <p id="game-ui-source-summary">
      ${source ? t("chosenReference", { name: displayNameForPath(source) }) : t("noReference")}
    </p>
    <button type="button" id="game-ui-source-pick" tabindex="-1" hidden @click=${pick}>${t("pickReference")}</button>
  </div>`;
}

function promptField({ form }: GameUi): TemplateResult {
  const keep = ({ target }: InputEvent) => {
    // The form serves the next order, and the kept text serves a later GameUi, whose form starts
    // from the same key.
    form.prompt = (target as HTMLTextAreaElement).value;
    keepText("game-ui-prompt", form.prompt);
  };
  // Typing changes the textarea without a render. live compares with what the field holds now, not
  // with the value rendered last, so a prompt set by code still gets through.
  return html`<label class="setting-field">
    <span>${t("prompt")}</span>
    <textarea
      id="game-ui-prompt"
      class="input"
      rows="4"
      placeholder=${t("promptHint")}
      .value=${live(form.prompt)}
      @input=${keep}
    ></textarea>
  </label>`;
}
