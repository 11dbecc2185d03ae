/*
 * Checks how a draft saves while the user types on, recovers from a failed save, adds up durations
 * and merges a newer document. The tests get their draft from openDraft, whose save port records
 * each document sent and leaves the promise open. A test can so place edits between sending and
 * answer, and choose whether the host stores or fails.
 */
import { expect, test } from "vitest";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { ProjectDraft } from "./draft.ts";
import { dramaOf, storedAs } from "./drama.fixture.ts";

/** A draft whose saves wait until the test answers them. */
function openDraft(project = dramaOf("film")) {
  const saves: { sent: DramaProjectDocument; answer: PromiseWithResolvers<DramaProjectDocument> }[] = [];
  const draft = new ProjectDraft({
    save(sent) {
      const answer = Promise.withResolvers<DramaProjectDocument>();
      saves.push({ sent, answer });
      return answer.promise;
    },
    onSaveState() {},
    takes() {},
    isClosed: () => false,
  });
  draft.open(project);
  // Edits the draft in place and then calls changed(), without which save() would find nothing to
  // send.
  const type = (text: string, title = draft.project!.title) => {
    draft.project!.shots[0]!.prompt = text;
    draft.project!.title = title;
    draft.changed();
  };
  return { draft, saves, type };
}

test("what is typed during a slow save is saved after it, and stays as it was typed", async () => {
  const { draft, saves, type } = openDraft();
  type("雨 ", "雨夜 ");
  // The second call joins the save that the first one started, so a single document goes out.
  const callers = [draft.save(), draft.save()];
  expect(saves).toHaveLength(1);
  // Raises the version while the first document is on its way. Its answer then can't clear
  // isDirty, and the save goes round once more.
  type("雨夜里", "雨夜归人 ");
  saves[0]!.answer.resolve(storedAs(saves[0]!.sent));
  await expect.poll(() => saves.length).toBe(2);
  // The blank at the end of the title is still there: the host's trimmed title is taken over only
  // if nothing was typed since sending.
  expect(draft.project).toMatchObject({ title: "雨夜归人 ", shots: [{ prompt: "雨夜里" }, {}] });
  expect(saves[1]!.sent.shots[0]!.prompt).toBe("雨夜里");
  expect(draft.isDirty).toBe(true);

  saves[1]!.answer.resolve(storedAs(saves[1]!.sent));
  const [first, second] = await Promise.all(callers);
  expect(first).toBe(second);
  // Nothing was typed after the second document, so now the stored title replaces the typed one
  // and its last blank goes.
  expect(first).toMatchObject({ title: "雨夜归人", shots: [{ prompt: "雨夜里" }, {}] });
  expect([draft.isDirty, draft.isSaving, saves.length]).toEqual([false, false, 2]);
});

test("a save that fails reaches every caller, and the next one sends the same edits", async () => {
  const { draft, saves, type } = openDraft();
  type("雨夜");
  const failed = draft.save();
  saves[0]!.answer.reject(new Error("磁盘已满"));
  await expect(failed).rejects.toThrow("磁盘已满");
  // The failed save was cleared before its error reached the caller, and the draft is still dirty,
  // so this starts a new save.
  const again = draft.save();
  expect(saves[1]!.sent.shots[0]!.prompt).toBe("雨夜");
  saves[1]!.answer.resolve(storedAs(saves[1]!.sent));
  await again;
  expect(draft.isDirty).toBe(false);
});

test("an episode lasts as long as its shots, one that is missing counts nothing", () => {
  const project = dramaOf("film", { "episode-1": ["shot-1", "shot-2"] });
  project.episodes[0]!.shotIds.push("gone");
  const { draft, saves, type } = openDraft(project);
  draft.project!.shots[1]!.durationMs = 15_000;
  type("雨夜");
  // Left unanswered on purpose of the check: the port is called before the first wait, so the
  // document can be read right away.
  void draft.save();
  // 5,000 for shot-1 plus the 15,000 set on shot-2; the id "gone" has no shot and adds 0.
  expect(saves[0]!.sent.episodes[0]!.durationMs).toBe(20_000);
});

test("a newer document brings what the host wrote and none of the user's part", () => {
  const project = dramaOf("film");
  const { draft, type } = openDraft(project);
  type("雨夜", "新名字");
  draft.project!.episodes[0]!.brief = "新剧本";
  const settlement = { schemaVersion: 1 as const, savedAt: "2026-01-01T00:00:00.000Z", notes: {} };
  // The draft works on a clone, so these still hold the texts from before the edits, as a document
  // from the host would.
  const [first, second] = project.shots;
  const [episode] = project.episodes;
  draft.take({
    ...project,
    episodes: [{ ...episode!, settlement, brief: "旧剧本" }],
    shots: [{ ...first!, generationAttemptIds: ["attempt-1"] }, second!],
    takes: [],
  });
  expect(draft.project).toMatchObject({
    title: "新名字",
    takes: [],
    episodes: [{ brief: "新剧本", settlement }],
    shots: [{ prompt: "雨夜", generationAttemptIds: ["attempt-1"] }, {}],
  });
  // Taking the host's part is no save: the user's edits still have to be sent.
  expect(draft.isDirty).toBe(true);
});
