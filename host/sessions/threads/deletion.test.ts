/*
 * Checks the deletion of threads from the request down to the logs on disk. The first two tests
 * cover many deletions, by one bulk request and by separate requests at once. The others break the
 * clearing of a log, which comes only after a save, and start a second host on the same storage to
 * show that the next start makes up for it.
 */
import { copyFileSync, existsSync, writeFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import type { CorvantaApi } from "../../../bridge/bridge-api.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { answerSessionRequests } from "../session-requests.ts";

test("many threads go with one request, and those that are gone already are no reason to keep the others", async () => {
  const host = createTestHost();
  const [first, second, kept] = ["first", "second", "kept"].map((id) => addTestSession(host, id).id);
  // "gone" is in the answer too: deleteSessions lists each id whose removal didn't throw, whether
  // or not there was such a thread.
  expect(await host.deleteSessions([first!, "gone", second!])).toEqual([first, "gone", second]);
  expect([...host.sessions.keys()]).toEqual([kept]);
  expect(host.recentSessions.some(({ id }) => id === first || id === second)).toBe(false);
});

test("others have their turn between many deletions at once", async () => {
  const host = createTestHost();
  const page = {} as CorvantaApi;
  answerSessionRequests(
    { answer: (_members, handlers) => void Object.assign(page, handlers), expectAnswered() {} },
    host,
  );
  const ids = Array.from({ length: 20 }, (_, number) => addTestSession(host, `thread-${number}`).id);
  const left = new Set<number>();
  let isOver = false;
  // Notes the number of threads left in each round of the event loop; the set keeps each number
  // once.
  const watch = () => {
    left.add(host.sessions.size);
    if (!isOver) setImmediate(watch);
  };
  watch();
  const answers = await Promise.all(ids.map((sessionId) => page.deleteSession({ sessionId })));
  isOver = true;
  expect(answers.map(({ deleted }) => deleted)).toEqual(ids.map(() => true));
  // From 20 threads down to 0 there are 21 possible counts, and at least 20 must have been seen.
  // Deletions without a pause between them would show little more than the first and the last.
  expect(left.size).toBeGreaterThanOrEqual(ids.length);
});

test.each(["whole", "damaged"])(
  "a kill amid deletions leaves no log and no thread, with a %s document",
  async (state) => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    onTestFinished(() => warn.mockRestore());
    const killed = createTestHost();
    const logOf = (id: string) => killed.getSessionEventLog(id).path;
    for (const id of ["deleted", "kept"]) {
      killed.sessions.set(id, { ...addTestSession(killed, id), messages: [createMessage("user", "You", "Hello")] });
    }
    await killed.saved();
    // Called from the callback after the save, so the deletion is already written while the log
    // still exists. Disposing the host here plays a kill at just that moment.
    killed.clearSessionEventLog = () => {
      killed.disposed = true;
    };
    await killed.deleteSessions(["deleted"]);
    await killed.saved();
    expect(existsSync(logOf("deleted"))).toBe(true);
    if (state === "damaged") {
      // The copy already holds the deletion; with the main document emptied, the next host has to
      // start from this previous file.
      copyFileSync(killed.storageFile, killed.workbenchStateWriter.previousFile);
      writeFileSync(killed.storageFile, "");
    }

    const next = createTestHost(killed.storageRoot);
    expect([...next.sessions.keys()]).toEqual(["kept"]);
    await next.saved();
    expect(["deleted", "kept"].map((id) => existsSync(logOf(id)))).toEqual([false, true]);
    // Clearing the log takes the id off deletedSessions, so nothing of it remains in the state
    // built below.
    await next.saved();
    expect(next.buildPersistedState().deletedSessions).toBeUndefined();
  },
);

test("a log that another program holds makes no deletion fail, and goes with the next start", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const host = createTestHost();
  const messages = [createMessage("user", "You", "Hello")];
  host.sessions.set("deleted", { ...addTestSession(host, "deleted"), messages });
  const { path } = host.getSessionEventLog("deleted");
  await host.saved();
  // Throws before the callback reaches deletedSessions.delete, so the id stays noted for the next
  // start.
  host.clearSessionEventLog = () => {
    throw new Error("Unknown error: Device or resource busy");
  };
  // Doesn't throw, because for an existing thread the log is touched only after the save.
  host.deleteSession({ sessionId: "deleted" });
  host.persist();
  await host.saved();
  expect(existsSync(path)).toBe(true);

  const next = createTestHost(host.storageRoot);
  await next.saved();
  expect([next.sessions.size, existsSync(path)]).toEqual([0, false]);
});
