// Orders pictures and videos while the host is killed. The gateway counts what it was asked to make.
import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { galleryItemsOf } from "../../host/features/media/gateway/gallery-session.ts";
import { gatewayBilling } from "../../shared/account/media-billing.ts";
import { CHARGED_WITHOUT_IMAGE } from "../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../shared/media/image-feedback.ts";
import type { GalleryItem } from "../../shared/session/message-block.ts";
import { createMediaFeature, practiceImageHost } from "../gateway/media/media-gateway.ts";
import type { MediaStep } from "../gateway/media/media-services.ts";
import type { KillableHost } from "./killable-host.ts";
import type { Scenario, Trial } from "./trial.ts";

export const payingForMedia: Trial = {
  create: createScenario,
  kills: 200,
  withinMs: 1_200,
  fixedMoments: [
    ["image ordered", "image fetched"],
    ["video ordered", "video polled", "video fetched"],
  ],
};

const SETTLING_MS = 90_000;

/** A picture that was never submitted gets a new thread when it is ordered again. The list has the newest first. */
const lastTries = (items: GalleryItem[]) => items.filter((item) => item === items.find(({ id }) => id === item.id));

function createScenario(_folder: string, reach: (step: string) => void): Scenario {
  /** What the gateway saw of each prompt, which is also its task's id. */
  const seen = new Map<string, MediaStep[]>();
  /** The orders without an answer. Each is sent again as it was, as by a user who tries again. */
  const open = { image: 1, video: 1 };
  const acknowledged = new Set<string>();
  const observe = (step: MediaStep, prompt: string) => {
    seen.set(prompt, [...(seen.get(prompt) ?? []), step]);
    reach(step);
  };

  async function orderImages({ page }: KillableHost): Promise<void> {
    // One comes inside the answer, one by its address.
    const tasks = ["gemini-nano-banana-2.1", "gpt-image-2-c"].map((model, index) => {
      const taskId = `picture-${open.image}-${index}`;
      return { taskId, prompt: taskId, model, aspectRatio: "1:1", resolution: "1K" };
    });
    const { promptCorvantaBatch, runtimeSummary } = await page.runPromptCorvantaImageGen({ ...gatewayBilling, tasks });
    assert(promptCorvantaBatch, `The batch was refused: ${runtimeSummary.blockingReason}`);
    for (const { id, status } of promptCorvantaBatch.items) if (status === "completed") acknowledged.add(id);
    open.image += 1;
  }

  async function orderVideo({ page }: KillableHost): Promise<void> {
    const jobId = `practice-film-${open.video}`;
    const settings = {
      providerId: "velmora",
      model: "seedance-2.5",
      ratio: "1:1",
      resolution: "480p",
      durationSeconds: 4,
    };
    const response = await page.enqueuePromptCorvantaVideoGeneration({
      ...gatewayBilling,
      ...settings,
      jobId,
      prompt: jobId,
    });
    assert(response.promptCorvantaVideoJob, `The video was refused: ${response.runtimeSummary.blockingReason}`);
    if (response.promptCorvantaVideoJob.artifactReady) acknowledged.add(jobId);
    open.video += 1;
  }

  async function itemsOf(host: KillableHost): Promise<GalleryItem[]> {
    const sessions = await host.page.readSessions((await host.ask("listed")).map(({ id }) => id));
    return sessions.flatMap((session) => [...galleryItemsOf(session, "image"), ...galleryItemsOf(session, "video")]);
  }

  function check(items: GalleryItem[]): void {
    for (const [id, steps] of seen) {
      assert.equal(steps.filter((step) => step.endsWith("ordered")).length, 1, `${id} was paid for twice.`);
      assert(
        items.some((item) => item.id === id),
        `${id} was paid for and is shown nowhere.`,
      );
    }
    for (const { id, status, path } of lastTries(items)) {
      if (acknowledged.has(id)) assert.equal(status, "completed", `${id} had arrived before the kill.`);
      if (status === "completed") assert(existsSync(path), `The file of ${id} is missing.`);
    }
  }

  const forEver = async (order: () => Promise<void>): Promise<never> => {
    for (;;) await order();
  };

  return {
    features: [createMediaFeature({ imageHost: practiceImageHost, observe })],
    reply: () => ({ text: "Nobody asks a model here." }),
    checkStart: async (host) => check(await itemsOf(host)),
    work: (host) => Promise.race([forEver(() => orderImages(host)), forEver(() => orderVideo(host))]),
    async finish(host) {
      let items = await itemsOf(host);
      const deadline = Date.now() + SETTLING_MS;
      while (items.some(({ status }) => status === "queued" || status === "generating")) {
        assert(Date.now() < deadline, "A generation never ends.");
        await wait(50);
        items = await itemsOf(host);
      }
      check(items);
      for (const { id, error } of lastTries(items).filter(({ id, status }) => status === "failed" && seen.has(id))) {
        // Only an answer that died with the process is beyond recovery: the gateway can't be asked for it again.
        assert.equal(seen.get(id)!.length, 1, `The host knew where ${id} lies, and lost it: ${error}`);
        const warns =
          error === PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain || error?.includes(CHARGED_WITHOUT_IMAGE);
        assert(warns, `${id} was charged, and says: ${error}`);
      }
    },
  };
}
