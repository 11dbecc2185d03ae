// Measures how long the steps of a paid generation hold a host with a long past.
import { fork } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { openMediaExecution } from "../../host/velmora/media-execution/host-media.ts";
import { gatewayBilling } from "../../shared/account/media-billing.ts";
import { openSignedInHost } from "../signed-in-host.ts";
import { addThread } from "./large-workbench.ts";
import { median, milliseconds, watchEventLoop } from "./measure.ts";

const threads = 300;
/** The store holds 10,000, the runs below included. */
const receipts = 9_980;
/**
 * Four of the works below order media, so 4 × 5 = 20 orders come on top of the 9,980 receipts and
 * make 10,000. More runs need fewer receipts there.
 */
const runs = 5;

export async function benchMedia(): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-bench-"));
  // In a process of its own, so that its work isn't taken for the host's.
  const gateway = fork(join(import.meta.dirname, "media-gateway-process.ts"));
  try {
    const [origin] = await once(gateway, "message");
    // Polls come every 100 ms, so that the video's time isn't mostly waiting.
    const host = await openSignedInHost(folder, origin, undefined, { mediaGateway: { pollIntervalMs: 100 } });
    // Throws when the picture is missing, as do the two works below for theirs; a failed order
    // would otherwise pass for a quick one.
    const picture = async (resolution: string) => {
      const request = {
        ...gatewayBilling,
        prompt: "A lighthouse",
        model: "gpt-image-2-c",
        aspectRatio: "16:9",
        resolution,
      };
      const { promptCorvantaBatch } = await host.runPromptCorvantaImageGen(request);
      if (promptCorvantaBatch?.items[0]?.status !== "completed") throw new Error("The picture did not arrive.");
    };
    const longVideo = join(folder, "long.mp4");
    // Starts like an MP4, with an `ftyp` box, and goes on with 48 MB of noise. It has the size and
    // the beginning of a video but can't be played.
    writeFileSync(longVideo, Buffer.concat([Buffer.from("\0\0\0\x18ftypisom"), randomBytes(48 * 1024 * 1024)]));
    // `source` comes after the settings, so it can add to them or replace them; without one, the
    // video is made from the prompt alone.
    const video = async (source: object = {}) => {
      const settings = {
        providerId: "velmora",
        model: "seedance-2.5",
        ratio: "16:9",
        resolution: "720p",
        durationSeconds: 4,
      };
      const response = await host.enqueuePromptCorvantaVideoGeneration({
        ...gatewayBilling,
        ...settings,
        ...source,
        prompt: "Waves",
      });
      if (!response.promptCorvantaVideoJob?.artifactReady) throw new Error("The video did not arrive.");
    };
    // Takes the host's other way to a picture, whose outcome shows in the runtime summary instead
    // of a batch.
    const agentPicture = async () => {
      const { runtimeSummary } = await host.runFigmaImageGen({ prompt: "A lighthouse", size: "3840x2160" });
      if (runtimeSummary.state !== "completed") throw new Error("The agent's picture did not arrive.");
    };
    // Must come before `addPast`, which copies the receipt that this order leaves. Its time is not
    // measured.
    await picture("1K");
    await addPast(host);
    // The list is evaluated from top to bottom with an await at each entry, so the works never
    // overlap.
    const lines = [
      `among ${threads} threads and ${receipts} receipts; the median of ${runs} runs, where 20 ms is the limit of a stall`,
      await watched("a 4K picture of 20 MB, from the order to the saved thread", () => picture("4K")),
      await watched("the same from the chat's provider", agentPicture),
      await watched("a video with its polls", () => video()),
      await watched("a video that goes on from one of 48 MB", () =>
        video({ mode: "reference", references: [{ path: longVideo, role: "reference_video" }] }),
      ),
      await watched("the list of tasks", host.getPromptCorvantaMediaTasks),
    ];
    host.dispose();
    return lines;
  } finally {
    // The gateway is a process of its own and would outlive a failed run if it were ended anywhere
    // but here.
    gateway.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function addPast(host: CorvantaBackendHost): Promise<void> {
  for (let thread = 0; thread < threads; thread++) addThread(host, thread);
  const [real] = host.velmoraMediaReceipts.receipts;
  // Copies of a real receipt have all the fields that the host expects. They are cloned deeply so
  // that no two share a nested object, and then get their own task id. Receipt 301 goes to
  // `session-1`, one of the threads just added; each thread gets 33 or 34.
  const copies = Array.from({ length: receipts }, (_, number) => ({
    ...structuredClone(real!),
    logicalTaskId: `task-${number}`,
    sessionId: `session-${number % threads}`,
    billingAttempts: 8,
  }));
  // Replaces the whole list, so the receipt that served as the model is gone as well.
  host.velmoraMediaReceipts = { schemaVersion: 1, receipts: copies };
  // Called after the list is replaced, so that the media execution opens on the copies and not on
  // the single receipt.
  openMediaExecution(host);
  // Waits until the past is on disk; otherwise its writing would fall into the first measurement.
  await host.saved();
}

async function watched(title: string, work: () => Promise<unknown>): Promise<string> {
  const times: Awaited<ReturnType<typeof watchEventLoop>>[] = [];
  for (let run = 0; run < runs; run++) times.push(await watchEventLoop(work));
  // Each figure is a median of its own, so the three in a line may come from different runs.
  const usual = (name: "took" | "stall" | "ownStall") => milliseconds(median(times.map((time) => time[name])));
  return `${title}: ${usual("took")}, longest stall ${usual("stall")} (${usual("ownStall")} of processor time)`;
}
