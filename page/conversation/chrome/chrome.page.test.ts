/*
 * Checks the turn clock, the folding of a turn's work and the reply's action bar on real DOM
 * elements. The fold tests render a fresh feed each time against one disclosure, so what carries
 * over between renders is the disclosure's own memory. The copy test runs on fake timers.
 */
import { expect, test, vi } from "vitest";
import { element } from "../element.ts";
import { COPY_FEEDBACK_MS, createMessageActionBar } from "./message-action-bar.ts";
import { createTurnProcessDisclosure, type ProcessDisclosureInput } from "./process-disclosure.ts";
import { updateTurnWorkStatus } from "./work-clock.ts";

test.each([
  ["running", 59_900, "正在工作 00分 59秒", 1],
  ["running", 60_000, "正在工作 01分 00秒", 3],
  ["running", -5, "正在工作 00分 00秒", 0],
  ["completed", 6_001_000, "已工作 100分 01秒", 0],
] as const)("the clock of a %s turn at %i ms reads %s", (status, elapsedMs, text, flips) => {
  // The expected flips fit a comparison with the second before, not with the 1000 ms drawn first:
  // 59 after 58 changes one digit, 01:00 after 00:59 three. Minutes run on past 99 instead of
  // turning into hours.
  const row = element("div");
  updateTurnWorkStatus(row, "running", 1000);
  updateTurnWorkStatus(row, status, elapsedMs);
  expect([row.textContent, row.querySelectorAll("[data-digit-flip]").length]).toEqual([text, flips]);
});

/**
 * Functions, because each feed needs new elements. The card carries its approval mark on an inner
 * element, so it must be found by a search below the child.
 */
const parts = {
  row: () => element("div", {}, "row"),
  answer: () => element("div", "message assistant", "answer"),
  pictures: () => element("div", "message assistant has-gallery", "pictures"),
  reasoning: () => element("div", "expert-task-waterfall", "reasoning"),
  card: () => element("div", {}, element("div", { "data-timeline-approval-controls": "1" }, "card")),
};

function foldingTurn() {
  const disclosure = createTurnProcessDisclosure();
  return {
    toggle: () => disclosure.toggle("session", "turn"),
    shown(names: (keyof typeof parts)[], input: Partial<ProcessDisclosureInput> = {}): string {
      const clock = element("div", { "data-turn-work-status": "turn" }, element("span", "turn-work-label", "clock"));
      const feed = element("div", {}, clock, ...names.map((name) => parts[name]()));
      disclosure.render(feed, {
        sessionId: "session",
        turnMessageId: "turn",
        waiting: false,
        active: false,
        steered: false,
        ...input,
      });
      // Only direct children count, and a folded one has the hidden attribute.
      return [...feed.querySelectorAll(":scope > :not([hidden])")].map(({ textContent }) => textContent).join(" ");
    },
  };
}

test("the work folds when the answer stands last, and the user's choice holds", () => {
  const { shown, toggle } = foldingTurn();
  expect(shown(["row", "answer"])).toBe("clock answer");
  // A row after the answer means there is no final answer yet, so the fold opens again.
  expect(shown(["row", "answer", "row"])).toBe("clock row answer row");
  expect(shown(["row", "answer", "row", "answer"])).toBe("clock answer");
  toggle();
  // The answer state is the same as in the render before, so nothing overrides the toggle.
  expect(shown(["row", "answer", "row", "answer"])).toBe("clock row answer row answer");
});

test("the clock stays above reasoning when the answer begins", () => {
  expect(foldingTurn().shown(["reasoning", "answer"], { active: true })).toBe("clock reasoning answer");
});

test("nothing folds out of reach, nor what the user steered or has to answer", () => {
  // Replies alone give no toggle, so neither may fold, and the clock gives way.
  expect(foldingTurn().shown(["answer", "answer"])).toBe("answer answer");
  expect(foldingTurn().shown(["row", "answer"], { steered: true })).toBe("clock row answer");
  expect(foldingTurn().shown(["row", "pictures", "row", "answer"])).toBe("clock pictures answer");
  const { shown, toggle } = foldingTurn();
  // This render creates the view; without it toggle would find nothing to change.
  shown(["row"]);
  toggle();
  expect(shown(["row", "card"], { waiting: true })).toBe("clock card");
});

test("the action bar copies the reply or the turn, and says for a moment how that went", async () => {
  vi.useFakeTimers();
  const copy = vi.fn().mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error("denied"));
  const bar = createMessageActionBar({ text: "reply", transcript: "turn", timestamp: "10:03", copy });
  const feedbackAfter = async (ms: number, selector?: string) => {
    if (selector) bar.querySelector<HTMLElement>(selector)?.click();
    await vi.advanceTimersByTimeAsync(ms);
    return bar.querySelector(".message-copy-feedback")?.textContent;
  };
  expect(await feedbackAfter(1000, ".message-copy")).toBe("复制成功");
  // The second click comes 1000 ms after the first. Had the first timer survived, it would have
  // emptied this message 600 ms later.
  expect(await feedbackAfter(COPY_FEEDBACK_MS - 1, ".message-copy-turn")).toBe("复制失败，请重试");
  expect(await feedbackAfter(1)).toBe("");
  expect(copy.mock.calls).toEqual([["reply"], ["turn"]]);
  vi.useRealTimers();
});
