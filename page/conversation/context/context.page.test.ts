/*
 * Checks the meter's wording as a plain function, then draws the context panels on a page with a
 * fake bridge. The page tests put a snapshot into the shared state, call renderContextBudget
 * themselves and read the resulting DOM. Presses are checked by the bridge methods they reach,
 * which are mocks that never settle, so no answer comes back to change the page midway.
 */
import { expect, test, vi } from "vitest";
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import type { ContextBudgetSnapshot } from "../../../shared/context/context-budget.ts";
import type { MemoryCandidate } from "../../../shared/context/memory-receipt.ts";
import { sessionId } from "../../runtime/session-records.fixture.ts";
import { el } from "../../shell/elements.ts";
import { bootstrapData } from "../../shell/fake-bridge.fixture.ts";
import { state } from "../../shell/state.ts";
import { find, openConversation, showThread } from "../conversation.fixture.ts";
import { contextMeter } from "./budget-view.ts";
import { renderContextBudget } from "./glue.ts";

/**
 * A budget that passes every check for exact numbers: 50 of 200 tokens, 25 percent. Each case
 * below changes it and leaves the rest valid.
 */
const measured = { status: "healthy", source: "provider_usage", usedTokens: 50, totalTokens: 200, usedPercent: 25 };

// The last three cases each break one condition: the source isn't a measurement, 201 tokens exceed
// 200, or the percentage is above 100. All of them fall back to the status label.
test.each([
  [{}, "上下文 50/200"],
  [{ source: "estimate" }, "上下文充足"],
  [{ usedTokens: 201, status: "near_limit" }, "接近压缩"],
  [{ usedPercent: 101 }, "上下文充足"],
])("a budget with %j reads %s", (changes, text) => {
  expect(contextMeter({ ...measured, ...changes } as ContextBudgetSnapshot, null).text).toBe(text);
});

test("a failed compaction offers its retry, and its diagnosis stays open", () => {
  const retryContextCompaction = vi.fn(() => new Promise<never>(() => {}));
  openConversation({ retryContextCompaction });
  showThread({});
  // queuePaused must be true for a failure to be drawn at all, and the error is longer than the
  // 600 characters the panel keeps.
  const compaction = {
    state: "failed",
    reason: "overflow",
    queuePaused: true,
    error: "x".repeat(700),
  } as CompactionSnapshot;
  state.bootstrap = bootstrapData({ activeSessionId: sessionId, compaction });
  renderContextBudget();
  find(".context-panel summary").click();
  // Drawing again after the click shows that a refresh doesn't close the diagnosis; the next
  // selector finds its text only under an open element.
  renderContextBudget();
  expect(find(".context-panel [open] p").textContent).toBe(`上下文超出容量 · 原始记录已保留 · ${"x".repeat(600)}`);
  find("[data-compaction-retry]").click();
  expect(retryContextCompaction).toHaveBeenCalledWith(expect.objectContaining({ sessionId }));
});

test("only the viewed thread's unconfirmed memories show, without their turn's id, and take no early press", async () => {
  const confirmSemanticMemoryCandidate = vi.fn(() => new Promise<never>(() => {}));
  const declineSemanticMemoryCandidate = vi.fn(() => new Promise<never>(() => {}));
  openConversation({ confirmSemanticMemoryCandidate, declineSemanticMemoryCandidate });
  showThread({});
  // The second fact is the turn's id, which has to be left out of both the new and the replaced
  // facts.
  const facts = [
    { key: "city", value: "杭州" },
    { key: "turn_message_id", value: "turn-1" },
  ];
  const candidate = {
    receiptId: "1",
    sessionId,
    semanticCandidate: true,
    confirmedAt: null,
    facts,
    replacedFacts: [{ ...facts[0]!, value: "上海" }, facts[1]!],
  } as MemoryCandidate;
  // One candidate qualifies; the others fail by belonging to another session or by being confirmed
  // already.
  const semanticMemoryCandidates = [
    candidate,
    { ...candidate, sessionId: "other" },
    { ...candidate, confirmedAt: "2026" },
  ];
  state.bootstrap = bootstrapData({ activeSessionId: sessionId, semanticMemoryCandidates });
  renderContextBudget();
  // The small element beside the title holds the new facts. The heading and the replaced facts sit
  // inside paragraphs, so this selector passes them by.
  expect(
    [...el.composerContextPanels.querySelectorAll("strong ~ small")].map(({ textContent }) => textContent),
  ).toEqual(["city: 杭州"]);
  // The newline is the template's own whitespace after the facts, so matching it proves that no
  // second fact follows.
  expect(el.composerContextPanels.textContent).toContain("将取代：city: 上海\n");
  const press = () =>
    find("[data-memory-candidate-confirm]").dispatchEvent(new MouseEvent("click", { bubbles: true, detail: 1 }));
  press();
  expect(confirmSemanticMemoryCandidate).not.toHaveBeenCalled();
  // The first press came right after the panel appeared and was held back. Once the container is
  // no longer marked disabled, the same press goes through.
  await expect.poll(() => el.composerContextPanels.ariaDisabled).toBeNull();
  // Focus starts on the button, so finding it on the composer afterwards shows that the answer
  // moved it.
  find("[data-memory-candidate-confirm]").focus();
  press();
  expect(document.activeElement).toBe(el.composer);
  expect(confirmSemanticMemoryCandidate).toHaveBeenCalledWith({ sessionId, receiptId: "1" });
  find(".memory-answers button").click();
  expect(declineSemanticMemoryCandidate).toHaveBeenCalledWith({ sessionId, receiptId: "1" });
  // The viewed session stays the same while the bootstrap now describes another one, so its
  // candidates no longer count and the container hides.
  state.bootstrap = bootstrapData({ activeSessionId: "other", semanticMemoryCandidates });
  renderContextBudget();
  expect(el.composerContextPanels.hidden).toBe(true);
});
