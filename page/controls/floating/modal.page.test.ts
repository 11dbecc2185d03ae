/*
 * Opens dialogs and a menu in a real browser and checks when their end is asked for, when typed
 * text puts a question in between, and that a double click can't reach the layer it has just
 * opened. Where `dismiss` is a mock, a request to leave shows up apart from the closing itself.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { toggleMenu } from "./menu.ts";
import { bindModalDismiss, createModal, hideModal, showModal, showModalOnce } from "./modal.ts";

afterEach(() => document.body.replaceChildren());

test("Escape asks for a dialog's end once, and the input method keeps its own", async () => {
  const opener = document.body.appendChild(document.createElement("button"));
  opener.focus();
  const dialog = document.body.appendChild(document.createElement("dialog"));
  dialog.append(document.createElement("input"));
  const dismiss = vi.fn();
  bindModalDismiss(dialog, dismiss);
  showModal(dialog);

  // It must bubble, as the listener sits on the dialog and not on the input. With `isComposing`
  // set, the handler returns before it calls `dismiss`.
  const composing = new KeyboardEvent("keydown", { key: "Escape", isComposing: true, bubbles: true });
  dialog.querySelector("input")!.dispatchEvent(composing);
  expect(dismiss).not.toHaveBeenCalled();
  await userEvent.keyboard("{Escape}");
  expect(dismiss).toHaveBeenCalledOnce();
  // The mock closes nothing, and the prevented `cancel` keeps the browser from closing the dialog
  // itself.
  expect(dialog.open).toBe(true);
  hideModal(dialog);
  expect(document.activeElement).toBe(opener);
});

test("every way out of a dialog asks before it takes a typed text along, and asks about no search", async () => {
  const dialog = createModal("dialog", () => dialog.close());
  dialog.innerHTML = `<input type="search"><textarea>old</textarea><button data-dismiss>Close</button>`;
  showModalOnce(dialog);
  const close = page.getByRole("button", { name: "Close" });
  // The last press falls 5px outside the dialog's corner: the backdrop still reports the dialog as
  // target, so only the coordinates tell it from a press inside.
  const ways = [
    () => userEvent.keyboard("{Escape}"),
    () => close.click(),
    () => userEvent.click(dialog, { position: { x: -5, y: -5 }, force: true }),
  ];
  // The first `beforeinput` remembers "old"; as long as the value differs from it, each way out
  // asks again.
  await userEvent.type(page.getByRole("textbox"), " and new");
  for (const leave of ways) {
    await leave();
    await page.getByRole("button", { name: "继续编辑" }).click();
    expect(dialog.open).toBe(true);
  }
  await close.click();
  await page.getByRole("button", { name: "放弃", exact: true }).click();
  expect(dialog.open).toBe(false);

  // Closing has cleared the remembered texts, so the textarea no longer counts as changed although
  // it keeps what was typed.
  showModalOnce(dialog);
  await userEvent.type(page.getByRole("searchbox"), "word");
  await userEvent.keyboard("{Escape}");
  expect(dialog.open).toBe(false);
});

test("the second click of a double click neither answers nor closes what the first has opened", async () => {
  const choose = vi.fn();
  const dismiss = vi.fn();
  const layers = {
    "a dialog under the pointer": () => {
      const dialog = createModal("dialog", dismiss);
      const answer = Object.assign(document.createElement("button"), { onclick: choose });
      answer.style.cssText = "position: fixed; inset: 0; width: 100vw; height: 100vh";
      dialog.append(answer);
      showModalOnce(dialog);
    },
    "a dialog elsewhere": () => showModalOnce(createModal("dialog", dismiss)),
    "a menu": (opener: Element) => toggleMenu(opener, [{ label: "重命名", choose }]),
  };
  for (const [name, open] of Object.entries(layers)) {
    const opener = document.body.appendChild(document.createElement("button"));
    // In the corner, the second click lands beside a centred dialog, but on the answer that fills
    // the window in the first layer.
    opener.style.cssText = "position: fixed; inset: 0 auto auto 0; width: 20px; height: 20px";
    opener.addEventListener("click", () => open(opener));
    await userEvent.dblClick(opener);
    const layer = document.querySelector<HTMLElement>("dialog[open], .menu");
    expect([name, layer !== null, choose.mock.calls, dismiss.mock.calls]).toEqual([name, true, [], []]);

    // What is clicked twice in the layer itself counts.
    const button = layer!.querySelector("button");
    if (button) await userEvent.dblClick(button, { force: true });
    else await userEvent.click(layer!, { position: { x: -5, y: -5 }, force: true });
    expect([name, choose.mock.calls.length + dismiss.mock.calls.length]).not.toEqual([name, 0]);
    choose.mockClear();
    dismiss.mockClear();
    document.body.replaceChildren();
  }
});
