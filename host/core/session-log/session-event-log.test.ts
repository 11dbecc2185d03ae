/*
 * Runs the session log against real files in a temporary folder that is new for each test. Events
 * go in through `append` or `appendBatch` and come back through the readers, often from a second
 * log opened on the same path. The log that wrote has kept its index up to date while the second
 * must build one from the file, so equal answers show that both agree. Some tests change the file
 * between two calls, and there the order of the calls is what is tested.
 */
import { appendFileSync, existsSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openDurableSessionLog } from "./durable-session-log.ts";
import type { SessionEventInput } from "./session-event.ts";
import { createSessionEventLog } from "./session-event-log.ts";

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "event-log-"));
  // Nobody makes the folder "logs" here, so the first append has to.
  path = join(folder, "logs", "session-a.jsonl");
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * The event's id follows the mutation's, and `change` wins over the defaults. Two inputs with one
 * mutation can thus differ, which shows whose content was kept.
 */
function input(mutationId: string, change: Partial<SessionEventInput> = {}): SessionEventInput {
  const at = "2026-01-01T00:00:00.000Z";
  return { eventId: `event-${mutationId}`, mutationId, sessionId: "a", type: "note", at, payload: {}, ...change };
}

/**
 * Counts line feeds, so a last line without one is left out.
 */
const linesIn = (file: string) => readFileSync(file, "utf8").split("\n").length - 1;

test("a mutation is written once, and its event answered as it was first written", () => {
  const log = createSessionEventLog(path);
  // The second input meets the first in the same batch, before anything is written, and so gets
  // the very same object.
  const [first, again] = log.appendBatch([input("m1", { payload: { text: "語" } }), input("m1", { type: "other" })]);
  expect(first).toEqual({ schemaVersion: 1, ...input("m1", { payload: { text: "語" } }), sequence: 1 });
  expect(again).toBe(first);

  const [known, fresh] = createSessionEventLog(path).appendBatch([input("m1", { payload: {} }), input("m2")]);
  expect(known).toEqual(first);
  expect(fresh!.sequence).toBe(2);
  // The other log has written "m2" meanwhile. This one must notice that the file has changed, or
  // it would write the mutation twice.
  expect(log.append(input("m2", { type: "other" }))).toEqual(fresh);
  expect(log.readAll()).toEqual([first, fresh]);
  expect(linesIn(path)).toBe(2);
});

test("numbers follow the highest one, and lines that are no events are passed over", () => {
  const log = createSessionEventLog(path);
  log.append(input("m1"));
  const line = JSON.stringify({ schemaVersion: 1, ...input("m2"), sequence: 7 });
  // Each change breaks one condition of `parseSessionEvent`: the version, the number, the
  // payload's form or the time.
  const others = [{ schemaVersion: 2 }, { sequence: 0 }, { payload: [] }, { at: "soon" }].map((change) =>
    JSON.stringify({ ...JSON.parse(line), ...change }),
  );
  // The four changed lines and the last one, cut after 40 characters, make 5 malformed lines; the
  // empty one doesn't count. As the cut line has no line end, the next event must not be joined to
  // it.
  appendFileSync(path, [line, "", line.replace("7", "3"), ...others, line.slice(0, 40)].join("\r\n"));

  expect(log.append(input("m3")).sequence).toBe(8);
  // The order is that of the file, not of the numbers; 8 follows from the highest, 7, and not from
  // the 3 behind it.
  expect(log.readAll().map(({ sequence }) => sequence)).toEqual([1, 7, 3, 8]);
  expect(log.diagnostics()).toEqual({ malformedLines: 5 });
});

test("a log that somebody else has changed is read again", () => {
  const log = createSessionEventLog(path);
  log.append(input("m1"));
  const ours = readFileSync(path, "utf8");
  log.append(input("m2"));
  // The same text under another time: a file that was exchanged, so that "m2" is news.
  writeFileSync(path, ours);
  utimesSync(path, 1, 1);
  expect(log.append(input("m2")).sequence).toBe(2);
  // The number 2 alone could belong to the old "m2"; two events show that it was written again.
  expect(log.readAll()).toHaveLength(2);
});

test("full files are set aside, and what they hold still counts until they go", () => {
  // One event with its line feed fills a file exactly. The text is ASCII, so characters count as
  // bytes.
  const size = JSON.stringify({ schemaVersion: 1, ...input("m1"), sequence: 1 }).length + 1;
  const log = createSessionEventLog(path, { maxFileBytes: size, maxRotatedFiles: 1 });
  log.append(input("m1"));
  const second = log.append(input("m2"));
  expect(log.append(input("m1")).sequence).toBe(1);
  // The file of "m2" is set aside and takes the place of the one with "m1", so "m1" is unknown
  // from here on and later gets number 4.
  expect(log.append(input("m3")).sequence).toBe(3);
  expect(log.append(input("m2"))).toEqual(second);
  expect(log.append(input("m1")).sequence).toBe(4);
  expect(log.readAll().map(({ mutationId }) => mutationId)).toEqual(["m3", "m1"]);

  // Too large for any file: dropped, so that its number is given again.
  expect(log.append(input("m4", { payload: { text: "long" } })).sequence).toBe(5);
  expect(log.append(input("m5")).sequence).toBe(5);
  // "m5" has pushed out the file of "m3", so the file set aside holds "m1" and the current one
  // "m5", which goes.
  log.clear();
  expect(log.readAll().map(({ mutationId }) => mutationId)).toEqual(["m1"]);
});

test("readers take the end or one kind of event from files larger than a piece", () => {
  const log = createSessionEventLog(path);
  const long = "x".repeat(300_000);
  // Numbers 0, 500 and 1000 become sequences 1, 501 and 1001. Most notes mention the type in their
  // text, so they pass the search of the bytes and fall out by their parsed type.
  const inputs = Array.from({ length: 1500 }, (_, number) =>
    input(`m${number}`, {
      type: number % 500 === 0 ? "context.items" : "note",
      payload: { text: number === 700 ? long : `mentions context.items, ${"y".repeat(number % 400)}` },
    }),
  );
  const events = log.appendBatch(inputs);
  expect(log.readAll()).toEqual(events);
  expect(log.readTypes("context.").map(({ sequence }) => sequence)).toEqual([1, 501, 1001]);
  expect(log.readAfter(1498)).toEqual(events.slice(1498));
  // Going back to 601 leads over the long line, which has sequence 701.
  expect(log.readAfter(600)).toEqual(events.slice(600));
  expect(log.readAfter(0)).toEqual(events);
  expect(createSessionEventLog(path).append(inputs[700]!)).toEqual(events[700]);
});

test("a session's own log tells what of its records is news", () => {
  const open = () => openDurableSessionLog(join(folder, "session-events"), "/home/ada/project");
  const log = open();
  const message = (content: string) => ({ type: "message.user", payload: { messageId: "one", content } });
  const run = (status: string) => ({
    type: "execution.completed",
    payload: { record: { executionId: "one", status } },
  });
  log.appendBatch([input("m1", message("old")), input("m2", message("new")), input("m3", run("failed"))]);
  // The first reader learned the newest states while appending, the second from the file.
  for (const reader of [log, open()]) {
    expect(reader.holdsNewest(message("new"))).toBe(true);
    expect(reader.holdsNewest(message("old"))).toBe(false);
    expect(reader.holdsNewest(run("failed"))).toBe(true);
    expect(reader.holdsNewest({ type: "runtime.steps", payload: { runtimeSteps: [] } })).toBe(false);
  }
});

test("events are shortened in place while others are appended, and each is still found", async () => {
  const log = createSessionEventLog(path);
  const long = { kept: "語", dropped: "x".repeat(10_000) };
  // The 30 long events exceed 256 KiB together; below that `shortenEvents` would return without
  // doing anything.
  for (let number = 0; number < 60; number++) {
    log.append(input(`m${number}`, number % 2 ? { payload: { number } } : { type: "long", payload: long }));
  }
  const shortened = log.shortenEvents("long", (event) => ({ ...event, payload: { kept: event.payload.kept } }));
  // The call above has already fixed the end of what it shortens, so this event lies behind it and
  // is copied as it is.
  log.append(input("late", { type: "long", payload: long }));
  await shortened;
  log.append(input("last"));

  const known = log.readAll();
  expect(known.map(({ payload }) => payload.dropped !== undefined).indexOf(true)).toBe(60);
  for (const reader of [log, createSessionEventLog(path)]) {
    expect(reader.readAll()).toEqual(known);
    // The inputs differ from what is stored, so equality means that the event was found at its new
    // place.
    for (const event of known) expect(reader.append(input(event.mutationId))).toEqual(event);
  }
  expect(linesIn(path)).toBe(62);
});

test("long texts stand once in the events that share them, and go with the last of these", async () => {
  const sharing = ["step", "context."];
  const log = createSessionEventLog(path, { sharing });
  // The numbered words make all pieces differ, and "99" occurs once in a text, within its first
  // piece. `copies` therefore counts how often that piece is stored.
  const longText = (name: string) => Array.from({ length: 20_000 }, (_, line) => `${name} ${line} `).join("");
  const copies = (name: string) => readFileSync(path, "utf8").split(`${name} 99 `).length - 1;
  // Half a surrogate pair has no form in UTF-8, so it survives only as a JSON escape.
  const result = `${longText("result")}語\ud800`;
  const step = (number: number, used = result) =>
    input(`s${number}`, { type: "step", payload: { short: "kept", state: { number, prompt: used, cache: [used] } } });
  for (let number = 0; number < 9; number++) log.append(step(number));
  // Pieces are cut at fixed distances from the start, so a sentence at the end changes the last
  // piece and leaves the earlier ones shared.
  log.append(input("c1", { type: "context.items", payload: { text: `${result} The text above is from a file.` } }));
  // Short as it is, this text must be stored as a piece, or reading would take it for references.
  log.append(input("c2", { type: "context.items", payload: { text: "\0text of a user" } }));
  // Notes aren't shared here: the line has no leading space, so its text is never searched for
  // references.
  log.append(input("n1", { payload: { text: "\0text of a user" } }));
  log.append(step(9, longText("step")));
  expect([copies("result"), copies("step")]).toEqual([1, 1]);

  const readEverything = () => {
    const events = log.readAll();
    // The second log has no `sharing`: that option matters for writing, not for reading.
    for (const reader of [log, createSessionEventLog(path)]) {
      expect(reader.readAll()).toEqual(events);
      expect(reader.readAfter(3)).toEqual(events.slice(3));
      expect([...reader.newestFirst("context.")].map(({ mutationId }) => mutationId)).toEqual(["c2", "c1"]);
      for (const event of events) expect(reader.append(input(event.mutationId))).toEqual(event);
    }
    return events;
  };
  expect(readEverything().slice(0, 11)).toMatchObject([
    ...Array.from({ length: 9 }, (_, number) => step(number)),
    { payload: { text: `${result} The text above is from a file.` } },
    { payload: { text: "\0text of a user" } },
  ]);

  const shortened = log.shortenEvents("step", (event) => ({ ...event, payload: { short: event.payload.short } }));
  // Of what a late step refers to, one text is still needed by others and one by itself alone.
  log.append(step(10));
  // Pieces in the old part don't count as known during the rewriting, so both late steps write
  // theirs again behind it.
  log.append(step(11, longText("step")));
  await shortened;
  log.append(step(12));
  expect(readEverything().slice(-3)).toMatchObject([step(10), step(11, longText("step")), step(12)]);
  expect([copies("result"), copies("step")]).toEqual([1, 1]);
  expect(log.diagnostics()).toEqual({ malformedLines: 0 });
});

test("a text that a crash has torn is written again", () => {
  // The end of the text makes the torn line below still end in `"}`, though that quote is escaped
  // and the JSON is incomplete.
  const text = `${"long ".repeat(1_000)}"}`;
  const event = (id: string) => input(id, { type: "step", payload: { text } });
  createSessionEventLog(path, { sharing: ["step"] }).append(event("m1"));
  const [piece = ""] = readFileSync(path, "utf8").split("\n");
  writeFileSync(path, piece.slice(0, -2));
  const log = createSessionEventLog(path, { sharing: ["step"] });
  const stored = log.append(event("m1"));
  expect(log.readAll()).toEqual([stored]);
  // A piece taken for known would have left the notice of a lost part in the text.
  expect(createSessionEventLog(path).readAll()).toEqual([{ schemaVersion: 1, ...event("m1"), sequence: 1 }]);
});

test("a damaged line of a shared text takes no event with it", () => {
  // Each text has 7000 characters: enough to be shared, and less than one small piece.
  const [prompt, result] = ["prompt ", "result "].map((word) => word.repeat(1_000));
  const log = createSessionEventLog(path, { sharing: ["step"] });
  log.append(input("m1", { type: "message.user", payload: { prompt } }));
  log.append(input("m2", { type: "step", payload: { prompt, result } }));
  // Both piece lines are damaged. The event's own line begins with a space and stays whole.
  const damaged = readFileSync(path, "utf8").replace(/^\{"text":"/gm, '{"te\0t":"');
  writeFileSync(path, damaged);
  const [, read] = createSessionEventLog(path).readAll();
  // The prompt is found again in "m1", which holds it in full; the result stands nowhere else.
  expect(read?.payload).toEqual({ prompt, result: expect.stringContaining("lost with a damaged file") });
});

test("an invalid event or one written from within another append leaves the log alone", () => {
  const log = createSessionEventLog(path);
  // The batch is checked before any of it is written, so the valid "m1" isn't stored either.
  expect(() => log.appendBatch([input("m1"), input(" ")])).toThrow(new TypeError("Invalid session event"));
  // `toJSON` runs while the outer event is encoded. The path is marked as busy for the whole
  // process, so another log object is refused too.
  const nested = { toJSON: () => createSessionEventLog(path).append(input("inner")) };
  expect(() => log.append(input("m1", { payload: { nested } }))).toThrow("Concurrent session event append");
  expect(existsSync(path)).toBe(false);
  // The failed append has released the path and used up no number.
  expect(log.append(input("m1")).sequence).toBe(1);
});

test("typed events keep a copy of their record", () => {
  const log = createSessionEventLog(path);
  const approval = { id: "approval-1" };
  const stored = log.appendApprovalEvent({ mutationId: "m1", sessionId: "a", approval });
  approval.id = "changed";
  expect(stored).toMatchObject({
    eventId: "event-m1",
    type: "approval.requested",
    payload: { approval: { id: "approval-1" } },
  });
});
