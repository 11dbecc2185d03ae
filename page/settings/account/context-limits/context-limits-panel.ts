/*
 * Draws one card for each customized model, at most one open editor and a status line, all from
 * the variables held in the closure. Nothing is drawn until the owner calls `render`, which
 * supplies the models and limits. Edit and add lead to `open`, which seeds an editor state; each
 * change in the editor replaces that state through `show`. Saving runs through `saveEdit` to
 * `persist`, as reset does directly, and `persist` hands the whole record of limits to
 * `options.save`.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { ModelContextLimit } from "../../../../shared/preferences/model-context-limits.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { button, settingRow } from "../../surface/layout.ts";
import {
  type ContextLimitEditorState,
  contextLimitEditor,
  inThousands,
  isValidThousands,
  thousandsRange,
} from "./context-limit-editor.ts";
import {
  type ContextLimits,
  compactionHint,
  customLimit,
  effectiveLimit,
  formatTokenCount,
  type LimitedModel,
  offeredWindows,
} from "./context-limits.ts";
import { t } from "./texts.ts";

const addButtonId = "context-limit-add";
const editButtonId = (modelId: string) => `context-limit-edit-${modelId}`;
/**
 * Falls back to the add button because a model without a stored limit has no card, and so no edit
 * button to return to.
 */
const openerOf = (modelId: string) =>
  document.getElementById(editButtonId(modelId)) ?? document.getElementById(addButtonId);

export interface ModelContextLimitsPanel {
  /** Leaves an open editor and its unsaved values alone, unless its model is gone. */
  render(models: readonly LimitedModel[], limits: ContextLimits): void;
}

/** The models whose context window or compaction threshold the user has set. `save` returns the limits as stored. */
export function createModelContextLimitsPanel(
  root: HTMLElement,
  options: { save(limits: ContextLimits): Promise<ContextLimits> },
): ModelContextLimitsPanel {
  let models: readonly LimitedModel[] = [];
  let limits: ContextLimits = {};
  let editor: ContextLimitEditorState | null = null;
  let status = "";
  let isSaving = false;

  // A limit can outlast its model in the list. The id then serves as the name, and with no
  // declared window the assumed default applies.
  const modelOf = (id: string): LimitedModel => models.find((model) => model.id === id) ?? { id, displayName: id };
  const isCustomized = (id: string) => Object.hasOwn(limits, id);
  const uncustomized = () => models.filter(({ id }) => !isCustomized(id));

  function redraw(): void {
    const customized = Object.keys(limits);
    // Keying by id ties each piece of DOM to its model when cards come or go. An editor for a
    // customized model takes the place of its card, while one for a new model follows the cards.
    draw(
      html`<p class="hint">${t(customized.length > 0 ? "intro.some" : "intro.none")}</p>
        <fieldset ?disabled=${isSaving}>
          ${repeat(
            customized,
            (id) => id,
            (id) => (editor?.modelId === id ? drawEditor(editor) : card(modelOf(id))),
          )}
          ${editor && !isCustomized(editor.modelId) ? drawEditor(editor) : nothing} ${editor ? nothing : addButton()}
        </fieldset>
        <p class="hint" role="status">${status}</p>`,
      root,
    );
  }

  function card(model: LimitedModel): TemplateResult {
    const { window, percent } = effectiveLimit(model, limits[model.id]);
    return settingRow(
      model.displayName,
      t("summary", { window: formatTokenCount(window), percent, hint: compactionHint(window, percent) }),
      [
        statusBadge(t("customized")),
        button(t("edit"), () => open(model.id), { id: editButtonId(model.id) }),
        button(t("reset"), () => persist(model.id, null, t("saved.reset", { name: model.displayName })), {
          look: "quiet",
        }),
      ],
    );
  }

  function addButton(): TemplateResult {
    // The first free model is only the starting choice, since the editor receives all the
    // uncustomized ones as candidates.
    const [next] = uncustomized();
    return html`<span data-tooltip=${next ? nothing : t("add.none")}>
      ${button(t("add"), () => next && open(next.id), { id: addButtonId, disabled: !next })}
    </span>`;
  }

  function drawEditor(shown: ContextLimitEditorState): TemplateResult {
    return contextLimitEditor({
      editor: shown,
      model: modelOf(shown.modelId),
      candidates: isCustomized(shown.modelId) ? [] : uncustomized(),
      open,
      change: (change) => show({ ...shown, ...change }),
      cancel: () => close(shown.modelId),
      save: () => saveEdit(shown),
    });
  }

  function show(next: ContextLimitEditorState | null, message = ""): void {
    editor = next;
    status = message;
    redraw();
  }

  function close(modelId: string, message = ""): void {
    show(null, message);
    // Looked up only after the redraw, because the opener is absent from the document while the
    // editor is shown.
    focusIfLost(openerOf(modelId));
  }

  /** The pressed button has gone, or was disabled during the save. */
  function focusIfLost(control: HTMLElement | null): void {
    // Focus on the body, on an ancestor of the panel or inside it counts as lost; focus that the
    // user has moved elsewhere on the page stays there.
    const focused = document.activeElement;
    if (focused === document.body || focused?.contains(root) || root.contains(focused)) control?.focus();
  }

  function open(modelId: string): void {
    const model = modelOf(modelId);
    const { window, percent } = effectiveLimit(model, limits[modelId]);
    // A null `typed` means that the window is one of the offered sizes. A stored 100,000 is no
    // preset, so unless the model declares it, the editor starts with the typed value in
    // thousands.
    show({ modelId, window, percent, typed: offeredWindows(model).includes(window) ? null : inThousands(window) });
    root.querySelector<HTMLElement>(".context-limit-editor :is(select, button)")?.focus();
  }

  function saveEdit(edited: ContextLimitEditorState): void {
    // An invalid entry is replaced by the last window held in the state, and nothing is sent.
    if (edited.typed !== null && !isValidThousands(edited.typed)) {
      show({ ...edited, typed: inThousands(edited.window) }, t("window.invalid", thousandsRange));
      return;
    }
    const model = modelOf(edited.modelId);
    const limit = customLimit(model, edited.window, edited.percent);
    void persist(model.id, limit, t(limit ? "saved" : "saved.default", { name: model.displayName }));
  }

  async function persist(modelId: string, limit: ModelContextLimit | null, message: string): Promise<void> {
    // Dropping the key, instead of storing an empty value, is what makes `isCustomized` false
    // after a reset.
    const { [modelId]: _, ...others } = limits;
    isSaving = true;
    // Needs `isSaving` set first, as the redraw reads it to disable the fieldset.
    show(editor, t("saving"));
    // A rejection becomes null, so the previous limits stay and the editor keeps its values for
    // another try.
    const stored = await options.save(limit ? { ...limits, [modelId]: limit } : others).catch(() => null);
    isSaving = false;
    limits = stored ?? limits;
    if (stored) return close(modelId, message);
    show(editor, t("failed"));
    focusIfLost(root.querySelector(".context-limit-editor .primary") ?? openerOf(modelId));
  }

  return {
    render(nextModels, nextLimits) {
      models = nextModels;
      limits = nextLimits;
      const editedId = editor?.modelId;
      // An editor for a customized model survives the model's removal from the list, because its
      // limit still has a row.
      if (editedId && !isCustomized(editedId) && !models.some(({ id }) => id === editedId)) editor = null;
      // During a save the new data is only stored; `persist` redraws when it ends.
      if (!isSaving) redraw();
    },
  };
}
