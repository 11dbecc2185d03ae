// Measures saving and opening a large workbench against what its files alone cost.

import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createSessionEventLog } from "../../host/core/session-log/session-event-log.ts";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { addThread, turnsPerThread } from "./large-workbench.ts";
import { median } from "./measure.ts";

const threads = 300;
const at = "2026-01-01T10:00:00.000Z";

/**
 * Fills a temporary folder through one host and measures saves and appends while that host lives.
 * The host is disposed before the opening runs start, because those read the same folder from
 * processes of their own. The folder is removed even when a measurement throws.
 */
export function benchWorkbench(): string[] {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  try {
    const host = new CorvantaBackendHost(folder);
    for (let thread = 0; thread < threads; thread++) addThread(host, thread);
    const lines = [saving(host, folder), appending(folder)];
    host.dispose();
    return [...lines, opening(folder)];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function saving(host: CorvantaBackendHost, folder: string): string {
  // Built once, outside the timing, so the floor covers turning the state into JSON and a flushed
  // write, but not collecting it.
  const document = host.buildPersistedState();
  const copy = join(folder, "copy.json");
  return compare({
    what: `saving ${threads} threads with ${turnsPerThread * 2} messages each`,
    run: timed(() => host.persist()),
    against: "writing the same JSON",
    floor: timed(() => writeFileSync(copy, JSON.stringify(document), { flush: true })),
    times: 7,
    goal: 1,
  });
}

function appending(folder: string): string {
  // Both logs are filled before any timing starts and differ only in length, so a ratio near 1
  // means that an append doesn't get slower as its log grows.
  const [toLong, toShort] = [100_000, 10].map((length) => appendTo(join(folder, `${length}.jsonl`), length));
  return compare({
    what: "an append to a log of 100,000 events",
    run: timed(toLong!),
    against: "one to a log of 10",
    floor: timed(toShort!),
    times: 2_000,
    goal: 1,
  });
}

function opening(folder: string): string {
  const script = join(import.meta.dirname, "open-workbench.ts");
  // Each sample is a new Node process, which shares no loaded state with the one before. The time
  // is the number that the script prints, not how long the process lived.
  const timeOf = (what: string) => () => Number(execFileSync(process.execPath, [script, what, folder]).toString());
  return compare({
    what: `opening ${threads} threads`,
    run: timeOf("open"),
    against: "reading their files",
    floor: timeOf("read"),
    times: 7,
    goal: 2,
  });
}

interface Comparison {
  what: string;
  /** Both return how many milliseconds they took. */
  run(): number;
  against: string;
  floor(): number;
  times: number;
  goal: number;
}

/** Both run in turns, and their medians count. */
function compare({ what, run, against, floor, times, goal }: Comparison): string {
  // Taking turns lets a slow spell of the machine fall on both sides alike.
  const taken = Array.from({ length: times }, () => [run(), floor()] as const);
  const ours = median(taken.map(([time]) => time));
  const least = median(taken.map(([, time]) => time));
  // Medians of 12 and 8 print as "12.00 ms, 1.50 times". The goal is only printed, so missing it
  // fails nothing.
  return `${what} takes ${ours.toFixed(2)} ms, ${(ours / least).toFixed(2)} times ${against} (goal: ${goal})`;
}

function timed(work: () => void): () => number {
  return () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  };
}

function appendTo(path: string, length: number): () => void {
  const log = createSessionEventLog(path);
  const event = (number: number) => ({
    eventId: `event-${number}`,
    mutationId: `mutation-${number}`,
    sessionId: "thread",
    type: "message.user",
    at,
    payload: { messageId: `message-${number}`, content: "Some words." },
  });
  log.appendBatch(Array.from({ length }, (_, number) => event(number)));
  // Numbering goes on where the filling stopped, so no id repeats: after events 0 to 9, the first
  // timed append writes event-10.
  let next = length;
  return () => {
    log.append(event(next++));
  };
}
