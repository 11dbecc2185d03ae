import { expect, test } from "vitest";
import { failureBlock } from "../../../shared/session/message-block.ts";
import { sessionId, taskChain, turnMessageId } from "../../runtime/session-records.fixture.ts";
import { message } from "../../runtime/turn/turn-records.fixture.ts";
import { state } from "../../shell/state.ts";
import { draw, openConversation, prompt, showThread, textsOf } from "../conversation.fixture.ts";

const cutOff = [{ kind: "markdown", text: "1. Tea" } as const, failureBlock({ code: "output_limit" })];

test.each([
  ["approval-rejected", [], []],
  ["not-delivered", [], ["任务未完成", "任务在交付结果之前就结束了。"]],
  ["outline-missing", cutOff, []],
])("a deck that ended as %s never shows its text as the error", (phase, blocks, words) => {
  openConversation();
  showThread({ messages: [prompt(), message("outline", 1, { content: "1. Tea", blocks })] });
  state.taskChainBySession[sessionId] = taskChain({ state: "failed", phase, turnMessageIds: [turnMessageId] });
  draw();
  expect(textsOf(".thread-failure-summary header div > *")).toEqual(words);
});
