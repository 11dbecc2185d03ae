/*
 * Runs saves and single appends against real log files in a temporary folder, and reads the logs
 * back to see what was written. A second host on the same folder plays the next start, which shows
 * what is known from the files and what must be carried over. Beside the events, the tests watch
 * the cursor kept for a session, which has to keep pace with the last event. The remaining cases
 * cover redacted threads, a failing diagnostic log and deleted threads.
 */
import { existsSync, mkdirSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { Session } from "../../../shared/session/session.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../core/records/session-builders.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { syncSessionEventLog, trustSessionEventLog } from "./event-log-sync.ts";
import { appendSessionEvent, clearSessionEventLog, getSessionEventLog } from "./session-events.ts";

let storageRoot: string;
// A new folder for each test keeps logs apart; the tests count on sequences that start at 1.
beforeEach(() => {
  storageRoot = createTestFolder();
});

/** A host with the given thread; another one on the same folder stands for the next start. */
function createHost(session: Session) {
  const host = createTestHost(storageRoot);
  host.sessions.set(session.id, session);
  return host;
}

const thread = (id = "thread") =>
  buildEmptyInitialSession({
    id,
    projectName: "",
    workspacePath: "/work",
    runtimeSummary: createRuntimeSummary("draft"),
  });

/**
 * Reads the file again at each call, so it shows what was really written and not what a save meant
 * to write.
 */
const logged = (host: ReturnType<typeof createHost>, sessionId = "thread") =>
  getSessionEventLog(host, sessionId).readAll();

test("a save logs what changed and nothing else, also after a restart", () => {
  const session = thread();
  const host = createHost(session);
  // A thread that holds just its greeting gets no log file yet. The first prompt brings one, and
  // the greeting is then logged ahead of it.
  session.messages = [createMessage("assistant", "Thread ready", "Welcome")];
  syncSessionEventLog(host, "thread");
  expect(existsSync(getSessionEventLog(host, "thread").path)).toBe(false);

  const question = createMessage("user", "You", "Hello");
  session.messages = [...session.messages, question];
  syncSessionEventLog(host, "thread");
  // The second save finds nothing changed, so the log stays at three events and the cursor at 3.
  syncSessionEventLog(host, "thread");
  expect(logged(host).map(({ type }) => type)).toEqual(["message.assistant", "message.user", "runtime.steps"]);
  expect(host.sessionEventCursors.get("thread")).toBe(3);

  // The message keeps its id but has new content, so it is logged again as a fourth event; the
  // earlier one stays in the log.
  session.messages = session.messages.with(1, { ...question, content: "Hello again" });
  syncSessionEventLog(host, "thread");
  // The clone shares no objects with the first host, so the save has to find by content that
  // nothing has changed. A single event after the first three shows that the restart added none.
  const restarted = createHost(structuredClone(session));
  syncSessionEventLog(restarted, "thread");
  expect(logged(restarted).slice(3)).toMatchObject([{ type: "message.user", payload: { content: "Hello again" } }]);
});

test.each([
  ["reads no log that is as long as its cursor", 0, 0],
  ["logs again what a power cut took from the end of a log", 40, 1],
])("after a start the first save %s", (_, lostBytes, appends) => {
  const session = { ...thread(), messages: [createMessage("user", "You", "Hello")] };
  const host = createHost(session);
  syncSessionEventLog(host, "thread");
  const { path } = getSessionEventLog(host, "thread");
  // With 0 the file keeps its length; with 40 its end is cut off, and the runtime steps logged
  // last can no longer be read whole.
  truncateSync(path, statSync(path).size - lostBytes);

  const restarted = createHost(session);
  // Carried over by hand, as the new host is given only the folder and the record.
  restarted.sessionEventCursors.set("thread", host.sessionEventCursors.get("thread")!);
  // The spy has to be in place before the log is compared and saved, and on the same log object
  // that the save uses.
  const appendBatch = vi.spyOn(getSessionEventLog(restarted, "thread"), "appendBatch");
  // Comes before the save: it settles whether the log can be taken as complete, which decides if
  // the save has to append.
  trustSessionEventLog(restarted, session);
  syncSessionEventLog(restarted, "thread");
  expect(appendBatch).toHaveBeenCalledTimes(appends);
  expect(logged(restarted).map(({ type }) => type)).toEqual(["message.user", "runtime.steps"]);
});

test("the texts of media threads stay out of the log", () => {
  const block = { kind: "markdown", text: "secret" } as const;
  const session = thread("ui-corvanta-job");
  // The text stands both in the content and in the blocks, so leaving out just one of them would
  // fail the test.
  session.messages = [createMessage("user", "You", "secret", [block, block])];
  const host = createHost(session);
  syncSessionEventLog(host, session.id);
  const [event] = logged(host, session.id);
  expect(event?.payload).toMatchObject({ content: "", blocks: [], redacted: true, contentLength: 6 });
  // Searches the whole event, so the text can't slip through in some other member.
  expect(JSON.stringify(logged(host, session.id))).not.toContain("secret");
});

test("a mutation is logged once, with its source and owners", () => {
  const host = createHost(thread());
  // The operation id is a string and is taken over as an owner; the number 7 is not, so the event
  // has no turn.
  const payload = { operationId: "operation", turnId: 7 };
  const event = appendSessionEvent(host, "thread", "compaction.provider_usage", "usage", payload);
  expect(event).toMatchObject({ source: "model", operationId: "operation", sequence: 1 });
  expect(event.turnId).toBeUndefined();
  appendSessionEvent(host, "thread", "queue.snapshot", "queue", {});
  // The same type and name as in the first call give back the first event, although the payload
  // differs and another event came between. The log stays at two events and the cursor at 2.
  expect(appendSessionEvent(host, "thread", "compaction.provider_usage", "usage", {})).toEqual(event);
  expect(logged(host)).toHaveLength(2);
  expect(host.sessionEventCursors.get("thread")).toBe(2);
});

test("a diagnostic log that can't be written costs no event", () => {
  const debugLogRoot = join(storageRoot, "logs");
  // A folder stands where the diagnostic file would be, so writing to it fails.
  mkdirSync(join(debugLogRoot, "session-thread.jsonl"), { recursive: true });
  // Keeps the expected warning out of the test output and lets it be counted.
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  const host = createTestHost(storageRoot, { debugLogEnabled: true, debugLogRoot });
  host.sessions.set("thread", thread());
  expect(appendSessionEvent(host, "thread", "approval.resolved", "approval", {}).sequence).toBe(1);
  // The session's own log and its cursor have both advanced in spite of the failure.
  expect([logged(host).length, host.sessionEventCursors.get("thread")]).toEqual([1, 1]);
  expect(warn).toHaveBeenCalledOnce();
});

test("late work of a deleted thread does not bring its log back", () => {
  const host = createHost(thread());
  appendSessionEvent(host, "thread", "queue.snapshot", "queue", {});
  // The thread is marked as cancelled and its record removed before the log is cleared, so the
  // append that follows finds it deleted and creates no file.
  host.cancelledSessions.add("thread");
  host.sessions.delete("thread");
  clearSessionEventLog(host, "thread");
  appendSessionEvent(host, "thread", "approval.resolved", "approval", {});
  expect(existsSync(getSessionEventLog(host, "thread").path)).toBe(false);
});
