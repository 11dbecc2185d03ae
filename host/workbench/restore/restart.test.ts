/*
 * Starts a host on a folder, ends its work at an awkward moment, then opens another host on the
 * same folder and compares what it took up. The first test does this with a real process and
 * SIGKILL. The others leave the first host as it is in memory and open a second one over its
 * folder, so the second knows only what had reached the disk.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { openHost } from "../../sessions/admission/working-host.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";

test.for([0, 15, 40, 90])("killed %i ms into its work, the host comes back with what it had saved", async (delay) => {
  const folder = createTestFolder();
  const child = spawn(process.execPath, [join(import.meta.dirname, "save-until-killed.fixture.ts"), folder], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  // Output arrives in chunks that may hold several numbers, so all of it is collected and split
  // into lines later.
  let told = "";
  child.stdout.on("data", (text) => {
    told += text;
  });
  // The child tells a number only after its save, so the first output proves that at least one
  // document exists before the delay starts.
  await once(child.stdout, "data");
  await setTimeout(delay);
  child.kill("SIGKILL");
  // "close" comes after the output streams have ended, so every number that was told is in the
  // text by now.
  await once(child, "close");

  const saved = Number(told.trim().split("\n").at(-1));
  const { host } = openHost(folder);
  const restored = Number(host.defaultAccountWorkspacePath?.slice(1));
  // The kill can land between a save and the telling of it. If 7 was the last number told, the
  // document holds 7 or already 8.
  expect([saved, saved + 1]).toContain(restored);
  expect(readdirSync(folder).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});

test("an interrupted prompt comes back paused, and one that waited behind it goes on waiting", async () => {
  const before = openHost();
  const { id } = before.host.createSessionDraft(before.folder);
  await before.ask(id, "interrupted");
  // The second prompt is sent only once the first has begun, otherwise it would not be certain
  // which of them was interrupted.
  await eventually(() => expect(before.begun()).toEqual(["interrupted"]));
  await before.ask(id, "waiting");

  const after = openHost(before.folder);
  expect(after.statuses(id)).toEqual({ interrupted: "paused", waiting: "queued" });
  expect(after.host.isSubmissionDispatchPaused(id)).toBe(true);
  // The answers that the page may ask for again tell the same.
  const [answer] = after.host.inferenceAcceptances.get(id)!.values();
  expect(answer).toMatchObject({ submission: { status: "paused" }, execution: { state: "paused", activeSlot: false } });
});

test("a thread that nobody used is gone after a restart, unless a prompt waits in it", async () => {
  const before = openHost();
  const unused = before.host.createSessionDraft(`${before.folder}/unused`);
  const asked = before.host.createSessionDraft(`${before.folder}/asked`);
  await before.ask(asked.id, "first");

  const { host } = openHost(before.folder);
  expect([...host.sessions.keys()]).toEqual([asked.id]);
  expect(host.recentSessions.map(({ id }) => id)).toEqual([asked.id]);
  // Were both drafts one and the same thread, the two checks above would pass without anything
  // having been dropped.
  expect(unused.id).not.toBe(asked.id);
});

test("a compaction that was cut off has failed, and holds the queue until it is retried", async () => {
  const before = openHost();
  const { id } = before.host.createSessionDraft(before.folder);
  await before.ask(id, "first");
  const surface = { revision: 1, sessionId: id, updatedAt: "2026-01-01T00:00:00.000Z" };
  const snapshot = {
    surface,
    requestId: "compaction-1",
    state: "summarizing" as const,
    reason: "manual" as const,
    attempts: 1,
    queuePaused: false,
    previousSurfaceRevision: 1,
    currentSurfaceRevision: 1,
    rawEventsDeleted: false,
    error: null,
  };
  // The state goes straight into the map, so no compaction has to run and be caught halfway.
  before.host.compactionStates.set(id, { snapshot, requestSequence: 1 });
  before.host.persist();

  const { host } = openHost(before.folder);
  expect(host.compactionSnapshots.get(id)).toMatchObject({
    state: "failed",
    queuePaused: true,
    error: "Context compaction was interrupted; retry before continuing queued work.",
  });
  expect(host.isSubmissionDispatchPaused(id)).toBe(true);
});
