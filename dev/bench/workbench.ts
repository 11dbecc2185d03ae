// Measures saving and opening a large workbench against what its files alone cost.
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PerformanceObserver } from "node:perf_hooks";
import { setTimeout } from "node:timers/promises";
import { createRuntimeSummary } from "../../host/core/records/runtime-summary.ts";
import { buildEmptyInitialSession } from "../../host/core/records/session-builders.ts";
import { createSessionEventLog } from "../../host/core/session-log/session-event-log.ts";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { SessionExecutionSnapshot } from "../../shared/session/execution.ts";
import type { Session, SessionMessage } from "../../shared/session/session.ts";
import type { InferenceAcceptance } from "../../shared/session/session-requests.ts";
import type { SessionQueueSnapshot, SessionSubmissionSnapshot } from "../../shared/session/submission.ts";

const threads = 300;
const turnsPerThread = 150;
const at = "2026-01-01T10:00:00.000Z";

export async function benchWorkbench(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  try {
    const host = new CorvantaBackendHost(folder);
    for (let thread = 0; thread < threads; thread++) addThread(host, thread);
    const lines = [saving(host, folder), await savingInBackground(host), appending(folder)];
    host.dispose();
    return [...lines, opening(folder)];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function saving(host: CorvantaBackendHost, folder: string): string {
  const document = host.buildPersistedState();
  const copy = join(folder, "copy.json");
  return compare({
    what: `saving ${threads} threads with ${turnsPerThread * 2} messages each`,
    run: timed(() => host.persist()),
    against: "writing the same JSON",
    floor: timed(() => writeFileSync(copy, JSON.stringify(document, null, 2), { flush: true })),
    times: 7,
    goal: 1.3,
  });
}

async function savingInBackground(host: CorvantaBackendHost): Promise<string> {
  const runs = [];
  for (let run = 0; run < 5; run++) runs.push(await longestTurn(() => host.persistAsync()));
  // What the writer itself does, every run does.
  const { longest, collecting } = runs.reduce((least, run) => (run.longest < least.longest ? run : least));
  const held = `saving it in the background holds the event loop for ${longest.toFixed(1)} ms at most (goal: 10 ms)`;
  return `${held}; the memory collector took ${collecting.toFixed(1)} ms at a time`;
}

function appending(folder: string): string {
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
  /** Both answer how many milliseconds they took. */
  run(): number;
  against: string;
  floor(): number;
  times: number;
  goal: number;
}

/** Both run in turns, and the fastest runs count, which the rest of the machine has disturbed least. */
function compare({ what, run, against, floor, times, goal }: Comparison): string {
  const taken = Array.from({ length: times }, () => [run(), floor()] as const);
  const ours = Math.min(...taken.map(([time]) => time));
  const least = Math.min(...taken.map(([, time]) => time));
  return `${what} takes ${ours.toFixed(2)} ms, ${(ours / least).toFixed(2)} times ${against} (goal: ${goal})`;
}

function timed(work: () => void): () => number {
  return () => {
    const start = performance.now();
    work();
    return performance.now() - start;
  };
}

/** The longest time in which nothing else could run, without the pauses of the memory collector, which are told apart. */
async function longestTurn(work: () => Promise<void>): Promise<{ longest: number; collecting: number }> {
  let pauses: PerformanceEntry[] = [];
  const observer = new PerformanceObserver((list) => {
    pauses = [...pauses, ...list.getEntries()];
  });
  observer.observe({ entryTypes: ["gc"] });
  const held: { start: number; end: number }[] = [];
  let start = performance.now();
  let isWorking = true;
  const watch = () => {
    const end = performance.now();
    if (end - start > 1) held.push({ start, end });
    start = end;
    if (isWorking) setImmediate(watch);
  };
  setImmediate(watch);
  await work();
  isWorking = false;
  // The collector reports late.
  await setTimeout(100);
  observer.disconnect();
  const ownTimes = held.map(({ start, end }) => {
    const within = pauses.filter(({ startTime }) => startTime >= start && startTime < end);
    return end - start - within.reduce((sum, { duration }) => sum + duration, 0);
  });
  return { longest: Math.max(...ownTimes), collecting: Math.max(0, ...pauses.map(({ duration }) => duration)) };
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
  let next = length;
  return () => {
    log.append(event(next++));
  };
}

function addThread(host: CorvantaBackendHost, thread: number): void {
  const id = `session-${thread}`;
  const session: Session = {
    ...buildEmptyInitialSession({
      id,
      projectName: "bench",
      workspacePath: `/bench/${thread % 20}`,
      runtimeSummary: createRuntimeSummary("completed"),
    }),
    messages: Array.from({ length: turnsPerThread }, (_, turn) => messagesOfTurn(thread, turn)).flat(),
  };
  host.sessions.set(id, session);
  host.openSessionRuntime(session).setRuntimeSummary(session.runtimeSummary);
  const queue: SessionQueueSnapshot = {
    sessionId: id,
    revision: turnsPerThread * 4,
    items: Array.from({ length: turnsPerThread }, (_, turn) => submissionOfTurn(id, thread, turn)),
    activeSubmissionId: null,
    queuedCount: 0,
    notice: null,
  };
  host.sessionInboxSnapshots.set(id, queue);
  host.upsertRecentSession(session, at);
  for (const { operationId } of queue.items) host.registerMainAgentOfTurn(session, operationId!);
  const runtime = host.sessionRuntimeRegistry.require(id).snapshot();
  const answers = queue.items.map((submission): [string, InferenceAcceptance] => [
    `mutation-${submission.submissionId}`,
    {
      status: "running",
      reason: null,
      submission,
      queue: { ...queue, items: [submission] },
      execution: SessionExecutionSnapshot.parse(runtime),
      acceptedAt: at,
    },
  ]);
  host.inferenceAcceptances.set(id, new Map(answers));
}

function messagesOfTurn(thread: number, turn: number): SessionMessage[] {
  const question = `Question ${turn} of thread ${thread}: what does this part of the project do?`;
  const answer = `Answer ${turn}. `.repeat(40);
  const common = { timestampLabel: "2026-01-01 10:00:00" };
  return [
    { ...common, id: `message-${thread}-${turn}`, role: "user", title: "You", content: question, blocks: [] },
    {
      ...common,
      id: `answer-${thread}-${turn}`,
      role: "assistant",
      title: "Corvanta",
      content: answer,
      blocks: [{ kind: "markdown", text: answer }],
    } as SessionMessage,
  ];
}

function submissionOfTurn(sessionId: string, thread: number, turn: number): SessionSubmissionSnapshot {
  return {
    submissionId: `submission-${thread}-${turn}`,
    sessionId,
    prompt: `Question ${turn}`,
    displayPrompt: `Question ${turn}`,
    attachments: [],
    deliveryMode: "follow_up",
    status: "completed",
    revision: 4,
    enqueueSequence: turn + 1,
    steerSequence: null,
    parentOperationId: null,
    operationId: `operation-${thread}-${turn}`,
    turnMessageId: `message-${thread}-${turn}`,
    createdAt: at,
    updatedAt: at,
    undoExpiresAt: null,
  };
}
