/*
 * Draws one editable list of security rules as a lit-html template: heading, add button, an
 * optional editor and the rows. Nothing is stored here; each draw reads the shared state, and the
 * handlers change that state or its drafts and then call `paint`. A group's editor is open exactly
 * while the state holds a draft for it. Handlers that add or remove elements pass `paint` a
 * selector, because the focused element may vanish in the redraw.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { icon } from "../../controls/icon.ts";
import { type RuleGroup, rulesOf } from "./security-rules.ts";
import type { SecurityCenterState, SecurityRuleDraft } from "./security-state.ts";
import { t } from "./texts.ts";

export interface SecurityView {
  state: SecurityCenterState;
  /** Draws the state again, and moves the focus to the element that the selector finds. */
  paint(focus?: string): void;
}

/** One list of rules with its heading and the editor for a new one. */
export function ruleGroup(view: SecurityView, group: RuleGroup): TemplateResult {
  const { snapshot, drafts, activity, refreshRequired } = view.state;
  const draft = drafts.get(group);
  const rules = snapshot ? rulesOf(snapshot, group) : [];
  // Only this group shows built-in rules, drawn above the user's own.
  const builtIn = (group === "files.ask" && snapshot?.builtInFileAskRules) || [];
  // A save under way doesn't count as unready, so another editor can be opened meanwhile; only
  // reading or a missing snapshot blocks the add button.
  const isReady = snapshot !== null && activity !== "reading";
  // While a refresh is required the list may be outdated, so it isn't called empty. Built-in rules
  // count as content, and an open editor hides the hint as well.
  const isEmpty = isReady && !refreshRequired && !draft && rules.length + builtIn.length === 0;

  // The draft must be set before painting, since the input that gets the focus exists only once
  // there is a draft.
  function openEditor(): void {
    drafts.set(group, { value: "", error: null });
    view.paint(`[data-security-input="${group}"]`);
  }

  return html`<section data-security-group=${group}>
    <div class="setting">
      <div>
        <h4>${t(group)}</h4>
        <p class="hint">${t(`${group}.hint`)}</p>
      </div>
      <button
        type="button"
        class="button small"
        data-security-add=${group}
        ?disabled=${!isReady || draft !== undefined}
        @click=${openEditor}
      >
        ${icon("plus")}${t("add")}
      </button>
    </div>
    ${draft ? editor(view, group, draft) : nothing}
    <ul data-security-rows=${group}>
      ${builtIn.map(builtInRow)}
      ${repeat(
        rules,
        (rule) => rule,
        (rule) => ruleRow(view, group, rule),
      )}
    </ul>
    ${isEmpty ? html`<p class="hint" data-security-empty=${group}>${t("empty")} ${t(`${group}.example`)}</p>` : nothing}
  </section>`;
}

/**
 * Takes the focus when an editor closes or a rule is removed, as this button stays in place.
 */
const addButtonOf = (group: RuleGroup) => `[data-security-add="${group}"]`;

function editor({ state, paint }: SecurityView, group: RuleGroup, draft: SecurityRuleDraft): TemplateResult {
  // Group names hold one dot, so replacing the first is enough: "files.ask" gives
  // "security-error-files-ask". The input refers to this id for its description.
  const errorId = `security-error-${group.replace(".", "-")}`;

  async function save(event: Event): Promise<void> {
    // Without this the browser would submit the form itself and leave the page.
    event.preventDefault();
    await state.saveDraft(group);
    // A draft that is still there was refused, or was changed during the save, so the focus
    // returns to its input. Otherwise the editor is gone and the add button takes it.
    paint(state.drafts.has(group) ? `[data-security-input="${group}"]` : addButtonOf(group));
  }

  function cancel(): void {
    state.dropDraft(group);
    paint(addButtonOf(group));
  }

  function type(event: Event): void {
    // Changes the draft object in the map itself. The repaint, without a selector, leaves the
    // focus alone and updates whether the save button is enabled.
    draft.value = (event.target as HTMLInputElement).value;
    paint();
  }

  function cancelOnEscape(event: KeyboardEvent): void {
    // An Escape during text composition belongs to the input method and must not discard the rule.
    if (event.key !== "Escape" || event.isComposing) return;
    // The settings around the editor stay open.
    event.stopPropagation();
    cancel();
  }

  return html`<form data-security-editor=${group} @submit=${save} @keydown=${cancelOnEscape}>
    <input
      class="input"
      spellcheck="false"
      autocomplete="off"
      data-security-input=${group}
      placeholder=${t(`${group}.example`)}
      aria-label=${t(group)}
      aria-describedby=${errorId}
      aria-invalid=${draft.error !== null}
      .value=${live(draft.value)}
      @input=${type}
    />
    <button
      class="icon-button"
      data-security-save=${group}
      aria-label=${t("save")}
      data-tooltip=${t("save")}
      ?disabled=${!state.canChange || draft.value.trim() === ""}
    >
      ${icon("check")}
    </button>
    <button
      type="button"
      class="icon-button"
      data-security-cancel=${group}
      aria-label=${t("cancelAdding")}
      data-tooltip=${t("cancelAdding")}
      @click=${cancel}
    >
      ${icon("x")}
    </button>
    <p id=${errorId} role="alert">${draft.error ? t(...draft.error) : nothing}</p>
  </form>`;
}

/**
 * These rules lie outside the lists that `updateFor` edits, so the row has no remove button.
 */
function builtInRow(rule: string): TemplateResult {
  return html`<li data-security-rule=${rule} data-security-builtin>
    <code title=${rule}>${rule}</code><span class="hint">${t("builtIn")}</span>
  </li>`;
}

function ruleRow({ state, paint }: SecurityView, group: RuleGroup, rule: string): TemplateResult {
  async function remove(): Promise<void> {
    // A failed removal doesn't throw: the state keeps it for a retry, and the focus moves to the
    // add button either way.
    await state.apply({ action: "remove", group, value: rule });
    paint(addButtonOf(group));
  }

  return html`<li data-security-rule=${rule}>
    <code title=${rule}>${rule}</code>
    <button
      type="button"
      class="icon-button small"
      data-security-remove=${group}
      aria-label=${t("remove", { rule })}
      ?disabled=${!state.canChange}
      @click=${remove}
    >
      ${icon("trash")}
    </button>
  </li>`;
}
