/*
 * Has a model repair sample projects one by one, and checks that each repair took effect exactly
 * once despite the kills. `finish` carries the current task from wherever it stands to its end, so
 * both `work` and the trial's last life can call it. What was reached is kept in `task`, which
 * outlives the host: `finish` and `reply` write to it, and `checkStart` holds a new host against
 * it. `work` moves on to a new task only after `finish` has passed.
 */
import assert from "node:assert/strict";
import { join } from "node:path";
import { repairSampleProject, sampleAnswer, samplePrompt, sampleReplies } from "../sample-task/model.ts";
import { brokenSource, createSampleProject, repairedSource, type SampleProject } from "../sample-task/project.ts";
import { carryOn } from "./carry-on.ts";
import type { KillableHost } from "./killable-host.ts";
import type { CreateScenario, Trial } from "./trial.ts";

interface Task {
  project: SampleProject;
  /**
   * Counted over all lives of the host, so the step "approval 2 given" may come in a later life
   * than the first.
   */
  approvals: number;
  sessionId?: string;
  isAcknowledged?: boolean;
  /** The model was told of a call whose outcome nobody knows, so a run may be missing. */
  wasCutShort?: boolean;
}

const create: CreateScenario = (folder, reach) => {
  let count = 0;
  const nextTask = (): Task => ({ project: createSampleProject(join(folder, `项目 ${++count}`)), approvals: 0 });
  let task = nextTask();

  async function finish(host: KillableHost): Promise<void> {
    // The default is evaluated only if the task has no session, so a task that goes on after a
    // kill keeps its thread.
    const { project, sessionId = (await host.page.createSessionDraft(project.path)).id } = task;
    task.sessionId = sessionId;
    // Without an acknowledgement the prompt is sent again under the same mutation id, such as
    // `prompt-1` for the first task. The questions counted below must still be one.
    if (!task.isAcknowledged) {
      await host.page.enqueuePrompt({
        sessionId,
        prompt: samplePrompt,
        mutationId: `prompt-${count}`,
        attachments: [],
      });
      task.isAcknowledged = true;
      reach("prompt acknowledged");
    }
    const thread = await carryOn(host, sessionId, () => reach(`approval ${++task.approvals} given`));
    const said = (text: string) => thread.messages.filter(({ content }) => content.includes(text));
    const { prompts, state, takenSlots, openRows } = thread;
    const runs = project.runs();
    // Normally the runs must be one failed and one passed. After an unknown outcome a missing run
    // is dropped from the expectation: `["passed"]` is accepted, but `["failed", "failed",
    // "passed"]` is not, as the expectation still names each once.
    assert.deepEqual(
      {
        prompts: prompts.map(({ prompt, status }) => ({ prompt, status })),
        state,
        takenSlots,
        openRows,
        questions: said(samplePrompt).filter(({ role }) => role === "user").length,
        answers: said(sampleAnswer).length,
        runs,
        source: project.source(),
        changes: project.git("status", "--porcelain"),
      },
      {
        prompts: [{ prompt: samplePrompt, status: "completed" }],
        state: "completed",
        takenSlots: 0,
        openRows: [],
        questions: 1,
        answers: 1,
        runs: ["failed", "passed"].filter((run) => !task.wasCutShort || runs.includes(run)),
        source: repairedSource,
        changes: "M prices.mjs",
      },
    );
  }

  return {
    finish,
    reply(request) {
      const reply = repairSampleProject(request);
      // Once true it stays true for the task, even if a later request no longer holds these words.
      task.wasCutShort ||= JSON.stringify(request.turns).includes("outcome is unknown");
      // The step is named after the key of the reply, found by identity: a copy of a known reply
      // would give "asked for undefined" and miss the fixed moments.
      reach(`asked for ${Object.entries(sampleReplies).find(([, known]) => known === reply)?.[0]}`);
      return reply;
    },
    async checkStart(host) {
      assert([brokenSource, repairedSource].includes(task.project.source()), "The file is written half or twice.");
      const thread = await host.ask("thread", task.sessionId ?? "");
      // A start drops the drafts in which nothing has happened.
      if (!thread) task.sessionId = undefined;
      // Before the acknowledgement the host has promised nothing about the prompt.
      if (!task.isAcknowledged) return;
      assert.equal(thread?.prompts.length, 1, "The prompt is lost.");
      // A prompt that had not begun starts by itself.
      if (thread.prompts[0]?.status !== "paused" || thread.approval) return;
      // Only a paused prompt without an approval gets here. Its turn was interrupted, so it may
      // neither look busy nor hold a slot.
      assert(
        !["planning", "executing", "verifying"].includes(thread.state),
        `Shown as running: ${JSON.stringify(thread)}`,
      );
      assert.equal(thread.takenSlots, 0);
    },
    async work(host) {
      // The task changes only after a full pass. A kill throws out of `finish`, and the next life
      // takes up the same task.
      for (; ; task = nextTask()) await finish(host);
    },
  };
};

/** Repairs one sample project after the other: nothing runs or is written twice or half, and every turn ends. */
export const repairingProjects: Trial = {
  create,
  kills: 200,
  withinMs: 1_500,
  fixedMoments: [
    ["prompt acknowledged", "asked for read", "asked for edit", "asked for answer"],
    ["approval 1 given", "approval 2 given", "approval 3 given"],
  ],
};
