/*
 * Collects the pictures refused for their size in a single dialog. The first name opens it, later
 * ones join its list until it is answered, and the next refusal after that starts a new list.
 */
import { html } from "lit-html";
import { type Dialog, openDialog } from "../../../controls/floating/dialog.ts";
import { t } from "./texts.ts";

/**
 * Set while the dialog is open. The names are a set, so a file refused twice is listed once.
 */
let open: { names: Set<string>; dialog: Dialog<"close"> } | undefined;

/** Names the pictures that are too large in one dialog, however many there are. */
export function showPromptCorvantaReferenceTooLargeAlert(fileName: string): void {
  if (open) {
    open.names.add(fileName);
    open.dialog.render();
    return;
  }
  const names = new Set([fileName]);
  const dialog = openDialog({
    title: t("tooLarge.title"),
    text: t("tooLarge.text"),
    // A function, so that `render` reads the names again and shows those added since the opening.
    content: () => html`<ul class="too-large-references">${[...names].map((name) => html`<li>${name}</li>`)}</ul>`,
    actions: [{ answer: "close", label: t("tooLarge.close") }],
  });
  open = { names, dialog };
  void dialog.answer.then(() => {
    open = undefined;
  });
}
