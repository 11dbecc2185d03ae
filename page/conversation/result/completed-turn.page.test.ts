/*
 * Draws whole conversations about a slide deck and reads the page back. One test covers what the
 * band under a failed deck says, the other under which turn each reply is placed. Both open a
 * conversation first and then show a thread, since the state that the page is drawn from has to be
 * in place before its text is read.
 */
import { expect, test } from "vitest";
import { failureBlock } from "../../../shared/session/message-block.ts";
import { sessionId, taskChain, turnMessageId } from "../../runtime/session-records.fixture.ts";
import { answer, toolEntry } from "../../runtime/timeline/timeline-records.fixture.ts";
import { message } from "../../runtime/turn/turn-records.fixture.ts";
import { state } from "../../shell/state.ts";
import { draw, openConversation, prompt, showThread, textsOf } from "../conversation.fixture.ts";

/**
 * An outline that was cut short: the text that did arrive, and the failure that tells why.
 */
const cutOff = [{ kind: "markdown", text: "1. Tea" } as const, failureBlock({ code: "output_limit" })];

// Only the second row expects words. The first turn was cancelled and didn't fail, and in the
// third the reply tells its own failure, so the band would say it twice.
test.each([
  ["approval-rejected", "cancelled", [], []],
  ["not-delivered", "failed", [], ["任务未完成", "任务在交付结果之前就结束了。"]],
  ["outline-missing", "failed", cutOff, []],
] as const)("a deck that ended as %s never shows its text as the error", (phase, end, blocks, words) => {
  openConversation();
  const messages = [prompt(), message("outline", 1, { content: "1. Tea", blocks: [...blocks] })];
  showThread({ messages, turnEnds: { [turnMessageId]: end } });
  // The chain is written to the state after the thread was shown, so the page has to be drawn once
  // more.
  state.taskChainBySession[sessionId] = taskChain({ state: "failed", phase, turnMessageIds: [turnMessageId] });
  draw();
  expect(textsOf(".thread-failure-summary header div > *")).toEqual(words);
});

test("the next stage of a deck stands with the deck, and not in place of the answer to a later message", () => {
  openConversation();
  const approval = {
    approvalId: "stage",
    title: "Style",
    detail: "",
    permissionLabel: "",
    decision: "pending",
  } as const;
  // "Green" comes after the discussion in the list of messages, but its timeline entry doesn't
  // name the discussion as its turn.
  showThread({
    messages: [
      prompt(),
      message("outline", 1, { content: "1. Tea" }),
      prompt("discussion", "Shorter"),
      message("changed", 2, { content: "Shortened." }),
      message("style", 3, { content: "Green" }),
      message("asked", 4, { role: "system", title: "Style", blocks: [{ kind: "approval", ...approval }] }),
    ],
    taskTimeline: [
      answer(1, "1. Tea", { messageId: "outline" }),
      answer(2, "Green", { messageId: "style" }),
      toolEntry({ sequence: 3, kind: "approval", approvalRef: { approvalId: "stage", approvalKind: "ppt_stage" } }),
      answer(1, "Shortened.", { id: "assistant:changed", turnMessageId: "discussion", messageId: "changed" }),
    ],
  });
  // The markdown "1. Tea" is drawn as a list item, so its number isn't part of the text that is
  // read back.
  expect(textsOf(`[data-turn-feed="${turnMessageId}"] .message.assistant`)).toEqual(["Tea", "Green"]);
  expect(textsOf('[data-turn-feed="discussion"] > *')).toEqual(["Shortened."]);
});
