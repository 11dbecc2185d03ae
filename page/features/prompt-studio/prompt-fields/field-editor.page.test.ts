/*
 * Drives the mounted prompt editor in a real browser, with clicks, keys and text compositions, and
 * checks the textarea, the marks and the callbacks. Each test gets a fresh page from openEditor,
 * finds the chips by their accessible names and compares what the user would see. Those names are
 * expected in Chinese, so the tests need zh-CN as the current language.
 */
import { afterEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { mountPromptCorvantaPromptEditor } from "./field-editor.ts";

// Chips are looked up in the whole page, so what one test leaves behind would be found by the
// next.
afterEach(() => document.body.replaceChildren());

function openEditor(text: string) {
  document.body.innerHTML = "<p>before</p><textarea aria-label='Prompt'></textarea><p>after</p>";
  const field = document.querySelector("textarea")!;
  field.value = text;
  const told = { notify: vi.fn(), onReference: vi.fn(), onSetting: vi.fn() };
  const editor = mountPromptCorvantaPromptEditor({ textarea: field, ...told });
  // Reads the page anew on each call, since the marks change with the text.
  const marks = () =>
    [...document.querySelectorAll("[data-prompt-customization-token]")].map(({ textContent }) => textContent);
  return { field, editor, marks, ...told };
}

const chip = (name: string) => page.getByRole("button", { name, exact: true });

test("a field is filled in at all its places in one step, which one undo takes back", async () => {
  const { field, marks, notify } = openEditor("[product] beside [product]\n[product]\n");
  const typed = vi.fn();
  field.addEventListener("input", typed);
  await chip("产品，3 处").click();
  await userEvent.keyboard("tea");
  await page.getByRole("button", { name: "全部替换" }).click();
  // The 1 is the number of input events: three places are written as one change, which is also why
  // a single undo restores them.
  expect([field.value, typed.mock.calls.length, marks()]).toEqual(["tea beside tea\ntea\n", 1, []]);
  expect(notify).toHaveBeenCalledWith("已替换 3 处");
  await userEvent.keyboard("{Control>}z{/Control}");
  expect([field.value, marks().length]).toEqual(["[product] beside [product]\n[product]\n", 3]);

  // Enter fills in only the place for which the box was opened, the first one. The caret then
  // stands after "tea", at 3.
  await chip("产品，3 处").click();
  await userEvent.keyboard("tea{Enter}");
  expect(field.value).toBe("tea beside [product]\n[product]\n");
  expect([field.selectionStart, field.selectionEnd]).toEqual([3, 3]);
});

test("a box that was opened for another text writes nothing", async () => {
  const { field, notify } = openEditor("[product]");
  await chip("产品").click();
  field.focus();
  // Changes the text behind the open box, which still belongs to "[product]" without the mark at
  // its end.
  await userEvent.keyboard("{End}!");
  await page.getByLabelText("把产品替换为").fill("tea");
  await page.getByRole("button", { name: "替换此处" }).click();
  expect(field.value).toBe("[product]!");
  expect(notify).toHaveBeenCalledWith("Prompt 已变化，请重新选择");
  expect(document.querySelector("[data-prompt-customization-popover]")).toBeNull();
});

test("references and settings go to the studio, and a locked prompt has no fields", async () => {
  const { field, editor, marks, onReference, onSetting } = openEditor("@image1 in [ratio]");
  await chip("参考图").click();
  await chip("画面比例").click();
  expect([onReference.mock.calls, onSetting.mock.calls]).toEqual([[["reference_image"]], [["ratio"]]]);
  field.readOnly = true;
  editor.update();
  expect([marks(), document.querySelector("[data-prompt-customization-strip]")]).toEqual([[], null]);
  editor.destroy();
  // Index 1 lies between the two paragraphs, where the textarea stood before it was mounted.
  expect(document.body.children[1]).toBe(field);
});

test("a text composition keeps its letters, the caret, the marks and an open box, whatever redraws the editor", async () => {
  const { field, editor, marks } = openEditor("放一个[产品]在桌上");
  await chip("产品").click();
  field.focus();
  field.setSelectionRange(1, 1);
  for (const text of ["h", "ho", "hong", "hong s"]) {
    // Sent through the DevTools protocol, so that the browser itself runs the composition and the
    // letters replace each other at position 1.
    await cdp().send("Input.imeSetComposition", { text, selectionStart: text.length, selectionEnd: text.length });
    editor.update();
    expect([field.value, field.selectionStart, marks()]).toEqual([
      `放${text}一个[产品]在桌上`,
      1 + text.length,
      ["[产品]"],
    ]);
  }
  // Ends the composition. Two characters went in at 1, so the caret is expected at 3.
  await cdp().send("Input.insertText", { text: "红色" });
  expect([field.value, field.selectionStart, marks()]).toEqual(["放红色一个[产品]在桌上", 3, ["[产品]"]]);
  expect(document.querySelector("[data-prompt-customization-popover]")).not.toBeNull();
});
