/*
 * Makes the bell button, names it in the current language and appends it to the host. A click
 * mounts the task centre with the same host and port, and hands over the bell itself.
 */
import { html, render } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import { type MediaTaskCenterPort, mountPromptCorvantaMediaTaskCenter } from "./task-centre.ts";
import { t } from "./texts.ts";

/** Appends the button that opens the task centre. */
export function mountPromptCorvantaMediaTaskBell(host: HTMLElement, port: MediaTaskCenterPort): HTMLButtonElement {
  const bell = Object.assign(document.createElement("button"), { type: "button", className: "icon-button small" });
  nameMediaTaskBell(bell);
  bell.ariaHasPopup = "dialog";
  bell.ariaExpanded = "false";
  render(html`${icon("bell")}`, bell);
  bell.addEventListener("click", () => {
    // Looks in the whole document, so a centre opened from another bell also prevents a second
    // one.
    if (!document.querySelector("[data-media-task-center]")) mountPromptCorvantaMediaTaskCenter(host, port, bell);
  });
  host.append(bell);
  return bell;
}

/** In the current language. */
export function nameMediaTaskBell(bell: HTMLButtonElement): void {
  bell.ariaLabel = t("centre");
  bell.dataset.tooltip = t("centre");
}
