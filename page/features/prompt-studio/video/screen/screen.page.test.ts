/*
 * Runs the mounted video tab in a real browser and checks what the user sees and what the studio's
 * state holds. Each test opens its own studio through openStudio, with stubbed services and a
 * chosen starting state, then acts through roles and labels as a user would. The labels are the
 * Chinese texts of the interface, so a changed translation breaks these queries. Text composition
 * goes through the browser's debugging protocol.
 */
import { afterEach, expect, test } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../../shared/media/image-feedback.ts";
import type { StudioPage } from "../../studio-page.ts";
import { testReference, testVideoBilling } from "../studio.fixture.ts";
import type { PromptCorvantaVideoState } from "../studio.ts";
import { mount } from "../tab.ts";

// Each test appends its own root and tools to the body; left there, they would give the next
// test's role queries more than one match.
afterEach(() => document.body.replaceChildren());

/**
 * Mounts the tab on stub services and returns its handles along with the prompt element. The given
 * state is spread last, so it wins over both the initial state and the default model.
 */
function openStudio(state: Partial<PromptCorvantaVideoState> = {}) {
  const root = document.body.appendChild(document.createElement("div"));
  const tools = document.body.appendChild(document.createElement("div"));
  const studios = {
    billing: { video: testVideoBilling },
    mediaAccount: { tasks: async () => [] },
    notify() {},
    revisionUnavailableReason: () => undefined,
  };
  // Holds just the members that these tests need, hence the cast through unknown. A test that
  // reaches another service has to add its stub here.
  const services = { api: {}, studios, account: () => null, recentThreads: () => [] } as unknown as StudioPage;
  const tab = mount(root, services, tools);
  const { studio } = tab;
  studio.state = { ...studio.state, providerId: "velmora", model: "seedance-2.5", resolution: "720p", ...state };
  // Replacing the state draws nothing by itself, so the screen would still show the initial state
  // without this call.
  studio.render();
  return { ...tab, prompt: studio.elements.prompt };
}

const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
const optionsOf = (name: string) =>
  [...(page.getByRole("combobox", { name }).element() as HTMLSelectElement).options].map(({ label }) => label);

test("the settings follow the model, and a missing mode says why", async () => {
  openStudio();
  await page.getByRole("combobox", { name: "模型" }).selectOptions("MiniMax H3");
  expect(optionsOf("分辨率")).toEqual(["768P", "2K"]);
  expect(optionsOf("时长")).toHaveLength(12);
  await expect.element(button("编辑视频")).toBeDisabled();
  await expect.element(page.getByRole("group", { name: /不支持编辑视频/ })).toBeVisible();

  // A first frame dictates the proportion, so the ratio control shrinks to the single choice of
  // following the material and is locked.
  await button("首帧").click();
  await expect.element(page.getByRole("combobox", { name: "画面比例" })).toBeDisabled();
  expect(optionsOf("画面比例")).toEqual(["跟随素材"]);
});

test("a model that would cost references is chosen only with the user's consent", async () => {
  const film = testReference({ kind: "video", role: "reference_video", path: "/film.mp4" });
  const { studio } = openStudio({ mode: "extend", references: [film] });
  const model = page.getByRole("combobox", { name: "模型" });
  await model.selectOptions("MiniMax H3");
  await button("取消").click();
  // After a refusal the select must return to the old model, although the browser had already
  // switched it to the new one.
  await expect.element(model).toHaveValue("seedance-2.5");
  expect(studio.state.references).toEqual([film]);

  await model.selectOptions("MiniMax H3");
  await button("继续").click();
  await expect.element(button("文生视频")).toHaveAttribute("aria-pressed", "true");
  expect(studio.state.references).toEqual([]);
});

test("a long address in the prompt doesn't widen the column", () => {
  // The 400 letters offer no place to break the line. A scrollWidth above the clientWidth would
  // mean that they stick out of the column.
  const { prompt } = openStudio({ prompt: `https://films.example/${"a".repeat(400)}` });
  const column = prompt.closest(".studio-controls")!;
  expect(column.scrollWidth).toBe(column.clientWidth);
});

test("drawings leave a text composition alone, and the order follows the prompt", async () => {
  const { studio, prompt } = openStudio();
  await expect.element(button(/生成视频/)).toBeDisabled();
  await userEvent.click(prompt);
  for (const letters of ["z", "zhi", "zhichuan"]) {
    // Leaves the letters as an unfinished composition, as an input method does, which plain typing
    // wouldn't.
    await cdp().send("Input.imeSetComposition", {
      text: letters,
      selectionStart: letters.length,
      selectionEnd: letters.length,
    });
    studio.render();
    // Checked after a full render: writing the value again would have ended the composition or
    // moved the caret.
    expect([prompt.value, prompt.selectionEnd]).toEqual([letters, letters.length]);
  }
  // Commits the composition, so the two characters replace "zhichuan" instead of following it.
  await cdp().send("Input.insertText", { text: "纸船" });
  expect([prompt.value, studio.state.prompt, document.activeElement]).toEqual(["纸船", "纸船", prompt]);
  await expect.element(button(/生成视频/)).toBeEnabled();
});

// The number is how many retry buttons are expected: one after a clear refusal, none when the
// order may have gone through.
test.each([
  ["生成供应商请求过于频繁，请稍后重试。请求已被拒绝，通常不会扣费，以账单为准。", 1],
  [`与 Velmora 的连接中断。${PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain}`, 0],
])("a failed film is offered again unless that could pay twice: %s", async (error, offers) => {
  openStudio({ result: { id: "job-1", path: "", status: "failed", prompt: "海浪", error } });
  await expect.element(page.getByText(error).first()).toBeVisible();
  expect(button("调整后再次生成").elements()).toHaveLength(offers);
});

test("a new task keeps the settings and leaves the running film, and another account finds nothing", async () => {
  const item = { id: "job-1", path: "", status: "generating" as const, prompt: "海浪" };
  const { studio, prompt, resetAccount } = openStudio({
    prompt: "海浪",
    result: item,
    isGenerating: true,
    currentJobId: "job-1",
    durationSeconds: 8,
  });
  await expect.element(page.getByText("生成中").first()).toBeVisible();
  expect(prompt.disabled).toBe(true);
  await button("新任务").click();
  await expect.element(page.getByText("生成的视频会出现在这里")).toBeVisible();
  expect(studio.state).toMatchObject({ prompt: "", durationSeconds: 8, isGenerating: false });

  await userEvent.type(prompt, "山风");
  // The reset returns a function that brings back the former account's studio, including the
  // prompt that was typed but never ordered.
  const restore = resetAccount();
  expect(prompt.value).toBe("");
  restore();
  expect(prompt.value).toBe("山风");
});
