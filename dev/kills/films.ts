// Makes quick films while the host is killed: in the order of their videos, while these are made, and in the export.
import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import type { DramaProjectDocument } from "../../shared/drama/project-records.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../shared/media/image-feedback.ts";
import { createMediaFeature } from "../gateway/media/media-gateway.ts";
import type { KillableHost } from "./killable-host.ts";
import type { Scenario, Trial } from "./trial.ts";

export const makingQuickFilms: Trial = {
  create: createScenario,
  kills: 40,
  withinMs: 8_000,
  fixedMoments: [["video ordered", "video polled", "video fetched"]],
};

const SETTLING_MS = 100_000;

function createScenario(_folder: string, reach: (step: string) => void): Scenario {
  /** The videos that the gateway made, by the first line of their prompts, which is a shot's own text. */
  const ordered = new Map<string, number>();
  let films = 0;

  // Read anew from the host each time, since the projects must be judged by what it kept and not
  // by what an earlier reply said.
  const readProjects = async ({ page }: KillableHost) => (await page.listPromptCorvantaDramaProjects()).projects;
  const isUnderWay = ({ quickProduction }: DramaProjectDocument) =>
    quickProduction?.status === "generating" || quickProduction?.status === "assembling";

  /** Each film is confirmed until the host has acknowledged it, as by a user who clicks again. */
  async function orderFilm(host: KillableHost): Promise<void> {
    // A project without a production was created, but its start never took hold. Taking it up
    // again covers a kill between the two requests, even when the reply to the creation was lost.
    const waiting = (await readProjects(host)).find(({ quickProduction }) => !quickProduction);
    const project =
      waiting ?? (await host.page.createPromptCorvantaDramaProject({ brief: `film ${++films}`, durationMs: 5_000 }));
    const { id: projectId, episodes } = project;
    // The project's id serves as the request's id, so confirming the same project again repeats
    // the same request instead of making a new one.
    const request = { projectId, episodeId: episodes[0]!.id, requestId: projectId, confirmed: true };
    await host.page.startPromptCorvantaDramaQuickProduction(request);
    // Waiting here keeps it to one film at a time, and the next call finds no production still
    // under way.
    await settled(host);
  }

  // Polls until no project is generating or assembling, and returns the list of that last look.
  // The deadline starts afresh with each call and covers all projects together.
  async function settled(host: KillableHost): Promise<DramaProjectDocument[]> {
    const deadline = Date.now() + SETTLING_MS;
    for (;;) {
      const projects = await readProjects(host);
      if (!projects.some(isUnderWay)) return projects;
      assert(Date.now() < deadline, "A film never ends.");
      await wait(100);
    }
  }

  // Compares two records: what the gateway was asked to make and what the projects remember. Each
  // prompt must have been ordered exactly once and appear as the submitted shot of some attempt.
  async function check(host: KillableHost): Promise<void> {
    const attempts = (await readProjects(host)).flatMap(({ generationAttempts }) => generationAttempts);
    for (const [prompt, count] of ordered) {
      assert.equal(count, 1, `"${prompt}" was paid for twice.`);
      assert(
        attempts.some(({ submittedShot }) => submittedShot?.prompt === prompt),
        `"${prompt}" was paid for, and no project knows it.`,
      );
    }
  }

  return {
    features: [
      createMediaFeature({
        observe(step, prompt) {
          // The key must equal the prompt of a submitted shot, which check compares it with, so
          // the lines after the first are cut off.
          const shot = prompt.split("\n")[0]!;
          // Counted before the step is reported, so the order is on record whatever happens to the
          // host at that step.
          if (step === "video ordered") ordered.set(shot, (ordered.get(shot) ?? 0) + 1);
          reach(step);
        },
      }),
    ],
    reply: () => ({ text: "Nobody asks a model here." }),
    checkStart: check,
    async work(host) {
      // Films that an earlier host left under way come to their end before a new one is ordered.
      await settled(host);
      for (;;) await orderFilm(host);
    },
    async finish(host) {
      const projects = await settled(host);
      await check(host);
      for (const { quickProduction, delivery, generationAttempts } of projects) {
        // Such a project was created and never started, so it has no outcome to judge.
        if (!quickProduction) continue;
        if (quickProduction.status === "delivered") {
          assert(existsSync(delivery.outputUri!), "A delivered film is missing.");
          continue;
        }
        // Once settled, a film that wasn't delivered may only wait for a retry; any other status
        // fails with the production's own message.
        assert.equal(quickProduction.status, "awaiting_retry", quickProduction.errorMessage);
        // Only a video whose order died with the process is beyond recovery, and its shot says so.
        const failed = generationAttempts.filter(({ status }) => status !== "succeeded");
        assert(failed.length > 0, "A film waits for a retry, and all its videos are there.");
        for (const { errorMessage } of failed)
          assert(
            errorMessage?.includes(PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain),
            `It says: ${errorMessage}`,
          );
      }
    },
  };
}
