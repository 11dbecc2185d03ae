import assert from "node:assert/strict";
import { join } from "node:path";
import { languageModels } from "../../gateway/account-book.ts";
import type { KillableHost } from "../killable-host.ts";
import type { CreateScenario, Trial } from "../trial.ts";
import { closingAnswer, closingJob, createWorkspace, promptFor, runsOf } from "./job.ts";
import { ForgetfulModel } from "./model.ts";
import { RestlessUser } from "./user.ts";

const modelForEachWire = ["gpt-6.1-sol", "claude-sonnet-4-5", "corvanta-practice"];

/** How often a step may have run, for the results that the model was given to be true. */
function runsAllowedBy(results: readonly string[]): number[] {
  if (results.some((text) => /outcome is unknown| failed: /.test(text))) return [0, 1];
  return results.some((text) => text.includes(" completed.")) ? [1] : [0];
}

async function setAccessMode({ page }: KillableHost, mode: "auto" | "default"): Promise<void> {
  const { revision: expectedRevision } = await page.getPermissionAccess();
  await page.updatePermissionAccess({ action: "set_mode", scope: "global", mode, confirm: true, expectedRevision });
}

const create: CreateScenario = (folder, reach) => {
  const model = new ForgetfulModel();
  let jobCount = 0;
  const threads = modelForEachWire.map((modelId) => {
    const workspacePath = join(folder, modelId);
    createWorkspace(workspacePath);
    const onPrompted = () => reach("prompted");
    return {
      workspacePath,
      user: new RestlessUser({ workspacePath, modelId, nextJob: () => `J${++jobCount}`, onPrompted }),
    };
  });

  async function judge(host: KillableHost, { user, workspacePath }: (typeof threads)[number]): Promise<void> {
    await user.bringToRest(host);
    // Its turn shows the model the history as it is in the end.
    await user.prompt(host, closingJob);
    const { messages, prompts } = await user.bringToRest(host);
    const answer = messages.findLast(({ role }) => role === "assistant")?.content;
    assert(answer?.includes(closingAnswer), `The last prompt in ${workspacePath} got no answer.`);

    for (const job of user.jobs) {
      const shown = messages.filter(({ role, content }) => role === "user" && content === promptFor(job)).length;
      const steered = prompts.filter(({ prompt, isSteer }) => isSteer && prompt === promptFor(job)).length;
      assert(shown === 1 || (shown === 0 && steered === 1), `The prompt for ${job} is in its thread ${shown} times.`);
      assert(model.heardJobs.has(job), `The prompt for ${job} never reached the model.`);
      for (const [step, times] of runsOf(job, workspacePath)) {
        const told = model.resultsOf(step);
        assert(runsAllowedBy(told).includes(times), `${step} ran ${times} times, and the model was told: ${told}`);
      }
    }
  }

  const checkRequests = async () => assert.deepEqual([...model.faults], []);
  return {
    reply: (request) => model.reply(request),
    checkStart: checkRequests,
    async work(host) {
      // An action that asks nobody takes another road.
      await setAccessMode(host, Math.random() < 0.4 ? "auto" : "default");
      return Promise.race(threads.map(({ user }) => user.interfere(host)));
    },
    async finish(host) {
      await Promise.all(threads.map((thread) => judge(host, thread)));
      await checkRequests();
    },
  };
};

/** Three threads with restless users: every prompt reaches the model once, and each result that it is given is true. */
export const restlessUsers: Trial = {
  create,
  kills: 300,
  withinMs: 2_000,
  fixedMoments: [["prompted"]],
  // Small enough for compactions that nobody asks for.
  gateway: { models: languageModels.map((model) => ({ ...model, context_window: 16_000 })) },
};
