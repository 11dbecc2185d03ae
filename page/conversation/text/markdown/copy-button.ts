import { t } from "../texts.ts";

/** Cloning it takes a fraction of the time that building another would. */
let template: HTMLButtonElement | undefined;

/** The copy button of a code card; the conversation's click handling does the copying. */
export function createCopyButton(): HTMLButtonElement {
  if (!template) {
    template = document.createElement("button");
    template.type = "button";
    makeCopyButton(template, "Copy code");
  }
  return template.cloneNode(true) as HTMLButtonElement;
}

/** Makes an existing button a copy button in the user's language. */
export function configureCopyIconButton(button: HTMLButtonElement): void {
  makeCopyButton(button, t("code.copy"));
}

function makeCopyButton(button: HTMLButtonElement, label: string): void {
  button.classList.add("md-copy-button", "icon-only", "icon-button", "small");
  button.dataset.copyBlock = "true";
  button.title = label;
  button.ariaLabel = label;
  const icon = document.createElement("i");
  icon.className = "ri-file-copy-line";
  icon.ariaHidden = "true";
  button.replaceChildren(icon);
}
