/*
 * Draws a proposed revision as lit-html templates: a summary, then either an editable text or a
 * comparison with the original, then the buttons. It keeps no state of its own: the proposal, the
 * comparing flag and the callbacks come from the caller, who has to draw again after a change. The
 * follow-up actions go into the view as ready content, and a separate function builds such a row
 * from the assistant's options.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { icon } from "../../../controls/icon.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { iconAction } from "../look/task-card.ts";
import type { AssistantData, AssistantOptions } from "./assistant.ts";
import { constraintLabel } from "./offered-constraints.ts";
import { comparePrompts, type PromptPart } from "./prompt-diff.ts";

const t = defineTexts({
  changed: { "zh-CN": "改动", "en-US": "Changed" },
  preserved: { "zh-CN": "保留", "en-US": "Kept" },
  assumptions: { "zh-CN": "假设", "en-US": "Assumed" },
  separator: { "zh-CN": "、", "en-US": "; " },
  summarySeparator: { "zh-CN": "；", "en-US": "; " },
  revised: { "zh-CN": "修订后的 Prompt", "en-US": "Revised prompt" },
  original: { "zh-CN": "原 Prompt", "en-US": "Original prompt" },
  after: { "zh-CN": "修订后", "en-US": "Revision" },
  compare: { "zh-CN": "对比", "en-US": "Compare" },
  revision: { "zh-CN": "修订版", "en-US": "Revision" },
  apply: { "zh-CN": "应用修订", "en-US": "Apply the revision" },
  undo: { "zh-CN": "撤销", "en-US": "Undo" },
  continue: { "zh-CN": "继续编辑", "en-US": "Go on editing" },
  openThread: { "zh-CN": "在线程中继续", "en-US": "Continue in the chat" },
  remember: { "zh-CN": "保存本次创作记录到 DOZ Ariz", "en-US": "Save this creative record to DOZ Ariz" },
});

type Proposal = NonNullable<AssistantData["proposal"]>;

export interface ProposalView {
  proposal: Proposal;
  original: string;
  isComparing: boolean;
  edit(prompt: string): void;
  compare(): void;
  apply(): void;
  iterationActions: unknown;
}

/**
 * While comparing, the row of changes is left empty because the comparison lists them itself. The
 * text field is only hidden, so it stays in the page. Its value is checked against what the field
 * really holds, not against the last drawn value, so the proposal's prompt wins over text typed
 * since.
 */
export function proposalView(view: ProposalView): TemplateResult {
  const { proposal, original, isComparing, edit, compare, apply, iterationActions } = view;
  return html`<dl class="summary">
      ${renderSummaryRow(t("changed"), isComparing ? [] : proposal.changed)}
      ${renderSummaryRow(t("preserved"), proposal.preserved.map(constraintLabel))}
      ${renderSummaryRow(t("assumptions"), proposal.assumptions)}
    </dl>
    ${isComparing ? comparison(proposal, original) : nothing}
    <textarea
      class="revised"
      aria-label=${t("revised")}
      ?hidden=${isComparing}
      .value=${live(proposal.prompt)}
      @input=${(event: Event) => edit((event.currentTarget as HTMLTextAreaElement).value)}
    ></textarea>
    <footer>
      <button type="button" class="button small" aria-pressed=${isComparing} @click=${compare}>
        ${t(isComparing ? "revision" : "compare")}
      </button>
      ${iterationActions}
      <button
        type="button"
        class="button small primary apply"
        aria-label=${t("apply")}
        data-tooltip=${t("apply")}
        @click=${apply}
      >${icon("check")}</button>
    </footer>`;
}

/**
 * Drops the label along with an empty list, so no heading stands without content. In English, "a"
 * and "b" become "a; b".
 */
function renderSummaryRow(label: string, texts: readonly string[]): unknown {
  return texts.length > 0 ? html`<dt>${label}</dt><dd>${texts.join(t("separator"))}</dd>` : nothing;
}

/**
 * Takes the deletions from the original's parts and the insertions from the revision's. "A cat at
 * noon" against "A big dog at noon" strikes "cat" on one side and marks "big dog" on the other.
 */
function comparison({ changed, prompt }: Proposal, original: string): TemplateResult {
  const [before, after] = comparePrompts(original, prompt);
  const marked = (parts: readonly PromptPart[], tag: "del" | "ins") =>
    parts.map(({ text, isOwn }) => {
      if (!isOwn) return text;
      return tag === "del" ? html`<del>${text}</del>` : html`<ins>${text}</ins>`;
    });
  return html`<section class="comparison">
    <div><h4>${t("original")}</h4><p>${marked(before, "del")}</p></div>
    <div><h4>${t("after")}</h4>
      ${changed.length > 0 ? html`<small>${changed.join(t("summarySeparator"))}</small>` : nothing}
      <p>${marked(after, "ins")}</p></div>
  </section>`;
}

/** What can follow a revision: undoing it, another one, or its thread. */
export function iterationActions(
  { onUndo, onContinue, onOpenThread, onRememberDirection }: AssistantOptions,
  isApplied: boolean,
): TemplateResult {
  // An action without a callback gets no button. The callback is called without arguments, so
  // nothing that the button passes on reaches it.
  const action = (label: string, glyph: string, run: (() => void) | undefined) =>
    run ? iconAction({ label, icon: glyph, run: () => run() }) : nothing;
  // Undoing is offered only once the revision is applied, even if its callback is there.
  return html`<div class="iteration">
    ${action(t("undo"), "arrow-back-up", isApplied ? onUndo : undefined)}
    ${action(t("continue"), "pencil", onContinue)}
    ${action(t("openThread"), "message-circle", onOpenThread)}
    ${action(t("remember"), "books", onRememberDirection)}
  </div>`;
}
