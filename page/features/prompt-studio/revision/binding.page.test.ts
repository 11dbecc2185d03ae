/*
 * Drives the AI binding in a real browser page, from clicks and keys down to the calls that reach
 * the host. openStudio sets up a prompt box, a collaboration and a mocked model whose promises the
 * test settles itself, so it decides when a request is pending, answered or failed. Each test
 * mounts the binding, some of them repeatedly over the same collaboration to see what survives.
 * Controls are found by their Chinese labels, so the tests depend on those texts.
 */
import { afterEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { imageContext, proposalFor } from "../../../../shared/media/revision/contexts.fixture.ts";
import { identityOf } from "../../../../shared/media/revision/identity.ts";
import type {
  PromptCorvantaRevisionContext,
  PromptCorvantaRevisionResponse,
} from "../../../../shared/media/revision/records.ts";
import { mountPromptCorvantaPromptEditor } from "../prompt-fields/field-editor.ts";
import { type BindingOptions, mountPromptCorvantaAiBinding } from "./binding.ts";
import { createPromptCorvantaAiCollaboration } from "./collaboration.ts";
import { PROMPT_CORVANTA_IMAGE_AI_CONSTRAINTS } from "./offered-constraints.ts";

// Leaves neither a mounted panel nor stored text for the next test.
afterEach(() => {
  document.body.replaceChildren();
  localStorage.clear();
});

/**
 * The given options are spread last, so a test can replace a default such as `notify` or add
 * `prepare` and `onPersist`.
 */
function openStudio(options: Partial<BindingOptions> = {}) {
  const field = document.body.appendChild(document.createElement("textarea"));
  field.ariaLabel = "Prompt";
  field.value = "A cat at noon";
  mountPromptCorvantaPromptEditor({ textarea: field });
  const collaboration = createPromptCorvantaAiCollaboration({ context: imageContext() });
  const answers: PromiseWithResolvers<PromptCorvantaRevisionResponse>[] = [];
  const propose = vi.fn((_context: PromptCorvantaRevisionContext) => {
    answers.push(Promise.withResolvers());
    return answers.at(-1)!.promise;
  });
  const notify = vi.fn();
  const mount = () =>
    mountPromptCorvantaAiBinding({
      mediaType: "image",
      textarea: field,
      collaboration,
      availableConstraints: PROMPT_CORVANTA_IMAGE_AI_CONSTRAINTS,
      propose,
      onPromptChange: (prompt) => {
        field.value = prompt;
      },
      notify,
      ...options,
    });
  /** Answers the latest request. */
  const answer = async (change: object = {}) => {
    // The proposal is built from the context that was sent, so it belongs to the latest request
    // and not to an earlier one.
    const context = propose.mock.lastCall![0];
    answers.at(-1)!.resolve({ kind: "proposal", proposal: proposalFor(context, change) });
  };
  return { field, collaboration, answers, propose, notify, mount, answer };
}

const button = (name: string) => page.getByRole("button", { name, exact: true });
const command = page.getByRole("textbox", { name: "告诉 AI 怎么改" });
/**
 * Sets uncommitted input method text through the DevTools protocol, with the caret behind its last
 * letter.
 */
const compose = (text: string) =>
  cdp().send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });

test("a quick action leads from its draft to a revision that is edited, applied and undone", async () => {
  const saved = Promise.withResolvers<void>();
  const onPersist = vi.fn(async () => {});
  const studio = openStudio({ prepare: () => saved.promise, onPersist });
  studio.mount();
  await button("换背景").click();
  // The draft opens with the caret at its end, so the typed word follows the template. The first
  // Enter confirms the draft and the second sends it.
  await userEvent.keyboard("海边{Enter}{Enter}");
  await expect.element(page.getByText("准备素材与保存上下文…")).toBeVisible();
  expect(studio.propose).not.toHaveBeenCalled();
  saved.resolve();
  await expect.element(page.getByText("AI 正在生成修订…已用 0 秒")).toBeVisible();
  expect(studio.propose.mock.calls).toMatchObject([
    [{}, { instruction: "替换背景，保持主体与构图不变。海边", quickAction: "change_background" }],
  ]);

  studio.answer();
  const revised = page.getByRole("textbox", { name: "修订后的 Prompt" });
  await revised.click();
  await userEvent.keyboard("{End}, by the sea");
  await button("对比").click();
  await expect.element(page.getByText("A cat at dusk, by the sea", { exact: true })).toBeVisible();
  await button("应用修订").click();
  expect(studio.field.value).toBe("A cat at dusk, by the sea");
  await button("撤销").click();
  expect(studio.field.value).toBe("A cat at noon");
  // Undoing counts the version on from 2 to 3 instead of going back, and each of the two steps is
  // saved once.
  expect(onPersist.mock.calls).toMatchObject([[{ contextVersion: 2 }], [{ contextVersion: 3 }]]);
});

test("what the user is telling the AI outlives the card and the window, until it is sent", async () => {
  const studio = openStudio();
  const first = studio.mount();
  await command.fill("warmer, like in autumn");
  first.destroy();
  const second = studio.mount();
  await expect.element(command).toHaveValue("warmer, like in autumn");
  // A draft that is restored late is another collaboration.
  const restored = createPromptCorvantaAiCollaboration({ context: { ...imageContext(), sessionId: "restored" } });
  // The typed text has to follow although the session id differs.
  second.follow(restored);
  await expect.element(command).toHaveValue("warmer, like in autumn");
  second.follow(studio.collaboration);
  await command.click();
  await userEvent.keyboard("{Enter}");
  await studio.answer();
  await button("应用修订").click();
  second.destroy();
  studio.mount();
  // The request was sent and its revision applied, so a new panel must not bring the text back.
  await expect.element(command).toHaveValue("");
});

test("a request that is cancelled while its draft is saved never reaches the model", async () => {
  const saves = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  // The mock records a call before running it, so the first call gives index 0 and the second
  // index 1.
  const prepare = vi.fn(() => saves[prepare.mock.calls.length - 1]!.promise);
  const studio = openStudio({ prepare });
  studio.mount();
  await command.fill("warmer");
  await userEvent.keyboard("{Enter}");
  await button("取消").click();
  await command.fill("colder");
  await userEvent.keyboard("{Enter}");
  // The first save finishes too, which gives the cancelled request its chance to go out. Only
  // "colder" may show up.
  for (const save of saves) save.resolve();
  await expect.element(page.getByText("AI 正在生成修订…已用 0 秒")).toBeVisible();
  expect(studio.propose.mock.calls).toMatchObject([[{}, { instruction: "colder" }]]);
});

test("a request outlasts its assistant, and a failed one can be asked again", async () => {
  const studio = openStudio();
  const first = studio.mount();
  await command.fill("warmer");
  await userEvent.keyboard("{Enter}");
  first.destroy();
  const second = studio.mount();
  // The seconds are matched by a pattern because the count depends on how long remounting took.
  await expect.element(page.getByText(/已用 \d+ 秒/)).toBeVisible();
  studio.answers[0]!.reject(new Error("secret"));
  await expect.element(page.getByRole("status")).toHaveTextContent("AI 调整暂时不可用，请稍后重试。");
  await button("重试").click();
  expect(studio.propose).toHaveBeenCalledTimes(2);

  const context = studio.propose.mock.lastCall![0];
  const question = { kind: "clarification", ...identityOf(context), question: "哪种光？", options: [] } as const;
  studio.answers[1]!.resolve({ ...question, options: [] });
  await page.getByRole("textbox", { name: "回答 AI 的问题" }).fill("柔光");
  await userEvent.keyboard("{Enter}");
  // The answer is added to the first command on a new line, so the model gets both.
  expect(studio.propose.mock.lastCall).toMatchObject([{}, { instruction: "warmer\n补充回答：柔光" }]);
  second.destroy();
});

test("Chinese is typed into the prompt and to the AI while everything is drawn again and again", async () => {
  const studio = openStudio();
  const binding = studio.mount();
  const type = async (field: HTMLTextAreaElement) => {
    field.focus();
    field.setSelectionRange(field.value.length, field.value.length);
    const before = field.value;
    // Each step replaces the uncommitted letters. A redraw that wrote to the box in between could
    // break the composition or move the caret, which the check after each step would show.
    for (const letters of ["h", "hu", "huang", "huang hun"]) {
      await compose(letters);
      binding.refresh();
      // Another size or reference brings another collaboration.
      binding.follow(createPromptCorvantaAiCollaboration({ context: imageContext({ prompt: studio.field.value }) }));
      expect([field.value, field.selectionEnd]).toEqual([before + letters, before.length + letters.length]);
    }
    await cdp().send("Input.insertText", { text: "黄昏" });
    expect([field.value, document.activeElement]).toEqual([`${before}黄昏`, field]);
  };
  await type(studio.field);
  const asked = command.element() as HTMLTextAreaElement;
  await type(asked);
  // The second round starts from a box that already holds 黄昏, so text in front of the composition
  // is covered as well.
  await type(asked);
  expect(studio.propose).not.toHaveBeenCalled();
});

test("the constraints stay open with the focus while they are chosen; Escape leads back and is taken only then", async () => {
  const studio = openStudio();
  const binding = studio.mount();
  const heard = vi.fn();
  document.addEventListener("keydown", heard);
  await button("管理约束 0").click();
  // The focus starts on the first box. Tab and Space tick the background, Shift+Tab and Space then
  // tick the subject, yet the result lists the subject first.
  await userEvent.keyboard("{Tab} {Shift>}{Tab}{/Shift} ");
  binding.refresh();
  expect(studio.collaboration.context().preservedConstraints).toEqual(["保持主体不变", "保持背景不变"]);
  expect(document.activeElement).toBe(page.getByRole("checkbox", { name: "保持主体不变" }).element());

  heard.mockClear();
  await userEvent.keyboard("{Escape}");
  expect(heard).not.toHaveBeenCalled();
  await expect.element(button("管理约束 2")).toHaveFocus();
  // With the list closed, the panel leaves the key to the page.
  await userEvent.keyboard("{Escape}");
  expect(heard).toHaveBeenCalledOnce();
  document.removeEventListener("keydown", heard);

  await button("换主体").click();
  await userEvent.keyboard("{Enter}{Enter}");
  await expect.element(page.getByRole("status")).toHaveTextContent("这项调整与“保持不变”冲突。");
  await button("管理约束 2").click();
  await page.getByRole("checkbox", { name: "保持主体不变" }).click();
  // Releasing the subject ends the conflict and shows the command again, ready to be sent.
  await expect.element(command).toHaveValue("替换主体，保持当前构图与视觉风格。");
});

test("the menu is walked by keyboard, and a selection limits the request to itself", async () => {
  const onReference = vi.fn();
  const studio = openStudio({ onReference });
  studio.mount();
  // Focused rather than clicked, since a click would open the menu by itself.
  (button("更多 AI 调整").element() as HTMLElement).focus();
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(page.getByRole("menuitem", { name: "其他参考" })).toHaveFocus();
  // Down on the last item wraps to the first; Up then wraps back to the last.
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(page.getByRole("menuitem", { name: "增加或删除元素" })).toHaveFocus();
  await userEvent.keyboard("{ArrowUp}{Enter}");
  expect(onReference).toHaveBeenCalledWith("other");

  studio.field.focus();
  // Covers "cat" in "A cat at noon", hence the count of 3 in the label and in the instruction.
  studio.field.setSelectionRange(2, 5);
  await button("仅修改已选内容，已选 3 字").click();
  await userEvent.keyboard("dog{Enter}");
  // A command limited to a selection goes out with no quick action, although the panel gave it the
  // key "selected-text".
  expect(studio.propose.mock.lastCall).toMatchObject([
    {},
    { scope: { kind: "selection", start: 2, end: 5 }, quickAction: null, instruction: expect.stringContaining("3 字") },
  ]);
});
