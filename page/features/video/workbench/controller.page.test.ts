/*
 * Drives the workbench panel in a real browser page and judges it by what a user would see or what
 * the callbacks receive. `open` mounts a panel with stubbed callbacks, `confirm` leads from the
 * gallery towards the form, and the tests go on from there with clicks and keystrokes. Answers
 * from outside are promises that a test settles itself, which fixes the order in which they
 * arrive. Panel and storage are shared through the page and cleared after each test. To act out a
 * reload, a test removes only the panel element and opens a new one, so the storage carries over.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { videoReelmarkCatalogData } from "../../../../shared/video/catalog/catalog.ts";
import { parseClipCustomizationSpec } from "../../../../shared/video/clip-customization/parse-spec.ts";
import type { VideoCorvantaContextEnvelope } from "../../../../shared/video/context/envelope.ts";
import { collectDirectVideoCorvantaContext } from "../context/collect-direct.ts";
import { addVideoCorvantaMediaAttachment, setVideoCorvantaObjectiveOverride } from "../context/corrections.ts";
import { projectVideoCorvantaRecommendation } from "../context/recommendation.ts";
import type {
  VideoReelmarkPanelCallbacks,
  VideoReelmarkPanelOpenOptions,
  VideoReelmarkSelection,
} from "./callbacks.ts";
import { createVideoReelmarkPanelController, createVideoReelmarkPanelElements } from "./controller.ts";
import { type VideoReelmarkPanelStyle, videoReelmarkPanelCards } from "./panel-styles.ts";
import "../../../styles/tokens.css";

const cards = videoReelmarkPanelCards(videoReelmarkCatalogData);
/**
 * One style for each card, its first variant. Slices of this list serve as recommendation answers.
 */
const styles = cards.map((card) => card.variants[0]!);
const envelopeFor = (intent: string) => collectDirectVideoCorvantaContext({ intent }).envelope;
const button = (name: string) => page.getByRole("button", { name, exact: true });
const field = (name: string) => page.getByRole("textbox", { name, exact: true });
/**
 * Lists the style keys of a section in document order; a section without cards gives an empty
 * list.
 */
const keysIn = (section: string) =>
  [...document.querySelectorAll<HTMLElement>(`.reelmark-${section} article`)].map((card) => card.dataset.styleKey);

afterEach(() => {
  document.querySelector(".reelmark")?.remove();
  localStorage.clear();
});

function open(callbacks: VideoReelmarkPanelCallbacks = {}, options: Partial<VideoReelmarkPanelOpenOptions> = {}) {
  const elements = createVideoReelmarkPanelElements(document.body);
  // The fixed height with its own scrolling leaves most of the gallery out of view, which the test
  // of lazy previews depends on.
  elements.content.style.cssText = "flex: none; height: 500px; overflow: auto";
  const panel = createVideoReelmarkPanelController(elements, callbacks);
  panel.setCatalog(cards);
  // The options come last, so a test can replace the source, context or intent, also with an empty
  // intent.
  panel.open({ source: "direct", context: envelopeFor("新品发布"), initialIntent: "新品发布", ...options });
  return panel;
}

/**
 * Searching first narrows the gallery to the wanted card, and the upper case shows that the search
 * ignores case. It ends with one press of the next button, so a test whose `refreshContext`
 * objects is still at the selection afterwards.
 */
async function confirm(key: string): Promise<void> {
  await userEvent.fill(page.getByRole("searchbox"), key.toUpperCase());
  document.querySelector<HTMLElement>(`.reelmark-gallery [data-style-key=${key}] footer .button`)!.click();
  await button("下一步：调整内容").click();
}

test("the gallery takes the whole catalog or nothing, and loads only the previews near the view", async () => {
  const panel = open();
  expect(keysIn("gallery")).toHaveLength(152);
  // Waits for one preview to be ready; otherwise the upper limit below would hold simply because
  // nothing had loaded yet.
  await expect.poll(() => document.querySelector(".reelmark-frame[data-state=ready]")).not.toBeNull();
  expect(document.querySelectorAll("img[src]").length).toBeLessThan(40);
  // One card short is enough for the catalog to be refused, and the cards already shown go too.
  panel.setCatalog(cards.slice(1));
  expect([...keysIn("gallery"), ...keysIn("recommendations")]).toEqual([]);
});

test("only three styles replace a batch, and an answer for an earlier opening is dropped", async () => {
  const answers: PromiseWithResolvers<VideoReelmarkPanelStyle[]>[] = [];
  const onRecommendationsAccepted = vi.fn();
  // `push` returns the new length, so the request just made gets the last entry: the first call
  // waits on `answers[0]`, the second on `answers[1]`.
  const requestRecommendations = () => answers[answers.push(Promise.withResolvers()) - 1]!.promise;
  const panel = open({ requestRecommendations, onRecommendationsAccepted }, { source: "task" });
  panel.open({ source: "task", initialIntent: "年度报告" });
  // This answer has the right size, three styles, but belongs to the first opening, so it must
  // have no effect. The next one has four, of which the first three are shown.
  answers[0]!.resolve(styles.slice(10, 13));
  answers[1]!.resolve(styles.slice(0, 4));
  await button("换一批").click();
  // Two styles are too few for a batch, so the earlier three stay, and the callback has still been
  // called only once.
  answers[2]!.resolve(styles.slice(5, 7));
  await expect.element(page.getByText("暂未匹配到三项镜头，先展示热门精选。")).toBeVisible();
  expect(keysIn("recommendations")).toEqual(styles.slice(0, 3).map(({ key }) => key));
  expect(onRecommendationsAccepted).toHaveBeenCalledOnce();
});

test("a newer context replaces the intent unless the user has edited it", async () => {
  const panel = open({}, { source: "task" });
  panel.updateContext({ context: envelopeFor("周年庆") });
  await expect.element(field("这支视频要做什么")).toHaveValue("周年庆");
  // No field is clicked first: the key must land at the end of the intent, which has the focus.
  // From this edit on, a newer context may not replace the text.
  await userEvent.keyboard("!");
  panel.updateContext({ context: envelopeFor("招聘") });
  await expect.element(field("这支视频要做什么")).toHaveValue("周年庆!");
});

test("typed text and a picked picture reach the selection, once, with evidence of the context after the pick", async () => {
  const picture = {
    id: "picked",
    name: "山.png",
    path: "山.png",
    kind: "image",
    mimeType: "image/png",
    size: 1,
  } as const;
  const envelope = addVideoCorvantaMediaAttachment(envelopeFor("新品发布"), picture, "image");
  // The promise never settles, so generation stays pending and the second click of the double
  // click has to be ignored.
  const onGenerate = vi.fn((_: VideoReelmarkSelection) => new Promise(() => {}));
  open({ onGenerate, onPickMedia: async () => ({ envelope, attachmentId: "picked" }) });
  await confirm("slow-push-in");
  await expect.element(button("恢复默认")).toBeDisabled();
  await userEvent.clear(field("标题"));
  await userEvent.keyboard("https://a.cn");
  await expect.element(page.getByText("请去掉网址前的 https://")).toBeVisible();
  await expect.element(button("生成视频")).toBeDisabled();
  await userEvent.fill(field("标题"), "a.cn");
  await expect.element(button("恢复默认")).toBeEnabled();
  await button("替换").click();
  await expect.element(page.getByText("山.png")).toBeVisible();
  // `force` skips the wait for the button to be clickable, so that the second click is sent even
  // if the first has disabled it.
  await button("生成视频").dblClick({ force: true });

  expect(onGenerate).toHaveBeenCalledOnce();
  const [{ customizationSpec, recommendationEvidence }] = onGenerate.mock.calls[0]!;
  // The fields are compared in order: title, picture, and a third that may hold anything.
  expect(parseClipCustomizationSpec(customizationSpec).fields).toMatchObject([
    { value: "a.cn" },
    { value: [{ attachmentId: "picked" }] },
    {},
  ]);
  // The hash has to match the envelope that the pick returned, not the one with which the panel
  // was opened.
  expect(recommendationEvidence?.recommendationProjectionHash).toBe(
    projectVideoCorvantaRecommendation(envelope).projectionHash,
  );
});

test("a conflict with the task holds the selection back, and a task that is gone can go on as it was saved", async () => {
  const envelope = envelopeFor("新品发布");
  const incoming = setVideoCorvantaObjectiveOverride(envelope, "周年庆").objective!;
  const conflict = {
    id: "objective",
    kind: "objective" as const,
    current: envelope.objective!,
    incoming,
    sourceIds: [],
  };
  const onEnvelopeChange = vi.fn();
  // The answers are used up in order: the press in `confirm` meets the conflict, and the next
  // press finds the task gone.
  const refreshContext = vi
    .fn()
    .mockResolvedValueOnce({ kind: "conflicts", result: { envelope, records: [], conflicts: [conflict] } })
    .mockResolvedValueOnce({ kind: "missing" });
  open({ refreshContext, onEnvelopeChange }, { source: "task" });
  await confirm("column-rise");
  await expect.element(button("下一步：调整内容")).toBeDisabled();
  // Adopting the incoming objective also changes the intent, which was still equal to the old one,
  // and frees the next button.
  await button("采用新增").click();
  await expect.element(field("这支视频要做什么")).toHaveValue("周年庆");
  await button("下一步：调整内容").click();
  await button("使用已保存的内容").click();
  // The consent is tied to the revision of the saved content.
  expect(onEnvelopeChange.mock.lastCall![0].refresh.savedSnapshotConsentRevision).toBe(envelope.source.revision);

  const number = page.getByRole("spinbutton", { name: "数据 1数值" });
  // A cleared number field shows 32 instead of staying empty, yet typing replaces that value.
  // Steps on the way such as "1." and "1.0" must not be rewritten, or 1.05 could not be typed.
  await userEvent.clear(number);
  await expect.element(number).toHaveValue(32);
  await userEvent.keyboard("1.05");
  await expect.element(number).toHaveValue(1.05);
});

test("an updated task holds the selection back only when it has added something", async () => {
  const result = { envelope: envelopeFor("新品发布"), records: [], conflicts: [] };
  // The first refresh reports one new requirement and stops at a notice; the second adds nothing,
  // so the next press reaches the form.
  const refreshContext = vi
    .fn()
    .mockResolvedValueOnce({ kind: "updated", result, addedRequirements: 1, addedMaterials: 0 })
    .mockResolvedValueOnce({ kind: "updated", result, addedRequirements: 0, addedMaterials: 0 });
  open({ refreshContext }, { source: "task" });
  await confirm("column-rise");
  await expect.element(page.getByText(/新增 1 条要求/).first()).toBeVisible();
  await button("下一步：调整内容").click();
  await expect.element(button("生成视频")).toBeVisible();
});

test("a list that is too long is shortened on request", async () => {
  // The two suggested values take the place of the whole list, so the item added afterwards is the
  // third, and it should have the focus.
  const answer = { fieldId: "items", values: ["短", "句"], providerLabel: "", fallbackReason: null };
  open({ requestCustomizationAssist: async () => answer });
  await confirm("list-reveal");
  // 41 characters are too many for one item and block generation.
  await userEvent.fill(field("文案列表 1"), "长".repeat(41));
  await expect.element(button("生成视频")).toBeDisabled();
  await button("AI 精简").click();
  await button("采用建议").click();
  await expect.element(field("文案列表 1")).toHaveValue("短");
  await button("添加一项").click();
  await expect.element(field("文案列表 3")).toHaveFocus();
});

test("openers are found by their name in either language", async () => {
  open();
  for (const word of ["Opener", "片头"]) {
    await userEvent.fill(page.getByRole("searchbox"), word);
    await userEvent.keyboard("{Enter}");
    expect(keysIn("gallery")).toEqual(expect.arrayContaining(["split-text-stagger", "logo-shrink-wordmark-lockup"]));
    // The limit, far below the 152 of the full gallery, proves that the word really filters.
    expect(keysIn("gallery").length).toBeLessThan(60);
  }
});

test("a clip with sample texts is made only once the user has been asked about them", async () => {
  const onGenerate = vi.fn((_: VideoReelmarkSelection) => new Promise(() => {}));
  open(
    { onGenerate },
    { context: envelopeFor("给木禾咖啡做一个片头，竖屏"), initialIntent: "给木禾咖啡做一个片头，竖屏" },
  );
  await expect.element(page.getByText(/做不到：竖屏。/)).toBeVisible();
  await confirm("logo-shrink-wordmark-lockup");
  await expect.element(field("标题")).toHaveValue("木禾咖啡");
  // Only the subtitle is still marked as a sample, since the title was filled from the wish.
  expect([...document.querySelectorAll(".reelmark-text small:not([hidden])")].map((mark) => mark.textContent)).toEqual([
    "样例",
  ]);

  // The second click of the double click must not answer the question that the first one raised.
  await button("生成视频").dblClick();
  await expect.element(page.getByText("还有样例文字：「让好想法发生」。要原样放进视频吗？")).toBeVisible();
  expect(onGenerate).not.toHaveBeenCalled();
  await button("去修改").click();
  // Typed without choosing a field: the button before must have moved the focus to the subtitle,
  // and the text must replace the sample, not extend it.
  await userEvent.keyboard("慢一点");
  await expect.element(field("副标题")).toHaveValue("慢一点");
  await button("生成视频").click();
  expect(onGenerate).toHaveBeenCalledOnce();
});

test("a thread's last video comes back with its content, unless the user wants something new", async () => {
  // `onGenerate` resolves this promise, so the content handed over in the first round becomes the
  // `lastClip` of the second.
  const selection = Promise.withResolvers<VideoReelmarkSelection>();
  const options = { source: "task", context: envelopeFor("新品发布"), contextLoading: true } as const;
  open({ onGenerate: selection.resolve });
  await confirm("logo-shrink-wordmark-lockup");
  await userEvent.fill(field("标题"), "木禾咖啡");
  await userEvent.fill(field("副标题"), "慢一点");
  await button("生成视频").click();
  const { customizationSpec: lastClip } = await selection.promise;
  document.querySelector(".reelmark")?.remove();

  const refreshContext = async (envelope: VideoCorvantaContextEnvelope) => ({
    kind: "unchanged" as const,
    result: { envelope, records: [], conflicts: [] },
  });
  // With `resumes`, the form opens by itself once the context has stopped loading.
  const panel = open({ refreshContext }, { ...options, lastClip, resumes: true });
  panel.updateContext({ context: envelopeFor("新品发布"), contextLoading: false });
  await expect.element(field("标题")).toHaveValue("木禾咖啡");

  // A new wish without `resumes` stays at the selection: the last shot is already chosen, but the
  // user has to press next, and then finds the old content.
  panel.open({ ...options, initialIntent: "周年庆", lastClip });
  panel.updateContext({ context: envelopeFor("周年庆"), contextLoading: false });
  await expect.element(page.getByText("已选：标志落版")).toBeVisible();
  await button("下一步：调整内容").click();
  await expect.element(field("副标题")).toHaveValue("慢一点");
});

test("a wish that the user has deleted doesn't come back with a reload", async () => {
  open({}, { initialIntent: "" });
  const wish = field("这支视频要做什么");
  // The wish is first filled and then emptied, so that an older text exists which the new panel
  // could wrongly bring back.
  await userEvent.fill(wish, "木禾咖啡的片头");
  await userEvent.fill(wish, "");
  document.querySelector(".reelmark")?.remove();
  open({}, { initialIntent: "" });
  await expect.element(field("这支视频要做什么")).toHaveValue("");
});

test("the preview shows what the user types", async () => {
  open();
  await confirm("brand-frame-snap");
  await userEvent.fill(field("标题"), "Größte Prägung");
  // The preview draws into a shadow root, which queries on the document don't reach. Its text
  // follows the typing with a delay, hence the polling.
  const preview = document.querySelector(".reelmark-own")!.firstElementChild!;
  await expect.poll(() => preview.shadowRoot!.textContent).toBe("Größte Prägung");
});

test("what was filled in goes along to another shot, as far as that has room for it", async () => {
  open();
  await confirm("logo-shrink-wordmark-lockup");
  await userEvent.fill(field("标题"), "木禾");
  await userEvent.fill(field("副标题"), "慢一点");
  await button("重选镜头").click();
  // This shot shows the title again; the subtitle is checked only on the return to the first shot,
  // where it must not have been lost in between.
  await confirm("slow-push-in");
  await expect.element(field("标题")).toHaveValue("木禾");
  await button("重选镜头").click();
  await confirm("logo-shrink-wordmark-lockup");
  await expect.element(field("副标题")).toHaveValue("慢一点");
});

test("a clip that is being filled in outlives a reload and its closing, and ends when it is handed over", async () => {
  open({}, { initialIntent: "" });
  await userEvent.fill(field("这支视频要做什么"), "木禾咖啡的片头");
  await confirm("logo-shrink-wordmark-lockup");
  await userEvent.fill(field("标题"), "木禾");
  // Emptied on purpose: after the reload the field must stay empty and not fall back to the
  // sample.
  await userEvent.fill(field("副标题"), "");
  document.querySelector(".reelmark")?.remove();

  const panel = open({}, { initialIntent: "", context: envelopeFor("") });
  await expect.element(field("标题")).toHaveValue("木禾");
  await expect.element(field("副标题")).toHaveValue("");
  await button("重选镜头").click();
  await confirm("slow-push-in");
  await expect.element(field("标题")).toHaveValue("木禾");
  // Leaving by this button keeps the unfinished clip for the next opening, while `panel.close()`
  // below ends it, so the wish is then empty.
  await button("返回插件列表").click();
  panel.open({ source: "direct", context: envelopeFor("") });
  await expect.element(field("标题")).toHaveValue("木禾");
  panel.close();
  panel.open({ source: "direct", context: envelopeFor("") });
  await expect.element(field("这支视频要做什么")).toHaveValue("");
});

test("a value is taken with a comma as well as with a point", async () => {
  open();
  await confirm("column-rise");
  const value = page.getByRole("spinbutton").first();
  // Selects the whole number so that the typed text replaces it; "7,5" has to come out as 7.5.
  (value.element() as HTMLInputElement).select();
  await userEvent.keyboard("7,5");
  await expect.element(value).toHaveValue(7.5);
});
