import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import {
  cancelPromptCorvantaGenerationConfirmation,
  confirmPromptCorvantaGeneration,
  type GenerationConfirmationSummary,
} from "./confirm-generation.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

const order: GenerationConfirmationSummary = {
  media: "image",
  taskCount: 1,
  ratios: ["1:1"],
  referenceCount: 0,
  billing: { modelSummary: "GPT-Image2", resolutionSummary: "4K", amount: "$0.20" },
  prompts: ["  A cat\n  on a mat"],
};
const confirm = page.getByRole("button", { name: "确认生成图片" });
const dialogs = () => document.querySelectorAll("dialog").length;

afterEach(() => {
  cancelPromptCorvantaGenerationConfirmation();
  document.body.replaceChildren();
});

function generateButton(): HTMLButtonElement {
  const button = document.body.appendChild(document.createElement("button"));
  button.textContent = "Generate";
  button.focus();
  return button;
}

test("one answer for one dialog, and the focus goes back", async () => {
  const opener = generateButton();
  const answer = confirmPromptCorvantaGeneration(order);
  await expect.element(confirm).toHaveFocus();
  expect(document.querySelector("pre")?.textContent).toBe("  A cat\n  on a mat");
  expect(await confirmPromptCorvantaGeneration(order)).toBe(false);
  await confirm.click();
  expect([await answer, document.activeElement]).toEqual([true, opener]);
  await expect.poll(dialogs).toBe(0);
});

test("a held Enter that opened the dialog does not pay", async () => {
  generateButton();
  let answered: boolean | undefined;
  void confirmPromptCorvantaGeneration(order).then((answer) => {
    answered = answer;
  });
  const button = confirm.element() as HTMLElement;
  const isHeldBack = !button.dispatchEvent(
    new KeyboardEvent("keydown", { key: "Enter", repeat: true, bubbles: true, cancelable: true }),
  );
  expect([isHeldBack, answered]).toEqual([true, undefined]);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => answered).toBe(true);
});

test("the second half of a double click neither pays nor cancels", async () => {
  const answer = confirmPromptCorvantaGeneration(order);
  for (const target of [confirm.element(), document.querySelector("dialog")!]) {
    target.dispatchEvent(new MouseEvent("click", { detail: 2, bubbles: true }));
  }
  expect(dialogs()).toBe(1);
  await userEvent.click(document.querySelector("dialog")!, { position: { x: -20, y: -20 }, force: true });
  expect(await answer).toBe(false);
});

test("Escape cancels and reaches nobody else; so does a change of the account", async () => {
  let heard = 0;
  const listen = () => void heard++;
  document.addEventListener("keydown", listen, { capture: true });
  const answer = confirmPromptCorvantaGeneration(order);
  await userEvent.keyboard("{Escape}");
  document.removeEventListener("keydown", listen, { capture: true });
  expect([await answer, heard]).toEqual([false, 0]);

  const second = confirmPromptCorvantaGeneration({ ...order, prompts: [] });
  cancelPromptCorvantaGenerationConfirmation();
  expect(await second).toBe(false);
  await expect.poll(dialogs).toBe(0);
});
