/*
 * Covers what the page says about a turn that was paused, cut off or stopped before its answer was
 * complete. The tests show a thread, mostly report how its turn ended, draw, and compare the text
 * on the page. The cause may come from a block in the system note, or from the note's title
 * together with a failed runtime step. Some tests add a next prompt, because an older turn must
 * still tell its end, but can't offer to go on.
 */
import { beforeEach, expect, test } from "vitest";
import { failureBlock } from "../../../shared/session/message-block.ts";
import { stoppedNoteTitle } from "../../../shared/session/stopped-note.ts";
import { turnMessageId } from "../../runtime/session-records.fixture.ts";
import { answer } from "../../runtime/timeline/timeline-records.fixture.ts";
import { message, run } from "../../runtime/turn/turn-records.fixture.ts";
import { state } from "../../shell/state.ts";
import { draw, openConversation, prompt, readEntry, reportTurn, showThread, textsOf } from "../conversation.fixture.ts";

beforeEach(() => openConversation());

/**
 * The content is the same in each note, so that the last test can look for it on the page.
 */
const note = (title: string) => message("note", 2, { role: "system", title, content: "A note of the host." });

/**
 * Has the title of a stored pause, but names its cause in a failure block.
 */
const pausedBy = (...failure: Parameters<typeof failureBlock>) =>
  message("note", 2, { role: "system", title: "Provider continuation paused", blocks: [failureBlock(...failure)] });

test("a paused turn says what happened, what to do, and then what the server said", () => {
  showThread({ messages: [prompt(), pausedBy({ code: "limited", reason: "429 Slow down" })] });
  reportTurn("paused");
  draw();
  // The order matters here: the title, the advice, and last the server's own words.
  expect(textsOf(".thread-failure-summary header div > *")).toEqual([
    expect.stringMatching(/^模型服务暂时限制了请求，请稍等片刻/),
    expect.stringContaining("继续执行"),
    "429 Slow down",
  ]);
});

test("what a paused turn has found stands in the answer's place", () => {
  const note = pausedBy({ code: "limited" });
  // The finding is added after the failure block in the same note, as there is no assistant
  // message in this thread.
  showThread({
    messages: [prompt(), { ...note, blocks: [...note.blocks!, { kind: "markdown", text: "**Kites** fly." }] }],
  });
  reportTurn("paused");
  draw();
  // A bold element proves that the finding is drawn as markdown and not as raw text.
  expect(textsOf(".message-block strong")).toEqual(["Kites"]);
});

test("a turn that was cut off advises to resume it until it goes on, or another prompt takes its place", () => {
  const cutOff = { action: "command", object: "make", isResumable: true, written: 0, total: 0 };
  const messages = [prompt(), message("note", 2, { role: "system", blocks: [{ kind: "interruption", ...cutOff }] })];
  // Draws anew at each call and reads the last paragraph, so one thread can be checked under three
  // reported states.
  const advised = () => {
    draw();
    return textsOf(".message-block p").at(-1);
  };
  showThread({ messages });
  reportTurn("paused");
  expect(advised()).toContain("点击“继续执行”");
  reportTurn(null);
  // While the turn goes on, the bare fact remains and the advice is gone.
  expect(advised()).toBe("命令可能没有运行，也可能只运行了一部分。");
  reportTurn("failed");
  // Once the turn has failed it can't be resumed, so the advice is to look at the folder instead.
  expect(advised()).toContain("请检查文件夹");
});

// Only the first row expects the server's words within the text; the other two match the
// explanation alone.
test.each([
  ["400 Bad Request | Unexpected role", /拒绝了请求.*400 Bad Request \| Unexpected role/],
  ["429 Too Many Requests", /限制了请求.*稍等/],
  ["502 Bad Gateway", /模型服务出错了/],
])("a stored turn that %s paused says so", (reason, words) => {
  // This note has no failure block, so the cause has to come from the runtime step below, which
  // names the same turn.
  showThread({ messages: [prompt(), note("Provider continuation paused")] });
  reportTurn("paused");
  const detail = `Provider request failed: ${reason}`;
  state.runtimeSteps = [
    {
      id: "step",
      kind: "provider",
      title: "Provider request failed",
      detail,
      status: "failed",
      turnMessageId,
      timestampLabel: "10:00",
    },
  ];
  draw();
  expect(textsOf(".thread-failure-summary header")).toEqual([expect.stringMatching(words)]);
});

// The turn's end is now "failed" and no longer "paused", and the text must say that it didn't go
// on.
test("a turn that the provider stopped still says so after the next prompt, and no longer offers to go on", () => {
  showThread({
    messages: [
      prompt(),
      note("Provider continuation paused"),
      prompt("next"),
      message("reply", 5, { content: "Hello." }),
    ],
    turnEnds: { [turnMessageId]: "failed" },
    taskTimeline: [readEntry(1)],
  });
  expect(textsOf(".thread-failure-summary header")).toEqual([expect.stringMatching(/模型服务中断了.*没有继续/)]);
});

// The failed run belongs to the history, but the user ended the turn, so the stopped line is
// expected and no failure summary.
test("a command that had failed before the user stopped the turn isn't blamed for its end", () => {
  const messages = [prompt(), prompt("next"), message("reply", 5, { content: "Hello." })];
  showThread({
    messages,
    turnEnds: { [turnMessageId]: "stopped" },
    executionHistory: [run({ status: "failed", exitCode: 1 })],
  });
  expect([textsOf(".turn-stopped-line").length, textsOf(".thread-failure-summary")]).toEqual([1, []]);
});

test("a stopped answer says so after the next prompt", () => {
  showThread({
    messages: [prompt(), note(stoppedNoteTitle), prompt("next"), message("reply", 5, { content: "Hello." })],
    turnEnds: { [turnMessageId]: "stopped" },
    taskTimeline: [readEntry(1), answer(2, "Once upon a")],
  });
  // The first word belongs to the first turn, the one that was stopped.
  expect(textsOf(".turn-work-word")[0]).toBe("已停止");
  expect(textsOf(".turn-stopped-line")).toHaveLength(1);
  // Joins the text of all turns, so the note's content can't slip through under either of them.
  expect(textsOf(".conversation-turn").join()).not.toContain("A note of the host.");
});
