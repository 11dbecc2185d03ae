/*
 * Tests what one answer achieves when a thread's access mode or rules change while an approval
 * waits. Both tests take their model replies from one table, which pairs each reply with text that
 * the first tool result must contain. A changed mode leaves a single answer enough, even for a
 * file under an ask rule. A changed rule uses up the first answer, and the call runs after the
 * second.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { running, startThread, write } from "./approvals.fixture.ts";

const asked: Record<string, [ModelReply, string]> = {
  "a write": [{ toolCalls: [write("notes.txt", "new\n")] }, "notes.txt"],
  "a command": [running("node -p '6 * 7'"), "42"],
  "a guarded read": [calling("read_file", { path: "diary.txt" }), "dear diary"],
  "a guarded write": [{ toolCalls: [write("diary.txt", "new\n"), write("notes.txt", "new\n")] }, "diary.txt"],
};

test.each([
  { what: "a write", to: "auto" },
  { what: "a command", to: "auto" },
  { what: "a guarded read", to: "auto" },
  { what: "a guarded write", to: "auto" },
  { what: "a guarded read", to: "default" },
  { what: "a guarded write", to: "default" },
] as const)("$what that waits while the access changes to $to runs after one answer", async ({ what, to }) => {
  const thread = await startThread({ files: { "notes.txt": "old\n", "diary.txt": "dear diary" } });
  thread.setRules("files", { ask: [join(thread.workspace, "diary.txt")] });
  // Enters auto before the prompt, so that the later switch to default changes the mode while the
  // call waits.
  if (to === "default") thread.setMode("auto");
  const [reply, result] = asked[what]!;
  await thread.ask("Go on", reply, { text: "Done." });
  thread.setMode(to);
  await thread.approve();
  expect([thread.approval(), thread.answer(), thread.statuses()]).toEqual([null, "Done.", ["completed"]]);
  expect(thread.toolResults()[0]).toContain(result);
});

test.each(["a write", "a command"])(
  "%s whose rules changed while it waited is asked again, and says why",
  async (what) => {
    const thread = await startThread({ files: { "notes.txt": "old\n" } });
    const [reply, result] = asked[what]!;
    await thread.ask("Go on", reply, { text: "Done." });
    expect(thread.approval()?.askedAgain).toBeUndefined();
    // The rule names diary.txt, which neither the write nor the command touches, and still the
    // first answer no longer suffices.
    thread.setRules("files", { ask: [join(thread.workspace, "diary.txt")] });
    await thread.approve();
    expect([thread.approval()?.askedAgain, thread.toolResults()]).toEqual([true, []]);
    await thread.approve();
    expect([thread.approval(), thread.toolResults()[0]]).toEqual([null, expect.stringContaining(result)]);
  },
);
