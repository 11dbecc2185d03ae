/*
 * Tests saving against the files that it leaves on disk. They cover whether cached pieces give the
 * same text as a fresh encoding, whether a change in place is noticed, how many writes the waiting
 * callers cause, and how much a long prompt adds to the files.
 */
import { readFileSync, statSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { openHost } from "../../sessions/admission/working-host.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";

test("what is written from cached pieces is the document built afresh, whatever changed in between", async () => {
  const host = createTestHost();
  host.defaultAccountWorkspacePath = "/work";
  const [first, second] = ["first", "第二"].map((id) => addTestSession(host, id, "/work"));
  host.activeSessionId = "first";
  const claim = (actionId: string) =>
    host.sideEffectActionLedger.set(actionId, { actionId, fingerprint: "1", status: "claimed", record: null });
  // These run in order on one host, so each save starts from the cache that the earlier ones left.
  // The order matters: `action-300` can be completed only after the 450 claims have added it.
  const changes = [
    () => first!.messages.push(createMessage("user", "You", "Hello 😀")),
    () => first!.messages.splice(0, 1, createMessage("user", "You", "Replaced")),
    () => first!.messages.push(...Array.from({ length: 300 }, (_, n) => createMessage("user", "You", `Turn ${n}`))),
    () => first!.messages.splice(1, 1),
    () => Object.assign(second!, { title: "Renamed" }),
    () => Object.assign(second!.turnElapsedMs, { turn: 3 }),
    () => host.sessionRuntimeRegistry.require("first").setPhase("executing"),
    () => Array.from({ length: 450 }, (_, number) => claim(`action-${number}`)),
    () => Object.assign(host.sideEffectActionLedger.get("action-300")!, { status: "completed" }),
    () => Array.from({ length: 450 }, (_, number) => host.registerMainAgentOfTurn(first!, `turn-${number}`)),
    async () => {
      host.deleteSession({ sessionId: "第二" });
      // Once that is saved its log goes, and then the next save no longer names the thread.
      await host.saved();
    },
  ];
  for (const change of changes) {
    await change();
    await host.saved();
    // The comparison is of the whole text, so the order of members and the escaping must match as
    // well.
    expect(readFileSync(host.storageFile, "utf8")).toBe(JSON.stringify(host.buildPersistedState()));
  }
});

test("a host of the tests notices a record that was changed in place, deeper than a save looks", () => {
  const host = createTestHost();
  const { messages } = addTestSession(host, "thread");
  messages.push(createMessage("user", "You", "Hello"));
  host.persist();
  // The message stays the same object and only its content differs, so it takes a comparison with
  // a fresh encoding to notice.
  Object.assign(messages.at(-1)!, { content: "Changed" });
  expect(() => host.persist()).toThrow("sessions of thread was changed in place");
});

test("all who wait for a save share one write, and who comes during it gets the next", async () => {
  const host = createTestHost();
  const writeAsync = vi.spyOn(host.workbenchStateWriter, "writeAsync");
  const early = Promise.all([host.saved(), host.saved()]);
  // Waits until the first write has begun. From then on `saved` no longer hands out the first
  // promise, so the two calls below share a second save, which starts after the first has ended.
  while (writeAsync.mock.calls.length === 0) await new Promise(setImmediate);
  host.defaultAccountWorkspacePath = "/late";
  await Promise.all([early, host.saved(), host.saved()]);
  expect(writeAsync).toHaveBeenCalledTimes(2);
  expect(readFileSync(host.storageFile, "utf8")).toContain("/late");
});

test("the queue's records hold a prompt's text no more often than the queue does, and still know a repeat", async () => {
  const { host, folder, ask, turns } = openHost();
  const { id } = host.createSessionDraft();
  const before = statSync(host.storageFile).size;
  const { submission } = await ask(id, "x".repeat(100_000), "once");
  await eventually(() => expect(turns).toHaveLength(1));
  // Leaves room for two copies of the 100,000 characters and 20,000 bytes more; a third copy would
  // exceed it.
  expect(statSync(host.storageFile).size - before).toBeLessThan(220_000);
  // Once as a message, and once for all else.
  expect(statSync(host.getSessionEventLog(id).path).size).toBeLessThan(220_000);
  // A second host on the same folder gets another text with the same key, and must still answer
  // with the first submission.
  expect((await openHost(folder).ask(id, "x", "once")).submission?.submissionId).toBe(submission?.submissionId);
});
