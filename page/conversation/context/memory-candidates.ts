/*
 * Selects the memories that still wait for the user's answer in one session and draws a panel for
 * each, with its facts, what it would replace and two buttons. The caller filters first and passes
 * the result on, as the renderer draws whatever it is given. The buttons hand the session's and
 * the receipt's id to the caller's callbacks; nothing here changes a candidate, so a panel goes
 * away when a later render no longer includes it.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { MemoryCandidate } from "../../../shared/context/memory-receipt.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  candidates: { "zh-CN": "待确认的共享记忆", "en-US": "Shared memory to confirm" },
  replaces: { "zh-CN": "将取代：{facts}", "en-US": "Replaces: {facts}" },
  decline: { "zh-CN": "不用记住", "en-US": "Don't remember" },
  confirm: { "zh-CN": "确认", "en-US": "Confirm" },
});

/** What the model proposes to remember for the workspace. */
export const unconfirmedMemory = (sessionId: string, receipts: readonly MemoryCandidate[]) =>
  receipts.filter((receipt) => receipt.sessionId === sessionId && receipt.semanticCandidate && !receipt.confirmedAt);

/** Each candidate has the buttons that answer it. */
export function renderSemanticMemoryCandidates(
  candidates: readonly MemoryCandidate[],
  confirm: (sessionId: string, receiptId: string) => void,
  decline: (sessionId: string, receiptId: string) => void,
): TemplateResult | typeof nothing {
  // Returning the marker rather than an empty section lets the caller see that there is nothing to
  // show and hide the container.
  if (candidates.length === 0) return nothing;
  const row = ({ sessionId, receiptId, title, summary, facts, replacedFacts }: MemoryCandidate) =>
    html`<div class="context-panel">
      <div><p><small>${t("candidates")}</small></p><strong>${title}</strong><p>${summary}</p><small>${shownFacts(facts)}</small>
        ${replacedFacts.length > 0 ? html`<p><small>${t("replaces", { facts: shownFacts(replacedFacts) })}</small></p>` : nothing}</div>
      <div class="memory-answers"><button type="button" class="button small" @click=${() => decline(sessionId, receiptId)}>${t("decline")}</button>
      <button type="button" class="button small" data-memory-candidate-confirm=${receiptId} @click=${() => confirm(sessionId, receiptId)}>${t("confirm")}</button></div>
    </div>`;
  // Keys tie a panel's elements to its receipt, so when an earlier candidate leaves, the remaining
  // ones keep their own elements, with any focus in them. Receipt ids must therefore be unique
  // within the list.
  return html`<section id="semantic-memory-candidates" aria-label=${t("candidates")}>
    ${repeat(candidates, ({ receiptId }) => receiptId, row)}
  </section>`;
}

function shownFacts(facts: MemoryCandidate["facts"]): string {
  // The empty array makes flatMap drop the turn's id without leaving a gap between separators.
  // City and food facts would read "city: 杭州 | food: 面"; with no other fact the result is an empty
  // string.
  return facts.flatMap(({ key, value }) => (key === "turn_message_id" ? [] : `${key}: ${value}`)).join(" | ");
}
