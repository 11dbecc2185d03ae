/*
 * Drives the inspector in a real browser on a canvas with a single shot, and checks both what the
 * controls show and what the draft or the host's project holds. `openShot` builds the project and
 * selects the shot, so a test has to call it before it uses `shot`, `bound` or `notice`, which
 * read the current state anew at each call. What follows from a save is awaited, by polling or by
 * saving explicitly.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../../../styles/page.css";
import type { DramaReferenceRole, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { setLanguage } from "../../../../texts/texts.ts";
import { assetOf, openTestCanvas, type TestCanvas } from "../canvas.fixture.ts";
import { dramaOf, shotOf } from "../drama.fixture.ts";
import type { DramaProfessionalOptions } from "../options.ts";

let open: TestCanvas;
beforeEach(() => localStorage.setItem("corvanta.prompt-corvanta.drama.tutorial.v1.professional.seen", "1"));
afterEach(() => {
  open.canvas.dispose();
  document.body.replaceChildren();
});

const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const shot = () => open.canvas.draft!.shots[0]!;
/**
 * Gives a binding as one text, such as `reference_video walk`, in the stored order, and undefined
 * if the shot has no list of bindings.
 */
const bound = () => shot().referenceBindings?.map(({ assetRevisionId, role }) => `${role} ${assetRevisionId}`);
const notice = () => find("[data-reference-status]").textContent?.trim();

function openShot(changes: Partial<DramaShot>, options: Partial<DramaProfessionalOptions> = {}): void {
  const assetRevisions = [assetOf("dawn"), assetOf("dusk"), assetOf("walk", "video/mp4"), assetOf("run", "video/mp4")];
  const film = dramaOf("film", { "episode-1": ["shot-1"] }, { assetRevisions, shots: [shotOf("shot-1", changes)] });
  open = openTestCanvas(film, options);
  open.canvas.select("shot-1");
}

test("a model that can't take the shot's references isn't chosen, nor a reference that the model can't take", async () => {
  openShot({ mode: "SD2.5", assetRevisionIds: ["walk", "run"] });
  const model = page.getByLabelText("生成模型");
  await userEvent.selectOptions(model, "H3");
  // The browser has already switched the select to H3 by itself, so the control and the record
  // must both be seen to stay at SD2.5.
  expect([(model.element() as HTMLSelectElement).value, shot().mode]).toEqual(["SD2.5", "SD2.5"]);
  expect(notice()).toBe("H3 最多使用 1 段视频参考");

  // Without `run` one video is left, which H3 accepts, so the same choice now goes through and the
  // notice empties.
  await userEvent.click(find("[data-inspector-asset=run]"));
  await userEvent.selectOptions(model, "H3");
  expect([shot().mode, notice(), bound()]).toEqual(["H3", "", ["reference_video walk"]]);
  const picture = find("[data-inspector-asset=dawn]") as HTMLInputElement;
  // H3 doesn't mix a picture with a video: the tick is refused and the box has to turn back.
  await userEvent.click(picture);
  expect([picture.checked, bound()]).toEqual([false, ["reference_video walk"]]);
});

test("the last frame needs a first one, which an upload replaces", async () => {
  // Answers as a host that has stored the file: the project it was given plus `night`, and the id
  // of that new asset.
  const onImportReferences = vi.fn(async (project: TestCanvas["host"]["project"], _role: DramaReferenceRole) => ({
    project: { ...project, assetRevisions: [...project.assetRevisions, assetOf("night")] },
    assetIds: ["night"],
  }));
  openShot({ referenceMode: "frames" }, { onImportReferences });
  const [first, last] = [page.getByLabelText("首帧", { exact: true }), page.getByLabelText("尾帧（选填）")];
  expect((last.element() as HTMLSelectElement).disabled).toBe(true);
  await userEvent.selectOptions(first, "dawn");
  await userEvent.selectOptions(last, "dusk");
  await userEvent.selectOptions(first, "");
  expect([(first.element() as HTMLSelectElement).value, notice()]).toEqual(["dawn", "请先移除尾帧，再移除首帧"]);
  await userEvent.click(find("[data-import-reference=first_frame]"));
  // The upload takes the place of `dawn` but stands at the end of the list, after the `dusk` that
  // stays.
  await expect.poll(bound).toEqual(["last_frame dusk", "first_frame night"]);
  await expect.poll(() => open.host.project.shots[0]!.assetRevisionIds).toEqual(["dusk", "night"]);
});

test("closing a shot that was opened from the overview saves it and leads back there", async () => {
  const onSummary = vi.fn();
  openShot({}, { onSummary });
  open.canvas.returnsToOverview = true;
  open.canvas.update();
  await userEvent.click(find("[data-professional-prompt]"));
  await userEvent.keyboard("。");
  open.canvas.rooms.inspector.close();
  await expect.poll(() => onSummary.mock.calls).toHaveLength(1);
  // The typed full stop is in the project that is handed over, so the edit was saved first.
  expect(onSummary.mock.calls[0]![0].shots[0].prompt).toBe("shot-1 的画面。");
  expect([open.canvas.returnsToOverview, open.canvas.selection]).toEqual([false, undefined]);
});

test("a shot that was removed by mistake comes back to its place, with its text and the take in the cut", async () => {
  openShot({}, { onReviseShot: vi.fn() });
  const { canvas, host } = open;
  canvas.guide.replay("reviseShot");
  const clips = [{ shotId: "shot-1", takeId: "chosen", startFrame: 0, durationFrames: 150, endFrame: 150 }];
  Object.assign(canvas.draft!.timeline, { clips });
  await userEvent.click(find("[data-professional-remove-shot]"));
  await canvas.save();
  expect([host.project.episodes[0]!.shotIds, document.querySelector("[data-drama-professional-guide]")]).toEqual([
    [],
    null,
  ]);
  // Empties the cut, so that the clip checked below can only come from what the undo kept.
  canvas.draft!.timeline.clips = [];
  await page.getByRole("button", { name: "撤销" }).click();
  await canvas.save();
  expect([host.project.episodes[0]!.shotIds, host.project.shots[0]!.prompt]).toEqual([["shot-1"], "shot-1 的画面"]);
  expect([canvas.selection, host.project.timeline.clips]).toEqual(["shot-1", clips]);
});

test("an open shot follows the window into another language", async () => {
  openShot({});
  // Registered before the switch, so Chinese returns even if the test fails; the other tests find
  // controls by their Chinese labels.
  onTestFinished(() => setLanguage("zh-CN"));
  setLanguage("en-US");
  open.canvas.update();
  await expect.element(page.getByRole("heading", { name: "Shot 01" })).toBeVisible();
});
