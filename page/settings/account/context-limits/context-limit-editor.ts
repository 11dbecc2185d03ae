import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import {
  AUTO_COMPACT_PERCENT_RANGE,
  MODEL_CONTEXT_WINDOW_RANGE,
} from "../../../../shared/preferences/model-context-limits.ts";
import { selectControl } from "../../../controls/choice.ts";
import { button, formFoot } from "../../surface/layout.ts";
import {
  compactionHint,
  DEFAULT_AUTO_COMPACT_PERCENT,
  defaultContextWindow,
  formatTokenCount,
  type LimitedModel,
  offeredWindows,
} from "./context-limits.ts";
import { t } from "./texts.ts";

export interface ContextLimitEditorState {
  modelId: string;
  /** The last valid one. */
  window: number;
  percent: number;
  /** What stands in the field, in thousands, while the window is typed in rather than picked. */
  typed: string | null;
}

export interface EditorView {
  editor: ContextLimitEditorState;
  model: LimitedModel;
  /** The models to choose from; none when a stored limit is edited. */
  candidates: readonly LimitedModel[];
  open(modelId: string): void;
  change(change: Partial<ContextLimitEditorState>): void;
  cancel(): void;
  save(): void;
}

export const thousandsRange = {
  least: MODEL_CONTEXT_WINDOW_RANGE.least / 1_000,
  most: MODEL_CONTEXT_WINDOW_RANGE.most / 1_000,
};

export const inThousands = (window: number): string => String(Math.round(window / 1_000));

export function isValidThousands(typed: string): boolean {
  const thousands = Number(typed);
  return Number.isInteger(thousands) && thousands >= thousandsRange.least && thousands <= thousandsRange.most;
}

export function contextLimitEditor(view: EditorView): TemplateResult {
  const { editor, model, candidates, change } = view;
  const modelChoice = selectControl({
    label: t("model"),
    value: model.id,
    options: candidates.map(({ id, displayName }) => ({ value: id, label: displayName })),
    choose: view.open,
  });
  const usual = { window: formatTokenCount(defaultContextWindow(model)), percent: DEFAULT_AUTO_COMPACT_PERCENT };
  return html`<div class="context-limit-editor">
    <span>${t("model")}</span>
    <div class="controls">${candidates.length > 0 ? modelChoice : model.displayName}</div>
    <span>${t("window")}</span>
    <div class="controls" role="group" aria-label=${t("window")}>${windowChoice(view)}</div>
    <span>${t("compact")}</span>
    <div class="controls">
      <input
        type="range"
        aria-label=${t("compact")}
        min=${AUTO_COMPACT_PERCENT_RANGE.least}
        max=${AUTO_COMPACT_PERCENT_RANGE.most}
        .value=${live(String(editor.percent))}
        @input=${(event: Event) => change({ percent: (event.target as HTMLInputElement).valueAsNumber })}
      />
      ${editor.percent}% <span class="hint">${compactionHint(editor.window, editor.percent)}</span>
    </div>
    ${formFoot(t(model.contextWindow ? "default.declared" : "default.assumed", usual), [
      button(t("cancel"), view.cancel),
      button(t("save"), view.save, { look: "primary" }),
    ])}
  </div>`;
}

function windowChoice({ editor: { window, typed }, model, change }: EditorView): TemplateResult {
  const option = (label: string, isPressed: boolean, chosen: Partial<ContextLimitEditorState>) =>
    html`<button type="button" class="button small" aria-pressed=${isPressed} @click=${() => change(chosen)}>${label}</button>`;

  function preset(offered: number): TemplateResult {
    const count = formatTokenCount(offered);
    const label = offered === defaultContextWindow(model) ? t("window.default", { window: count }) : count;
    return option(label, typed === null && offered === window, { window: offered, typed: null });
  }

  function handleInput(event: Event): void {
    const { value } = event.target as HTMLInputElement;
    change({ typed: value, ...(isValidThousands(value) && { window: Number(value) * 1_000 }) });
  }

  return html`${offeredWindows(model).map(preset)} ${option(t("window.custom"), typed !== null, { typed: inThousands(window) })}
  ${
    typed === null
      ? nothing
      : html`<label class="controls">
        <input
          type="number"
          class="input"
          min=${thousandsRange.least}
          max=${thousandsRange.most}
          aria-invalid=${!isValidThousands(typed)}
          .value=${live(typed)}
          @input=${handleInput}
        />
        <span class="hint">${t("window.unit", thousandsRange)}</span>
      </label>`
  }`;
}
