/*
 * Plays whole orders through a fixture host, from the typed prompt to the finished film, and
 * checks the studio's state, its saved drafts and how many orders the host received. An order call
 * returns before its film exists, so the tests poll until the job watch has brought the result.
 * Restarts and replaced host calls stand for a closed window, a lost answer and a failing read.
 */
import { expect, test } from "vitest";
import type { CorvantaApi } from "../../../../../bridge/bridge-api.ts";
import { eventually } from "../../../../../shared/eventually.fixture.ts";
import { openPromptCorvantaVideoDraftPrompt } from "../entries/open-chat-draft.ts";
import { restorePromptCorvantaVideoRevisionDraft } from "../entries/recover-draft.ts";
import { startVideoStudio, type } from "../host-studio.fixture.ts";
import { flushVideoDraft } from "../saved-drafts/save-draft.ts";
import { testReference } from "../studio.fixture.ts";
import type { VideoStudio } from "../studio.ts";
import { refreshCredits } from "./credits.ts";
import { runPromptCorvantaVideoGeneration } from "./generate.ts";
import { refreshHistory } from "./refresh-history.ts";

async function prepare(studio: VideoStudio, prompt = "Waves"): Promise<void> {
  // Comes first because it gives the draft its model, which the order and its quote are made from.
  await refreshCredits(studio);
  type(studio, prompt);
}

/**
 * Both fields are needed: isGenerating is also false before an order and after a failed one.
 */
const isDone = (studio: VideoStudio) =>
  eventually(() => expect(studio.state).toMatchObject({ isGenerating: false, result: { status: "completed" } }));

test("a film is ordered once, watched, and found again after a restart", async () => {
  const { open, restart, submissions } = await startVideoStudio();
  const studio = open();
  await prepare(studio);
  // Both calls pass the first check, as neither has submitted yet. The first to submit sets
  // isGenerating, which changes the moment that the other compares after its confirmation, so the
  // other gives up.
  await Promise.all([runPromptCorvantaVideoGeneration(studio), runPromptCorvantaVideoGeneration(studio)]);
  await isDone(studio);
  expect([submissions().length, studio.savedVideoDrafts.size]).toEqual([1, 0]);

  // From now on the prompt is another draft.
  type(studio, "Waves at dusk");
  // Queuing the film gave the draft a new job id, so this text is saved apart from the sent order.
  await flushVideoDraft(studio);
  const next = await restart();
  await restorePromptCorvantaVideoRevisionDraft(next);
  expect(next.state.prompt).toBe("Waves at dusk");
  // This studio doesn't restore the draft, so it is blank and refreshHistory may fill it with the
  // film.
  const other = await restart();
  await refreshHistory(other);
  expect(other.state).toMatchObject({ prompt: "Waves", activeStep: "results", result: { status: "completed" } });
  // A prompt that came from a film is no change by the user: the flush succeeds and saves nothing.
  expect(await flushVideoDraft(other)).toBe(true);
  expect(other.savedVideoDrafts.size).toBe(0);
});

test("an order whose answer was lost is not paid for again", async () => {
  const { open, api, submissions } = await startVideoStudio();
  const order = api.enqueuePromptCorvantaVideoGeneration!;
  let isLost = false;
  const studio = open({
    api: {
      enqueuePromptCorvantaVideoGeneration(request, onProgress) {
        if (isLost) return order(request, onProgress);
        isLost = true;
        // The host gets the order, but the studio sees only the rejection and no progress.
        void order(request);
        return Promise.reject(new Error("the bridge is gone"));
      },
    } as CorvantaApi,
  });
  await prepare(studio);
  await runPromptCorvantaVideoGeneration(studio);
  // An error other than a rejected reference counts as uncertain, and its text tells the user not
  // to submit again.
  await eventually(() => expect(studio.state.statusText).toContain("不要重复提交"));
  // The draft was never seen as queued, so it keeps its job id, and the host can recognise the
  // second order as the first.
  await runPromptCorvantaVideoGeneration(studio);
  await isDone(studio);
  expect(submissions()).toHaveLength(1);
});

test("a film that can't be read for a while, as on a full disk, is shown all the same", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  const { loadJob } = studio.options;
  let reads = 0;
  // The first read finds nothing, so the watch doubles its pause from 1 to 2 seconds and looks
  // again instead of stopping.
  studio.options.loadJob = async (...job) => (++reads === 1 ? null : loadJob!(...job));
  await prepare(studio);
  await runPromptCorvantaVideoGeneration(studio);
  await isDone(studio);
  expect(reads).toBeGreaterThan(1);
});

test("a refused order leaves its draft, which can be sent again, and no notice", async () => {
  const { open, submissions } = await startVideoStudio();
  const viewed: unknown[] = [];
  const studio = open({ onResultViewed: ({ jobId }) => viewed.push(jobId) });
  await prepare(studio);
  // The file doesn't exist, so the order fails at the host, after the draft was saved.
  studio.state = { ...studio.state, mode: "reference", references: [testReference({ path: "/gone.png" })] };
  await runPromptCorvantaVideoGeneration(studio);
  await eventually(() => expect(studio.state.result?.status).toBe("failed"));
  expect([studio.state.isGenerating, studio.savedVideoDrafts.size, submissions().length]).toEqual([false, 1, 0]);
  // Reporting the refused order as viewed is what keeps its notice away. The result's id is the
  // job id.
  expect(viewed).toEqual([studio.state.result?.id]);

  studio.state = { ...studio.state, mode: "text", references: [] };
  await runPromptCorvantaVideoGeneration(studio);
  await isDone(studio);
});

test("a chat's plan that was made leads to its film", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  const source = { kind: "assistant-message", sessionId: "chat", messageId: "plan" } as const;
  const handOver = () => openPromptCorvantaVideoDraftPrompt(studio, { source, prompt: "A plan" });
  await handOver();
  await runPromptCorvantaVideoGeneration(studio);
  await isDone(studio);
  const { result } = studio.state;
  // Cleared so that the film's id below can only come from the second handover.
  studio.state = { ...studio.state, result: null };
  expect([await handOver(), studio.state.result?.id, studio.state.prompt]).toEqual([true, result!.id, "A plan"]);
});
