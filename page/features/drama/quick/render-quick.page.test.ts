/*
 * Runs the calls behind the quick screens against a studio whose host answers are mocks, and
 * checks what they send and what the workspace holds afterwards. Most tests open a studio with one
 * shared film, do one thing a user could do, and then read the recorded save request or the
 * selection, drafts and library pictures in the workspace. Where timing matters, a test holds the
 * host's answer back in a promise and changes the workspace before letting it go.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaHostCalls } from "../host-calls.ts";
import { openTestDramaStudio } from "../studio/drama-studio.fixture.ts";
import { openPromptCorvantaDramaProject } from "../studio/opening.ts";
import { draftOfProject, readQuickDraft } from "./draft.ts";
import { createFilm, saveShotEdits, startProduction, uploadReference, writeShots } from "./host-calls.ts";
import { quickFilm } from "./quick-film.fixture.ts";
import { applyQuickMaterialAsset, rememberQuickDraft, renderQuick } from "./render-quick.ts";

// The tests share one document and one localStorage, so what one of them leaves there would reach
// the next.
afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
});

/**
 * The id is built from the asset's name, so picture("a") is what a shot means by "a@1".
 */
const picture = (assetId: string): PromptCorvantaAsset => ({
  ...{ id: `${assetId}@1`, assetId, revision: 1, kind: "character", name: assetId, uri: `/${assetId}.png` },
  ...{ mimeType: "image/png", createdAt: "2026-01-01T00:00:00.000Z" },
});

/** On the canvas each reference of a shot was given its use. */
const film: DramaProjectDocument = quickFilm({ assetRevisions: [picture("a"), picture("b")] });
// Every shot gets both references with a role. The tests share this object, so they pass altered
// copies instead of changing it.
film.shots = film.shots.map((shot) => ({
  ...shot,
  assetRevisionIds: ["a@1", "b@1"],
  referenceBindings: ["a@1", "b@1"].map((assetRevisionId) => ({ assetRevisionId, role: "reference_image" as const })),
}));

/**
 * The default save answers with the unchanged film whatever it is sent, so tests look at the
 * request in `save.mock.calls`, not at the result. Calls given by a test are spread last and win
 * over it.
 */
function openStudio(calls: Partial<DramaHostCalls> = {}) {
  const save = vi.fn(async (_request: Parameters<DramaHostCalls["savePromptCorvantaDramaProject"]>[0]) => film);
  const { workspace } = openTestDramaStudio([film], { savePromptCorvantaDramaProject: save, ...calls });
  workspace.projects = [film];
  return { workspace, save };
}

// The film has a@1 and b@1 and the idea names b@1 and c@1, so a single attach is expected, for
// c@1, and a@1 must leave the shots.
test("another idea changes its film, which gets only the references that it lacks", async () => {
  const attach = vi.fn(async () => ({ ...film, assetRevisions: [...film.assetRevisions, picture("c")] }));
  const create = vi.fn();
  const { workspace, save } = openStudio({
    attachPromptCorvantaDramaAsset: attach,
    createPromptCorvantaDramaProject: create,
  });
  // The draft made from the film is what leads createFilm to change that film instead of creating
  // one.
  workspace.quickDraftState = draftOfProject(film);
  const idea = { brief: "雪夜", ratio: "1:1" as const, durationMs: 10_000, assetRevisionIds: ["b@1", "c@1"] };
  await createFilm(workspace, workspace.quickDraftState, idea);
  expect(create).not.toHaveBeenCalled();
  expect(attach).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ assetRevisionId: "c@1" }));
  const [{ brief, shots }] = save.mock.calls[0]!;
  expect([brief, shots.length, workspace.currentProjectId]).toEqual(["雪夜", 3, "film"]);
  // The arrays must match in length, so a leftover binding for a@1 would fail here. The roles
  // aren't compared.
  expect(shots[0]).toMatchObject({
    durationMs: 10_000,
    assetRevisionIds: ["b@1", "c@1"],
    referenceBindings: [{ assetRevisionId: "b@1" }, { assetRevisionId: "c@1" }],
  });
});

test("a film that is made while the user goes to the canvas isn't selected there", async () => {
  // Held open so that the move to the canvas falls between the request and its answer.
  const made = Promise.withResolvers<DramaProjectDocument>();
  const { workspace } = openStudio({ createPromptCorvantaDramaProject: () => made.promise });
  const idea = { brief: "雪夜", ratio: "1:1" as const, durationMs: 10_000, assetRevisionIds: [] };
  const creation = createFilm(workspace, workspace.quickDraftState, idea);
  Object.assign(workspace, { professional: true, currentProjectId: "film" });
  made.resolve(quickFilm({ id: "new" }));
  await creation;
  // The new film still joins the list, making two, but the selection stays on the film that the
  // user opened meanwhile.
  expect([workspace.currentProjectId, workspace.projects.length]).toEqual(["film", 2]);
});

test("an idea is listed as a draft until it has become a film or was emptied", async () => {
  const { workspace } = openStudio({ createPromptCorvantaDramaProject: async () => quickFilm({ id: "new" }) });
  const [filmed, emptied, waiting] = ["雨夜", "雪夜", "晴天"].map((brief) => readQuickDraft(brief));
  // The fourth draft has the id of the second and an empty brief, so it overwrites that entry. The
  // last one becomes the current draft, which the list leaves out anyway.
  const drafts = [filmed!, emptied!, waiting!, { ...emptied!, brief: "" }, readQuickDraft()];
  for (const draft of drafts) rememberQuickDraft(workspace, draft);
  await createFilm(workspace, filmed!, { brief: "雨夜", ratio: "1:1", durationMs: 5000, assetRevisionIds: [] });
  // With no projects there is no current film, so the composer is drawn and only drafts are left
  // to be listed.
  workspace.projects = [];
  const home = document.createElement("main");
  renderQuick(workspace, home);
  const listed = [...home.querySelectorAll(".drama-film b")].map(({ textContent }) => textContent);
  expect(listed).toEqual(["晴天"]);
});

// The first title gives way to the new brief; the second is a name of the film's own and has to
// survive the change.
test.each([
  ["雨夜里的一把伞", "雪夜"],
  ["我的片名", "我的片名"],
])("after another idea, a film called %s is called %s", async (title, newTitle) => {
  const { workspace, save } = openStudio();
  workspace.projects = [{ ...film, title }];
  const idea = { brief: "雪夜", ratio: "1:1" as const, durationMs: 10_000, assetRevisionIds: [] };
  await createFilm(workspace, draftOfProject(film), idea);
  expect(save.mock.calls[0]![0].title).toBe(newTitle);
});

// Dropping a@1 must take its binding along, while b@1 keeps the role it was given on the canvas.
test("an edited shot keeps the uses of the references that stay", async () => {
  const { workspace, save } = openStudio();
  const edit = { shotId: "shot-1", prompt: "雪", subtitle: "", assetRevisionIds: ["b@1"] };
  await saveShotEdits(workspace, film, [edit]);
  expect(save.mock.calls[0]![0].shots).toEqual([
    expect.objectContaining({ ...edit, referenceBindings: [{ assetRevisionId: "b@1", role: "reference_image" }] }),
  ]);
});

// The first call fails and three more follow: a plain start, then two retries.
test("a start that is sent again names the same request, a retry of the shots another one", async () => {
  const start = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue({ project: film });
  const { workspace } = openStudio({ startPromptCorvantaDramaQuickProduction: start });
  await startProduction(workspace, film).catch(() => {});
  for (const retry of [false, true, true]) await startProduction(workspace, film, retry);
  const ids = start.mock.calls.map(([{ requestId }]) => requestId);
  // Each id is replaced by the position of the first call that used it. [0, 0, 2, 2] means that
  // the second call repeats the id of the failed one, the first retry brings a new id and the
  // second retry repeats that.
  expect(ids.map((id) => ids.indexOf(id))).toEqual([0, 0, 2, 2]);
});

test("shots that were written while the user was elsewhere in the studio are shown on the way back", async () => {
  const written = Promise.withResolvers<DramaProjectDocument>();
  const { workspace, screens } = openTestDramaStudio([film], {
    refinePromptCorvantaDramaScript: () => written.promise,
  });
  await openPromptCorvantaDramaProject(workspace);
  const writing = writeShots(workspace, film);
  workspace.render();
  // Forgets the earlier draws, so that the count below covers only what the finished shots cause.
  vi.mocked(screens.renderQuick).mockClear();
  written.resolve(film);
  await writing;
  // Polled, because the draw need not have happened yet when `writing` resolves.
  await expect.poll(() => vi.mocked(screens.renderQuick).mock.calls.length).toBe(1);
});

test("a reference is uploaded by its extension", async () => {
  // The picks are used up in order: a Windows path with a capital extension, a type that is
  // refused, and, added below, an empty choice.
  const pick = vi.fn().mockResolvedValueOnce(["C:\\Pictures\\Rain.JPG"]).mockResolvedValueOnce(["/tmp/rain.gif"]);
  const { workspace } = openStudio({
    pickPromptCorvantaDramaAssets: pick.mockResolvedValueOnce([]),
    // The request is spread over the picture, so the name and type checked below are those that
    // uploadReference sent.
    createPromptCorvantaDramaAsset: async (asset) => ({ ...picture(asset.assetId), ...asset }),
  });
  expect(await uploadReference(workspace, "scene")).toMatchObject({ name: "Rain.JPG", mimeType: "image/jpeg" });
  await expect(uploadReference(workspace, "scene")).rejects.toThrow("请选择 PNG、JPG 或 WebP 图片");
  expect(await uploadReference(workspace, "scene")).toBeUndefined();
  // Neither the refused file nor the empty choice may leave anything in the library.
  expect(workspace.quickAssets).toHaveLength(1);
});

test("a picture of the image studio goes to the draft that asked for it, unless that is full or gone", () => {
  const { workspace } = openStudio();
  const [waiting, full] = [readQuickDraft("雨夜"), readQuickDraft("雪夜")];
  // Nine references are within the limit; the new picture would be the tenth.
  full.assetRevisionIds = Array.from({ length: 9 }, (_, index) => `${index}@1`);
  workspace.quickDrafts = { [waiting.id]: waiting, [full.id]: full };
  workspace.professional = true;
  const apply = (draftId: string, projectId?: string) =>
    applyQuickMaterialAsset(workspace, { draftId, asset: picture("new"), ...(projectId && { projectId }) });

  // "constructor" is a name that plain objects inherit, so a lookup that didn't ask for own keys
  // would find something there.
  expect([apply("constructor"), apply(waiting.id, "gone"), apply(full.id)]).toEqual([false, false, false]);
  // Only the full draft got as far as offering its picture, hence one asset. None of the three
  // refusals may leave the canvas.
  expect([workspace.professional, workspace.quickAssets.length]).toEqual([true, 1]);
  // The second delivery of the same picture succeeds too, but must not list it twice.
  expect([apply(waiting.id), apply(waiting.id)]).toEqual([true, true]);
  expect(workspace.quickDraftState).toMatchObject({ id: waiting.id, assetRevisionIds: ["new@1"] });
  expect(workspace.professional).toBe(false);
});
