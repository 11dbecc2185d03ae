/*
 * Plays the quick screens in a browser as a user would, from the first idea to the finished film.
 * Each test opens them through openQuick with a film in some stage, clicks and types, then checks
 * the visible text and the calls that reached the host. Controls are found by their Chinese
 * wording. The host's answers are mocks, so the tests cover what the screens ask for and show, not
 * the work behind it.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { brokenClipMessage } from "../../../../shared/drama/broken-clip.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { ORDER_UNCERTAIN } from "../../../../shared/drama/project-records.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { attemptAt, quickFilm } from "./quick-film.fixture.ts";
import { inProduction, openQuick } from "./quick-screen.fixture.ts";
import type { ShotEdit } from "./quick-screen.ts";
import "../../../styles/page.css";

afterEach(() => {
  // Each openQuick adds another main element, and controls are searched in the whole page, so a
  // leftover screen would match too.
  document.body.replaceChildren();
  // Notes that were dismissed would otherwise stay dismissed in the next test.
  localStorage.clear();
});

/**
 * A string has to match the whole name: "确认生成" then doesn't also find "确认生成 · 3 个镜头". A pattern is
 * for names whose count doesn't matter.
 */
const button = (name: string | RegExp) => page.getByRole("button", { name, exact: typeof name === "string" });
/**
 * A locator searches only when it is used, so it can be shared before any screen is open.
 */
const brief = page.getByRole("textbox", { name: "故事想法" });

test("one sentence leads over three shots and the price to the generation", async () => {
  const { state } = openQuick();
  await expect.element(button("开始制作")).toBeDisabled();
  // The space at the end is typed on purpose: the project is expected to get the idea without it.
  await userEvent.type(brief, "雨夜里的一把伞 ");
  await userEvent.click(button("开始制作"));
  // This button only opens the dialog with the price. The shorter name below is the one that
  // orders.
  await userEvent.click(button("确认生成 · 3 个镜头"));
  await expect.element(page.getByText("$0.30 · 余额 $1")).toBeVisible();
  await userEvent.click(button("确认生成"));
  await expect.element(page.getByRole("heading", { name: "正在生成你的短剧" })).toBeVisible();
  expect(state.onCreateProject).toHaveBeenCalledExactlyOnceWith({
    ...{ brief: "雨夜里的一把伞", ratio: "9:16", durationMs: 15_000, assetRevisionIds: [] },
  });
});

test("what is typed while polls bring new options is never lost", async () => {
  const { state, draw } = openQuick();
  await userEvent.type(brief, "雨夜");
  // Kept to prove that the redraw leaves the very same element focused. A new field with equal
  // text would lose the caret.
  const field = document.activeElement;
  state.projects = [quickFilm()];
  draw();
  await userEvent.keyboard("里的伞");
  expect([document.activeElement === field, state.draft.brief]).toEqual([true, "雨夜里的伞"]);
});

test("a story that the AI didn't finish is planned again, not made a second time", async () => {
  // Only the first call is refused. The implementation set below answers from the second call on.
  const onPlan = vi.fn().mockRejectedValueOnce(new Error("AI返回内容不完整，请重试。当前剧本已保留。"));
  const { state } = openQuick({ onPlan });
  onPlan.mockImplementation(async (film) => film);
  await userEvent.type(brief, "雨夜");
  await userEvent.click(button("开始制作"));
  await expect.element(page.getByText("AI返回内容不完整，请重试。当前剧本已保留。")).toBeVisible();
  await userEvent.click(button("重试整理"));
  await expect.element(button(/^确认生成/)).toBeVisible();
  // One project created and two plannings: the retry goes on with the film that exists.
  expect([state.onCreateProject, onPlan].map((call) => vi.mocked(call).mock.calls.length)).toEqual([1, 2]);
});

test("after a refusal the price is read again before the next try", async () => {
  const onConfirm = vi.fn().mockRejectedValue(new Error("余额不足"));
  openQuick({ projects: [quickFilm()], currentProjectId: "film", onConfirm });
  await userEvent.click(button(/^确认生成/));
  // The second click falls while the first order is under way, and must not send another. The last
  // line of the test counts one call.
  await userEvent.dblClick(page.getByRole("dialog").getByRole("button", { name: "确认生成" }));
  await expect.element(page.getByText("余额不足")).toBeVisible();
  // The old price no longer counts after a refusal, so ordering stays blocked until the refresh.
  await expect.element(page.getByRole("dialog").getByRole("button", { name: "确认生成" })).toBeDisabled();
  await userEvent.click(button("刷新模型与余额"));
  await expect.element(page.getByRole("dialog").getByRole("button", { name: "确认生成" })).toBeEnabled();
  expect(onConfirm).toHaveBeenCalledOnce();
});

// An uncertain order can be told by its code or by its message, and either has to bring the
// warning.
test.each([{ errorCode: ORDER_UNCERTAIN }, { errorMessage: PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain }])(
  "a retry orders and quotes only the shot that failed, and warns of a charge: %j",
  async (failure) => {
    const film = inProduction(quickFilm(), "awaiting_retry");
    // The cast spares checks for undefined, since never fits wherever a shot is expected.
    const [first, second, third] = film.shots as [never, never, never];
    const generationAttempts = [
      attemptAt(first, "succeeded"),
      attemptAt(second, "failed", failure),
      attemptAt(third, "succeeded"),
    ];
    const { state } = openQuick({ projects: [{ ...film, generationAttempts }], currentProjectId: "film" });
    await userEvent.click(button("重试失败镜头"));
    await expect.element(page.getByText("1 个镜头 · 保留其他成功片段")).toBeVisible();
    await expect.element(page.getByText(/上次的请求可能已经扣费/)).toBeVisible();
    // A single entry: the two finished shots aren't priced again.
    expect(state.billing?.quote).toHaveBeenLastCalledWith([{ model: "MiniMax-H3", resolution: expect.any(String) }]);
    await userEvent.click(button("确认重试"));
    // The second argument, true, marks the order as a retry.
    expect(state.onConfirm).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: "film" }), true);
  },
);

test("once all shots were made elsewhere, the film is joined without a price", async () => {
  // The status still waits for a retry although each shot has a success. The screen has to go by
  // the attempts and say that only joining is left.
  const film = inProduction(quickFilm(), "awaiting_retry");
  const generationAttempts = film.shots.map((shot) => attemptAt(shot, "succeeded"));
  const { state } = openQuick({ projects: [{ ...film, generationAttempts }], currentProjectId: "film" });
  await expect.element(page.getByRole("heading", { name: "片段已完成，成片待合成" })).toBeVisible();
  await userEvent.click(button("合成成片"));
  const dialog = page.getByRole("dialog");
  await expect.element(dialog.getByText(/不会扣费/)).toBeVisible();
  await userEvent.click(dialog.getByRole("button", { name: "合成成片" }));
  // Joining goes through onConfirm here too, not through onRetryDelivery.
  expect(state.onConfirm).toHaveBeenCalledOnce();
});

test("a shot that was refused can be changed, and is then ordered anew as it is now", async () => {
  const approved = inProduction(quickFilm(), "awaiting_retry");
  const [first, second, third] = approved.shots as [never, never, never];
  const generationAttempts = [
    attemptAt(first, "succeeded"),
    attemptAt(second, "failed"),
    attemptAt(third, "succeeded"),
  ];
  // Stands in for saving: it changes the prompt of one shot and leaves the attempts alone. The
  // failed attempt thus still holds the shot as it was submitted.
  const onSaveShotEdits = vi.fn(async (film: DramaProjectDocument, [edit]: readonly ShotEdit[]) => {
    const shots = film.shots.map((shot) => (shot.id === edit!.shotId ? { ...shot, prompt: edit!.prompt } : shot));
    state.projects = [{ ...film, shots }];
    return state.projects[0]!;
  });
  const { state } = openQuick({
    ...{ projects: [{ ...approved, generationAttempts }], currentProjectId: "film", onSaveShotEdits },
  });
  await userEvent.click(button("修改"));
  await userEvent.fill(page.getByRole("textbox", { name: "这一镜发生什么" }), "换一种说法");
  await userEvent.click(button("保存修改"));
  await userEvent.click(button("确认生成 · 1 个镜头"));
  await userEvent.click(button("确认生成"));
  // False, where an unchanged failed shot gives true: with its new prompt it is a new order, not a
  // retry.
  expect(state.onConfirm).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: "film" }), false);
});

test("a clip that is gone for good can be made again where the film waits for it, once", async () => {
  const film = inProduction(quickFilm(), "delivery_failed");
  const [, second] = film.shots;
  // The take id ties this attempt to the film, whose production has selected "lost" for joining.
  const lost = attemptAt(second!, "succeeded", { takeId: "lost" });
  // The message names the broken clip by its number, counted from 1, and the button for shot 2 has
  // to lead to the second shot's id.
  const production = { ...film.quickProduction!, selectedTakeIds: ["lost"], errorMessage: brokenClipMessage(2) };
  const stopped = { ...film, generationAttempts: [lost], quickProduction: production };
  const onRemakeClip = vi.fn();
  const { state, draw } = openQuick({ projects: [stopped], currentProjectId: "film", onRemakeClip });
  await userEvent.click(button("重新生成镜头 2"));
  expect(onRemakeClip).toHaveBeenCalledExactlyOnceWith(second!.id);
  // It needs an id of its own, because the default would equal that of the lost attempt.
  const made = attemptAt(second!, "succeeded", { id: "next", takeId: "next" });
  state.projects = [{ ...stopped, generationAttempts: [lost, made] }];
  draw();
  // With a newer take at hand, offering to generate the shot again would invite paying twice.
  await expect.element(button("重新生成镜头 2")).not.toBeInTheDocument();
  await expect.element(button("重新合成")).toBeEnabled();
});

test("another subtitle costs a finished film only another joining", async () => {
  const film = inProduction(quickFilm(), "delivered");
  const generationAttempts = film.shots.map((shot) => attemptAt(shot, "succeeded"));
  // The attempts were built from the shots before this change, so only the subtitle differs from
  // what was submitted.
  const shots = film.shots.map((shot) => ({ ...shot, subtitle: "换一句" }));
  const delivery = { ...film.delivery, status: "draft" as const, outputUri: "/films/final.mp4" };
  const { state } = openQuick({
    projects: [{ ...film, shots, generationAttempts, delivery }],
    currentProjectId: "film",
  });
  // Opens the dialog, and the next click confirms it.
  await userEvent.click(button("重新合成"));
  await userEvent.click(button("合成成片"));
  expect(state.billing!.quote).not.toHaveBeenCalled();
  expect(state.onConfirm).toHaveBeenCalledOnce();
});

/**
 * Shared by the tests below, which spread it into new objects and never change it.
 */
const film = quickFilm();
/**
 * The error message is there even while the task runs, so the running case also shows that the
 * status decides what is drawn.
 */
const script = (status: "running" | "failed") => ({
  ...{ id: "task", kind: "script" as const, episodeId: "episode-1", status, errorMessage: "没有写完" },
  ...{ createdAt: "2026-01-01T00:00:00.000Z", updatedAt: "2026-01-01T00:00:00.000Z" },
});
/**
 * The address of a joined file is what the finished cases add. The status stays "draft" from the
 * fixture.
 */
const delivery = { ...film.delivery, outputUri: "/films/final.mp4" };
// Each row gives the end of the test's name, the film and a text to be found. A cancelled film is
// back at the review, with its three shots still to generate.
test.each<[string, DramaProjectDocument, string]>([
  ["the AI writes its shots", { ...film, authoringTasks: [script("running")] }, "AI 正在整理三个镜头"],
  ["the AI has failed", { ...film, authoringTasks: [script("failed")] }, "没有写完"],
  ["its shots are generated", inProduction(film, "generating"), "正在生成你的短剧"],
  ["its clips are joined", inProduction(film, "assembling"), "正在合成你的短剧"],
  ["joining has failed", inProduction(film, "delivery_failed"), "片段已完成，成片待合成"],
  ["it is finished", { ...inProduction(film, "delivered"), delivery }, "成片已保存"],
  ["it was cancelled", inProduction(film, "cancelled"), "3 个待生成镜头"],
])("what a film shows when %s", (_, shown, text) => {
  const { container } = openQuick({ projects: [shown], currentProjectId: "film" });
  // Read straight after drawing, without waiting, so the text has to be there in the first draw.
  expect(container.textContent).toContain(text);
});

test("a finished film leads on to professional mode, and its mark goes once that was followed", async () => {
  const onOpenProfessional = vi.fn();
  const shown = { ...inProduction(film, "delivered"), delivery };
  const { container } = openQuick({ projects: [shown], currentProjectId: "film", onOpenProfessional });
  const next = container.querySelector(".drama-quick-professional-next")!;
  expect(next.hasAttribute("data-click-guidance")).toBe(true);
  await userEvent.click(next);
  expect(onOpenProfessional).toHaveBeenCalledExactlyOnceWith("next");
  // Once "continuation" is remembered as seen, guideTowardsHint no longer marks this control on
  // later draws.
  expect(container.querySelector("[data-click-guidance]")).toBeNull();
});

test("a film that is closed before it could be read never plays", async () => {
  // Left open so that the test decides when the address arrives, which is after the dialog has
  // closed.
  const address = Promise.withResolvers<string>();
  const shown = { ...inProduction(film, "delivered"), delivery };
  openQuick({
    ...{ projects: [shown], currentProjectId: "film", prepareLocalVideoPreview: () => address.promise },
  });
  await userEvent.click(button("放大成片"));
  // Held in a variable, because the element can't be found in the document any more once the
  // dialog is gone.
  const video = document.querySelector<HTMLVideoElement>("dialog video")!;
  await userEvent.click(page.getByRole("dialog").getByRole("button", { name: "返回" }));
  await expect.poll(() => video.isConnected).toBe(false);
  address.resolve("corvanta-media://video/final");
  await address.promise;
  // Gives the screen's own code that waits for the address a turn before the check. Without it the
  // test could pass too early.
  await Promise.resolve();
  expect(video.hasAttribute("src") && video.autoplay).toBe(false);
});

test("Enter pressed twice joins a film once", async () => {
  // Never resolved, so the first joining is still under way when the second Enter arrives.
  const joined = Promise.withResolvers<DramaProjectDocument>();
  const onRetryDelivery = vi.fn(() => joined.promise);
  openQuick({ projects: [inProduction(film, "delivery_failed")], currentProjectId: "film", onRetryDelivery });
  document.querySelector<HTMLElement>("[data-drama-quick-retry=delivery]")!.focus();
  await userEvent.keyboard("{Enter}{Enter}");
  expect(onRetryDelivery).toHaveBeenCalledOnce();
});
