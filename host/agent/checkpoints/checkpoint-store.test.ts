/*
 * Checks storing, consuming and restoring of tool loop checkpoints against real logs in a test
 * folder. A restart is played by making a second host on the same folder, which knows only what
 * the log and the queue handed to it say. The last test does the same with a whole scripted turn,
 * from a long prompt through a restart to the answer.
 */
import { readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { ToolLoopCheckpoint } from "../../../shared/agent/tool-records.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { nowIso } from "../../core/clock.ts";
import { DurableSessionInbox } from "../../sessions/queue/session-inbox.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { calling, startScriptedHost } from "../turn/scripted-host.fixture.ts";
import { restoreToolLoopCheckpoints } from "./checkpoint-restore.ts";
import { consumeToolLoopCheckpoint, persistToolLoopCheckpoint } from "./checkpoint-store.ts";
import { createProviderContinuationCheckpoint, turnOfPrompt } from "./continuation-checkpoint.ts";

let folder: string;
// A new folder for each test keeps the events of one out of the log of the next.
beforeEach(() => {
  folder = createTestFolder();
});

/** A host with one session; another one on the same log stands for the next start. */
function createHost(queue?: SessionQueueSnapshot) {
  // Without the saved state the new host can't take its checkpoint from there, so a restored one
  // must come from the log. The force option covers the first host, before which no such file
  // exists.
  rmSync(join(folder, "workbench-state.json"), { force: true });
  const host = createTestHost(folder);
  addTestSession(host, "session");
  if (queue) host.sessionInboxSnapshots.set("session", queue);
  return host;
}

/**
 * Reads through a new host, so it shows what reached the disk and not what a host remembers.
 */
const loggedRevisions = () =>
  createHost()
    .getSessionEventLog("session")
    .readTypes("tool_loop.checkpoint")
    .map(({ payload }) => (payload.checkpoint as ToolLoopCheckpoint).revision);

/**
 * Checkpoints with the same operation and submission form one line. The one call has its matching
 * result, without which the checkpoint would be refused.
 */
function checkpoint(operationId: string, revision: number, submissionId = "submission"): ToolLoopCheckpoint {
  const made = createProviderContinuationCheckpoint({
    sessionId: "session",
    submissionId,
    operationId,
    turnMessageId: "turn",
    turn: turnOfPrompt(""),
    workspacePath: "",
    frozenRoute: null,
    requestPrompt: "",
    continuation: {
      previousAssistantContent: "",
      previousToolCalls: [{ id: "call", name: "read_file", input: {} }],
      toolResults: [{ tool_use_id: "call", content: "" }],
    },
    createdAt: nowIso(),
  });
  // The builder always gives revision 1, so the wanted one is put over it.
  return { ...made, revision };
}

// Revision 3 is logged; 2 and the second 3 are not above it and return the stored one. "second"
// has no head yet, so its 1 is enough. The last call finds the head of "first" still at 3 but
// another line current, hence null. The log holds 3 and 1.
test("within a line only a higher revision is stored; a new line starts at any", () => {
  const host = createHost();
  persistToolLoopCheckpoint(host, checkpoint("first", 3));
  expect(persistToolLoopCheckpoint(host, checkpoint("first", 2))?.revision).toBe(3);
  persistToolLoopCheckpoint(host, checkpoint("first", 3));
  persistToolLoopCheckpoint(host, checkpoint("second", 1));
  expect(persistToolLoopCheckpoint(host, checkpoint("first", 3))).toBeNull();
  expect(host.toolLoopCheckpoints.get("session")?.operationId).toBe("second");
  expect(loggedRevisions()).toEqual([3, 1]);
});

test("only the current checkpoint can be consumed, and its line goes on above it", () => {
  const host = createHost();
  persistToolLoopCheckpoint(host, checkpoint("first", 2));
  // Revision is part of a checkpoint's identity, so a late call for revision 1 leaves revision 2
  // in place.
  consumeToolLoopCheckpoint(host, "session", checkpoint("first", 1));
  expect(host.toolLoopCheckpoints.size).toBe(1);
  consumeToolLoopCheckpoint(host, "session", checkpoint("first", 2));
  expect(host.toolLoopCheckpoints.size).toBe(0);
  // Consuming removes the checkpoint but keeps the head of its line at 2, so the settled turn
  // can't be stored again by a repeated call.
  expect(persistToolLoopCheckpoint(host, checkpoint("first", 2))).toBeNull();
});

test("a checkpoint from which no turn could resume is refused, one of a deleted session ignored", () => {
  const host = createHost();
  // The call is left without a result, and the check throws before anything is appended. For the
  // deleted session the method returns before that check.
  expect(() => persistToolLoopCheckpoint(host, { ...checkpoint("first", 1), toolResults: [] })).toThrow();
  expect(persistToolLoopCheckpoint(host, { ...checkpoint("first", 1), sessionId: "deleted" })).toBeNull();
  expect(loggedRevisions()).toEqual([]);
});

test("after a restart the unfinished turn resumes from its last checkpoint, a finished one does not", () => {
  const inbox = new DurableSessionInbox({ sessionId: "session", now: nowIso });
  // The waiting prompt makes the restore read the log at all. Its id needn't match the
  // checkpoint's, since only its status is looked at.
  inbox.enqueue({ mutationId: "enqueue", prompt: "go", attachments: [] });
  const host = createHost();
  persistToolLoopCheckpoint(host, checkpoint("first", 1));
  persistToolLoopCheckpoint(host, checkpoint("first", 2));

  const restarted = createHost(inbox.snapshot());
  restoreToolLoopCheckpoints(restarted);
  expect(restarted.toolLoopCheckpoints.get("session")?.revision).toBe(2);
  // The heads come back with the checkpoint: revision 1 is still refused after the restart.
  expect(persistToolLoopCheckpoint(restarted, checkpoint("first", 1))?.revision).toBe(2);

  // The newest event now says "consumed", which ends the search before the older, resumable ones
  // are reached.
  consumeToolLoopCheckpoint(restarted, "session", checkpoint("first", 2));
  const later = createHost(inbox.snapshot());
  restoreToolLoopCheckpoints(later);
  expect(later.toolLoopCheckpoints.size).toBe(0);
});

test("a host that stopped while it resumed a turn finds the turn with its new operation", () => {
  const inbox = new DurableSessionInbox({ sessionId: "session", now: nowIso });
  const add = (mutationId: string) => {
    const added = inbox.enqueue({ mutationId, prompt: mutationId, attachments: [] });
    return added.ok ? added.submission.submissionId : expect.fail(added.reason);
  };
  const [ended, paused] = [add("one"), add("two")];
  inbox.claim(ended, { mutationId: "claim one", operationId: "zero", turnMessageId: "earlier" });
  inbox.settle(ended, "failed", "settle one");
  inbox.claim(paused, { mutationId: "claim two", operationId: "first", turnMessageId: "turn" });
  inbox.settle(paused, "paused", "pause two");
  // Taken before the resume, so it has a lower revision than the queue logged with the checkpoint
  // and still names the operation "first".
  const stored = inbox.snapshot();
  inbox.resumePaused(paused, { mutationId: "resume", expectedOperationId: "first", operationId: "second" });
  persistToolLoopCheckpoint(createHost(stored), checkpoint("second", 1, paused), inbox.snapshot());

  const restarted = createHost(stored);
  restoreToolLoopCheckpoints(restarted);
  expect(restarted.toolLoopCheckpoints.get("session")?.operationId).toBe("second");
  // The logged queue leaves out the failed prompt "one"; the restore takes it from the stored
  // queue and sorts it back in front of "two".
  expect(restarted.sessionInboxSnapshots.get("session")).toEqual(inbox.snapshot());
});

test("a long prompt stands in the log twice, whatever its turn does, and the model is told all of it after a crash", async () => {
  const result = "a line of the file\n".repeat(500);
  const thread = await startScriptedHost({ wire: "signedChat", files: { "long.txt": result } });
  const { host, sessionId, gateway, requests } = thread;
  const prompt = `${"pasted words ".repeat(50_000)}and their end`;
  // Each call has another offset, so that the five are not repeats of one another.
  const reading = Array.from({ length: 5 }, (_, at) => calling("read_file", { path: "long.txt", offset: at + 1 }));
  // The sixth reply never comes, which keeps the turn in the middle of its loop when the host goes
  // down.
  gateway.scriptReplies(...reading, { text: "Never sent.", heldUntil: new Promise(() => {}) });
  await thread.send(prompt);
  await expect.poll(() => requests().length).toBe(6);
  const log = readFileSync(host.getSessionEventLog(sessionId).path, "utf8");
  // Three parts mean two occurrences of the prompt's end. The prompt has 650,013 characters, so
  // the whole log must stay under about 1.6 million; one more copy would break that.
  expect(log.split("and their end")).toHaveLength(3);
  expect(log.length).toBeLessThan(2.5 * prompt.length);

  await thread.restart();
  gateway.scriptReplies({ text: "Read." });
  await thread.resume();
  expect(thread.answer()).toBe("Read.");
  // The slice takes off the quotes that JSON puts around the prompt, so that it is also found
  // inside a longer string.
  expect(JSON.stringify(requests().at(-1)!.turns)).toContain(JSON.stringify(prompt).slice(1, -1));
  expect(thread.toolResults()).toHaveLength(5);
});
