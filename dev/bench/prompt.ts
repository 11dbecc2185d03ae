// Measures whole prompts in a real host against a gateway that replies at once.
import { fork } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { practiceKey } from "../gateway/stand-in-gateway.ts";
import { openSignedInHost } from "../signed-in-host.ts";
import { addThread, turnsPerThread } from "./large-workbench.ts";
import { median, milliseconds, watchEventLoop } from "./measure.ts";

/**
 * Both counts go through the same longestStall, so the two figures in the report differ by the
 * number of threads alone.
 */
const manyThreads = 300;
const fewThreads = 3;
/**
 * Serves twice: as the number of files in each workspace and as the number of parts asked for in
 * roundsOfReading. A turn is then expected to make 21 requests, one for each read and one for the
 * closing answer, which gives 20 gaps.
 */
const reads = 20;
const runs = 9;

interface Bench {
  host: CorvantaBackendHost;
  workspace: string;
}

export async function benchPrompt(): Promise<string[]> {
  // A process of its own keeps the gateway's work off the event loop that is being measured here.
  // Its first message is the origin it listens on.
  const gateway = fork(join(import.meta.dirname, "instant-gateway.ts"));
  try {
    const [origin] = await once(gateway, "message");
    const amongFew = await withWorkbench(origin, fewThreads, longestStall);
    return await withWorkbench(origin, manyThreads, async (bench) => [
      `in a prompt among ${manyThreads} threads of ${turnsPerThread * 2} messages the host stands still for at most ` +
        `${milliseconds(await longestStall(bench))}, among ${fewThreads} for ${milliseconds(amongFew)} (goal: 20 ms, and the same)`,
      ...(await roundsOfReading(bench)),
      await growth(bench),
    ]);
  } finally {
    gateway.disconnect();
  }
}

/**
 * Gives `use` a signed-in host in a fresh temporary folder and takes both away again, even if the
 * measurement fails. The folder's real path is taken because the system's temporary folder can lie
 * behind a symbolic link.
 */
async function withWorkbench<Result>(origin: string, threads: number, use: (bench: Bench) => Promise<Result>) {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "corvanta-bench-")));
  const workspace = join(folder, "project");
  mkdirSync(workspace);
  for (let part = 0; part < reads; part++) {
    writeFileSync(join(workspace, `part-${part}.ts`), `export const part = ${part};\n`.repeat(80));
  }
  const host = await openSignedInHost(folder, origin);
  try {
    for (let thread = 0; thread < threads; thread++) addThread(host, thread);
    // Waits until the added threads are on disk, so that writing them doesn't count as a stall of
    // the first prompt.
    await host.saved();
    return await use({ host, workspace });
  } finally {
    // The host has to let go of its storage before the folder under it is removed.
    await host.dispose();
    rmSync(folder, { recursive: true });
  }
}

/** From sending the prompt until its answer is on disk. */
async function ask({ host }: Bench, sessionId: string, prompt: string): Promise<void> {
  await host.enqueuePrompt({ sessionId, prompt, mutationId: randomUUID(), attachments: [] });
  // Enqueuing returns before the turn is over, so the end is polled for. The timer leaves the
  // event loop free between two looks, and the prompt isn't counted as finished before the save
  // that follows.
  while (host.registeredSubmissionJobs.size > 0) await wait(1);
  await host.saved();
  const status = host.getSessionInbox(sessionId).snapshot().items.at(-1)?.status;
  if (status !== "completed") throw new Error(`The prompt has ended as "${status}".`);
}

const newThread = async ({ host, workspace }: Bench) => (await host.createSessionDraft(workspace)).id;

/** In a thread that has a long past itself. */
async function longestStall(bench: Bench): Promise<number> {
  const { host, workspace } = bench;
  const sessionId = "session-0";
  // Points the thread at this workspace, since the prompt asks for a part that lies there. It
  // relies on addThread having made a thread of this id for number 0. The runs share the thread,
  // so its past grows a little with each.
  host.sessions.set(sessionId, { ...host.sessions.get(sessionId)!, workspacePath: workspace });
  const stalls: number[] = [];
  for (let run = 0; run < runs; run++) {
    stalls.push((await watchEventLoop(() => ask(bench, sessionId, "look at 1 part"))).stall);
  }
  return median(stalls);
}

/**
 * Sets the time between two requests of a real turn against the same requests sent bare. Each run
 * takes a new thread and repeats its own requests right afterwards, so both sides carry equal
 * bodies and meet similar conditions.
 */
async function roundsOfReading(bench: Bench): Promise<string[]> {
  const ours: number[][] = [];
  const bare: number[][] = [];
  for (let run = 0; run < runs; run++) {
    const sessionId = await newThread(bench);
    const requests = await watchRequests(() => ask(bench, sessionId, `look at ${reads} parts`));
    // With another number of requests the gaps would no longer stand for one read each, and the
    // last index used below could be missing.
    if (requests.length !== reads + 1) throw new Error(`The turn has made ${requests.length} requests.`);
    ours.push(gapsBetween(requests));
    bare.push(gapsBetween(await watchRequests(() => repeatBare(bench, requests))));
  }
  const mean = (rounds: number[]) => rounds.reduce((sum, time) => sum + time) / rounds.length;
  const [round, floor] = [median(ours.map(mean)), median(bare.map(mean))];
  // Subtracts within the same run and round before taking the median. A gap of 12 ms against a
  // bare one of 4 ms counts as 8 ms. Index 0 is round 1, and index 19 is round 20.
  const aboveFloor = (index: number) =>
    milliseconds(median(ours.map((rounds, run) => rounds[index]! - bare[run]![index]!)));
  return [
    `a round in a turn of ${reads} reads takes ${milliseconds(round)}, a bare request and read ` +
      `${milliseconds(floor)}: ${milliseconds(round - floor)} more (goal: 15 ms)`,
    `of that, round 1 takes ${aboveFloor(0)} and round ${reads} ${aboveFloor(reads - 1)} (goal: the same)`,
  ];
}

interface SentRequest {
  at: number;
  address: string;
  body: string;
}

/**
 * Requests sent at 100, 112 and 130 ms give gaps of 12 and 18. After the slice, `index` points at
 * the request before the current one.
 */
const gapsBetween = (requests: SentRequest[]) => requests.slice(1).map(({ at }, index) => at - requests[index]!.at);

/**
 * Puts a recording function in the place of the global fetch while the work runs, and puts the old
 * one back even if the work fails. Other methods than POST pass through unrecorded. Two of these
 * must not overlap, or one would restore the other's recorder.
 */
async function watchRequests(work: () => Promise<void>): Promise<SentRequest[]> {
  const requests: SentRequest[] = [];
  const { fetch } = globalThis;
  globalThis.fetch = (address, options) => {
    if (options?.method === "POST")
      requests.push({ at: performance.now(), address: String(address), body: String(options.body) });
    return fetch(address, options);
  };
  await work().finally(() => Object.assign(globalThis, { fetch }));
  return requests;
}

/**
 * Waits for each whole reply and then reads a file, so a gap holds one exchange and one read. The
 * records keep no headers, so these are built anew. Round 20 wraps round to part 0, but that read
 * follows the last request and falls in no gap.
 */
async function repeatBare({ workspace }: Bench, requests: SentRequest[]): Promise<void> {
  const headers = { authorization: `Bearer ${practiceKey}`, "content-type": "application/json" };
  for (const [round, { address, body }] of requests.entries()) {
    await (await fetch(address, { method: "POST", headers, body })).text();
    readFileSync(join(workspace, `part-${round % reads}.ts`), "utf8");
  }
}

async function growth(bench: Bench): Promise<string> {
  const sessionId = await newThread(bench);
  const size = () => statSync(bench.host.storageFile).size;
  const before = size();
  // The sentence has 28 characters, so 4,000 of them make 112,000, cut to exactly 100,000. All are
  // ASCII, hence as many bytes.
  await ask(bench, sessionId, "Some words of a long paste. ".repeat(4_000).slice(0, 100_000));
  return `a prompt of 100 KB grows the document by ${Math.round((size() - before) / 1000)} KB (goal: 500 KB)`;
}
