/*
 * Drives the starter cards in a real browser page, from pressing a card to the draft, the skill,
 * the image creator or the request that follows. The page state and the composer are shared by the
 * whole run, and a new thread is opened before each test. Creating a session is mocked to fail, so
 * a sent prompt is either refused or only inspected as a call. Buttons are found by their Chinese
 * labels, except in the last test, which switches the language.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { el } from "../../shell/elements.ts";
import { storedSession } from "../../shell/fake-bridge.fixture.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { openNewThreadModal } from "../../shell/threads/new-thread.ts";
import { applySessionView } from "../../shell/threads/session-view.ts";
import { setLanguage } from "../../texts/texts.ts";
import { openComposer, skill } from "../composer.fixture.ts";
import { getComposerText } from "../editing/composer-text.ts";
import { chooseComposerSkill } from "../glue.ts";
import { neighbours } from "../neighbours.ts";
import { pictureAddress } from "./art/draw-picture.ts";
import { designCategories, findOfficeScene, legacyPreset } from "./catalog/lookups.ts";
import { officeSceneCategories } from "./catalog/office.ts";
import { startThreadStarter } from "./glue.ts";

const createSessionAndEnqueuePrompt = vi.fn(() => Promise.reject(new Error("offline")));
/**
 * Takes the first button whose name contains the text, so a label that is part of an earlier
 * button's name would press that one instead.
 */
const press = (name: string) => page.getByRole("button", { name, exact: false }).first().click();
/**
 * Looks the card up anew at every call, because a redraw may have replaced it. A card that is not
 * on the page gives null, and the test fails on its first use.
 */
const card = (id: string) => document.querySelector<HTMLButtonElement>(`[data-preset="${id}"]`)!;

openComposer();
startThreadStarter();

beforeEach(async () => {
  await page.viewport(1260, 900);
  openComposer({ createSessionAndEnqueuePrompt });
  // Forgets the calls of earlier tests but keeps the rejecting implementation.
  createSessionAndEnqueuePrompt.mockClear();
  // Just these two skills exist. The test of a scene whose skill is off relies on the one that it
  // needs being absent here.
  state.skillRegistry = { skills: [skill("planner"), skill("doc-process")], lastUpdatedAt: "" };
  openNewThreadModal();
});

test("a scene replaces a typed draft and its skill, and undo brings both back", async () => {
  chooseComposerSkill("planner");
  await userEvent.keyboard("my draft");
  await press("长文档摘要");
  expect([getComposerText(), state.activeComposerSkillId]).toEqual([
    findOfficeScene("doc-summary")!.prompt,
    "doc-process",
  ]);
  // The null binding shows that planner returns as the user's own choice, not as a skill that a
  // card bound and that would be dropped in another thread.
  await press("撤销替换");
  expect([getComposerText(), state.activeComposerSkillId, state.threadStarterSkillBinding]).toEqual([
    "my draft",
    "planner",
    null,
  ]);
});

test("a card writes again once its text was deleted, and its skill stays behind in its thread", async () => {
  await press("长文档摘要");
  // Emptying the draft has to clear the selection. Otherwise the second press would find the card
  // already selected and succeed without writing.
  await userEvent.keyboard("{Control>}a{/Control}{Backspace}");
  await press("长文档摘要");
  expect(getComposerText()).not.toBe("");
  // Held across the change of thread, so that the click below lands on a button of the old thread.
  // It must neither write into the new one nor bring its skill along.
  const oldCard = card("doc-compare");
  applySessionView(storedSession("other", { lifecycleState: "completed" }));
  render();
  oldCard.click();
  expect([getComposerText(), state.activeComposerSkillId]).toEqual(["", null]);
});

test("a scene whose skill is off changes nothing and says why", async () => {
  await userEvent.keyboard("kept");
  await press("数据分析");
  await press("数据看板");
  await expect.element(page.getByText("该技能当前不可用，请在技能列表中启用")).toBeVisible();
  // The skill is looked up before anything is bound or written, so the refusal leaves the typed
  // text alone.
  expect(getComposerText()).toBe("kept");
});

test("a refused prompt comes back with its card selected", async () => {
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  await press("长文档摘要");
  await userEvent.keyboard("{Enter}");
  // The session is rejected asynchronously, so the error is awaited before the selection is read.
  await expect.poll(() => state.lastError).not.toBeNull();
  expect([card("doc-summary").ariaPressed, state.activeComposerSkillId]).toEqual(["true", "doc-process"]);
});

test("a thread from a card is named by what the user adds to it", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  await press("长文档摘要");
  // Shift with Enter adds a line below the prompt, and the plain Enter at the end sends it. The
  // title must hold the added line alone.
  await userEvent.keyboard("{Control>}{End}{/Control}{Shift>}{Enter}{/Shift}Only chapter two{Enter}");
  await expect.poll(() => createSessionAndEnqueuePrompt.mock.calls).toMatchObject([[{ title: "Only chapter two" }]]);
});

test("a poster goes to the image creator only while that is enabled, and never to the chat", async () => {
  // Left pending on purpose: the hand-over stays open until the test resolves it, so the second
  // Enter below arrives in the middle of it.
  const taken = Promise.withResolvers<boolean>();
  const openCreator = vi.spyOn(neighbours, "openPromptCorvantaDraftPrompt").mockReturnValue(taken.promise);
  await press("设计创意");
  await press("海报设计");
  await press("音乐节海报");
  await expect.element(el.threadStarterDestination).toBeVisible();
  // The creator is not enabled yet, so this Enter only shows the notice. The draft and its route
  // survive, which is why the later Enter works without choosing the card again.
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("请先启用 Prompt Corvanta")).toBeVisible();

  Object.assign(state, { pluginRegistry: { plugins: [{ id: "plugin-prompt-corvanta", status: "enabled" }] } });
  const photo = { id: "photo", kind: "image", name: "me.jpg", path: "/me.jpg", source: "picker" } as const;
  state.composerAttachments = [{ ...photo, mimeType: null, size: null }];
  await userEvent.keyboard("{Enter}{Enter}");
  taken.resolve(true);
  await expect.poll(() => [getComposerText(), state.threadStarterPosterSessionId]).toEqual(["", null]);
  const { prompt } = legacyPreset("poster-music")!;
  // The outer array also fixes the number of calls: two presses of Enter, one task.
  expect(openCreator.mock.calls).toMatchObject([[{ prompt, aspectRatio: "3:4", pictures: [photo] }]]);
  expect(state.composerAttachments).toEqual([]);
  expect(createSessionAndEnqueuePrompt).not.toHaveBeenCalled();
});

test("each mode keeps its category, the composer stands still, and nothing is chosen during a composition", async () => {
  const { top } = el.composer.getBoundingClientRect();
  await press("沟通写作");
  await press("设计创意");
  await press("日常办公");
  expect(el.composer.getBoundingClientRect().top).toBe(top);
  el.composer.dispatchEvent(new CompositionEvent("compositionstart"));
  // A page render during the composition must not enable the cards again.
  render();
  // Also proves that the office mode kept its category: had it gone back to the first one, this
  // card would not be on the page.
  expect(card("write-email").disabled).toBe(true);
  el.composer.dispatchEvent(new CompositionEvent("compositionend"));
  expect(card("write-email").disabled).toBe(false);
});

test("the picker chooses from any category and closes with Escape; a preview waits until the composer is left", async () => {
  await userEvent.hover(card("doc-summary"));
  // The same hover is repeated after the picker has taken the focus from the composer, and only
  // then is a preview expected.
  expect(el.composerCard.textContent).not.toContain("预览");
  await press("全部示例");
  await userEvent.keyboard("{Escape}");
  await userEvent.hover(card("doc-summary"));
  await expect.element(page.getByText("预览 · 长文档摘要")).toBeVisible();
  el.composer.focus();
  await expect.element(page.getByText("预览 · 长文档摘要")).not.toBeInTheDocument();
  await press("全部示例");
  // This scene is outside the category on display, so only the picker can offer it.
  await press("商务邮件");
  expect(getComposerText()).toBe(findOfficeScene("write-email")!.prompt);
  expect(document.activeElement).toBe(el.composer);
});

test("every preset has an id and a picture of its own that the browser can read", async () => {
  const all = [...designCategories, ...officeSceneCategories].flatMap(({ examples }) => examples);
  // Ids must differ across both kinds of preset, because a selection compares nothing but the id:
  // a scene sharing one with a design preset would count as already chosen.
  expect(new Set(all.map(({ id }) => id)).size).toBe(all.length);
  expect(new Set(all.map(({ drawing }) => drawing)).size).toBe(all.length);
  // decode rejects for a picture that the browser cannot read, and that fails the test.
  await Promise.all(all.map(({ drawing }) => Object.assign(new Image(), { src: pictureAddress(drawing) }).decode()));
});

test("in English a card and its prompt are English, and no preset is left out", async () => {
  setLanguage("en-US");
  // Registered before the checks, so a failure among them does not leave later tests in English.
  onTestFinished(() => setLanguage("zh-CN"));
  const all = [...designCategories, ...officeSceneCategories].flatMap(({ examples }) => examples);
  // Searches the whole preset as JSON, so a Chinese character in any of its text fields counts.
  // Comparing with an empty list makes a failure show the presets concerned.
  expect(all.filter((preset) => /\p{Script=Han}/u.test(JSON.stringify(preset)))).toEqual([]);
  render();
  await press("Summarize");
  expect(getComposerText()).toMatch(/^Read the attached document/);
});
