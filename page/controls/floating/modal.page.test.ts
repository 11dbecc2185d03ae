import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { bindModalDismiss, hideModal, showModal } from "./modal.ts";

test("Escape asks for a dialog's end once, and the input method keeps its own", async () => {
  const opener = document.body.appendChild(document.createElement("button"));
  opener.focus();
  const dialog = document.body.appendChild(document.createElement("dialog"));
  dialog.append(document.createElement("input"));
  const dismiss = vi.fn();
  bindModalDismiss(dialog, dismiss);
  showModal(dialog);

  const composing = new KeyboardEvent("keydown", { key: "Escape", isComposing: true, bubbles: true });
  dialog.querySelector("input")!.dispatchEvent(composing);
  expect(dismiss).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(dismiss).toHaveBeenCalledOnce();
  expect(dialog.open).toBe(true);
  hideModal(dialog);
  expect(document.activeElement).toBe(opener);
});
