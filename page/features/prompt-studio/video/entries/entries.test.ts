/*
 * Tests the ways into the video studio: a case of the library, the empty panel, a result of the
 * history, a continuation and a revision from the chat. The first three tests start a studio
 * through startVideoStudio and follow its drafts as they are saved; the others build one directly.
 * Where the current draft has to be saved first, the opening call returns before the new state is
 * there, so those tests poll for it.
 */
import { expect, test } from "vitest";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { proposalFor, videoContext, videoSettings } from "../../../../../shared/media/revision/contexts.fixture.ts";
import { startNewVideoTask } from "../controls/leave-draft.ts";
import { startVideoStudio, type } from "../host-studio.fixture.ts";
import { refreshCredits } from "../results/credits.ts";
import { flushVideoDraft } from "../saved-drafts/save-draft.ts";
import { createTestVideoStudio, testReference } from "../studio.fixture.ts";
import type { PromptCorvantaVideoHistoryEntry } from "../video-records.ts";
import { openPromptCorvantaVideoContinuation } from "./continue-video.ts";
import { openPromptCorvantaVideoCase } from "./open-case.ts";
import { openPromptCorvantaVideoPanel } from "./open-panel.ts";
import { openPromptCorvantaVideoResult } from "./open-result.ts";
import { openPromptCorvantaVideoRevision, type VideoRevision } from "./open-revision.ts";

const film = {
  slug: "rain",
  title: "Rain",
  category: "video",
  sourceUrl: "https://films.example/rain",
  promptFull: "Rain on neon",
  posterUrl: null,
  mediaUrl: "https://films.example/rain.mp4",
  recommendedModels: ["Seedance 2.5", "MiniMax H3"],
} as unknown as PromptLibraryCase;

test("a case becomes a draft with the user's first change, and opened again it keeps what was made of it", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  await refreshCredits(studio);
  openPromptCorvantaVideoCase(studio, film);
  // The first model that the film recommends is the one the draft begins with.
  expect(studio.state).toMatchObject({ prompt: "Rain on neon", model: "seedance-2.5", activeStep: "prompt" });
  await refreshCredits(studio);
  await flushVideoDraft(studio);
  // Nothing was changed since the case was opened, so the flush has nothing to store.
  expect(studio.savedVideoDrafts.size).toBe(0);
  studio.state = { ...studio.state, prompt: "Snow on neon", model: "MiniMax-H3" };
  const { revisionJobId } = studio.state;
  // The slug matches and there is neither a job nor a result, so this call keeps the draft instead
  // of starting from the film's prompt.
  openPromptCorvantaVideoCase(studio, film);
  expect(studio.state).toMatchObject({ prompt: "Snow on neon", model: "MiniMax-H3", revisionJobId });
  await startNewVideoTask(studio);
  await flushVideoDraft(studio);
  // The draft was stored once, under the id that it had before the second opening.
  expect([...studio.savedVideoDrafts.keys()]).toEqual([revisionJobId]);
  // A case of another category is refused before the studio is touched.
  expect(openPromptCorvantaVideoCase(studio, { ...film, category: "image" })).toBe(false);
});

test("of two cases that are opened while a draft is saved, only the second opens", async () => {
  const { open } = await startVideoStudio();
  const studio = open();
  // Typed text has to be saved before the studio may leave it, which makes both openings below
  // wait.
  type(studio, "Waves");
  openPromptCorvantaVideoCase(studio, film);
  openPromptCorvantaVideoCase(studio, { ...film, slug: "snow", promptFull: "Snow" });
  // Still the old draft: neither opening has taken effect yet.
  expect(studio.state.prompt).toBe("Waves");
  await expect.poll(() => studio.state.prompt).toBe("Snow");
  // Two openings waited, but the draft that they left was stored only once.
  expect([...studio.savedVideoDrafts.values()].map(({ prompt }) => prompt)).toEqual(["Waves"]);
});

test("an empty studio that the user asked for stays empty, although its draft was saved first", async () => {
  const { open } = await startVideoStudio();
  const studio = open({ loadHistory: undefined });
  type(studio, "Waves");
  openPromptCorvantaVideoPanel(studio, { reset: true });
  await expect.poll(() => studio.state.prompt).toBe("");
  // Waits until the credits have loaded too, so that a prompt put back by that late step would
  // show in the check below.
  await expect.poll(() => studio.state.credit.status).toBe("ready");
  expect([studio.state.prompt, studio.savedVideoDrafts.size, studio.notices]).toEqual(["", 1, []]);
});

test("a job that two threads name is not guessed", async () => {
  // Both entries hold the same job and differ only in their thread.
  const entry = (sessionId: string): PromptCorvantaVideoHistoryEntry => ({
    ...{ id: sessionId, sessionId, threadTitle: "", timestampLabel: "" },
    item: { id: "job", path: "/a.mp4", status: "completed", promptCorvanta: { jobId: "job" } },
  });
  const studio = createTestVideoStudio({}, { loadHistory: async () => ["a", "b"].map(entry) });
  // Without a session id nothing decides between a and b, so the result stays closed.
  expect(await openPromptCorvantaVideoResult(studio, { jobId: "job", sessionId: null })).toBe(false);
  expect(studio.state.result).toBeNull();
});

test("a film of an older version brings its one reference, and has to be given a model", () => {
  const studio = createTestVideoStudio();
  const item = { id: "job", path: "/a.mp4", status: "completed", prompt: "Waves" } as const;
  // The older form of a record: three single fields instead of a list of references.
  const promptCorvanta = { jobId: "job", referencePath: "/cat.png", referenceName: "cat.png", referenceKind: "image" };
  openPromptCorvantaVideoContinuation(studio, { ...item, promptCorvanta: promptCorvanta as object });
  // The record names no mode, so its one reference makes it "reference". A model has to be chosen
  // because the provider isn't velmora.
  expect(studio.state).toMatchObject({
    ...{ mode: "reference", providerId: "qianfan", requiresModelSelection: true },
    references: [{ path: "/cat.png", role: "reference_image" }],
  });
  // This item has a prompt but no record of how it was made, which isn't enough.
  expect(openPromptCorvantaVideoContinuation(studio, item)).toBe(false);
});

test("a revision from the chat opens with its files, and once more changes nothing", () => {
  const studio = createTestVideoStudio();
  Object.assign(studio.elements, { promptColumn: { classList: { toggle() {} } }, minimizePrompt: {}, status: {} });
  // The references of the context carry no path; the source result below does.
  const references = [{ id: "one", name: "cat.png", kind: "image", role: "reference_image" }] as const;
  const context = videoContext({ references: [...references], settings: { ...videoSettings, mode: "reference" } });
  const revision: VideoRevision = {
    ...{ kind: "video", context, proposal: proposalFor(context), reference: null },
    sourceResult: {
      ...{ id: "sea", path: "/sea.mp4", status: "completed" },
      promptCorvanta: { references: [testReference({ path: "/cat.png" })] },
    },
  };
  expect(openPromptCorvantaVideoRevision(studio, revision)).toBe(true);
  // The id comes from the context and the path from the source result.
  expect(studio.state).toMatchObject({ prompt: context.prompt, references: [{ id: "one", path: "/cat.png" }] });
  const { state, promptCorvantaVideoAiCollaboration: revised } = studio;
  expect(revised?.collaboration.snapshot()).toMatchObject({ state: "proposal", proposal: { prompt: "A cat at dusk" } });
  openPromptCorvantaVideoRevision(studio, revision);
  // An unchanged job id shows that the second call didn't begin another draft.
  expect([studio.promptCorvantaVideoAiCollaboration, studio.state.revisionJobId]).toEqual([
    revised,
    state.revisionJobId,
  ]);

  // While a film is being generated, even the revision that is already open is refused.
  studio.state = { ...studio.state, isGenerating: true };
  expect(openPromptCorvantaVideoRevision(studio, revision)).toBe(false);
});
