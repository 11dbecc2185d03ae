/*
 * Makes a button that copies a text and confirms it by a class for 1.2 seconds.
 */
import { html, type TemplateResult } from "lit-html";
import { icon } from "../../controls/icon.ts";
import { copyToClipboard } from "../../shell/system.ts";
import { t } from "./texts.ts";

const confirmsFor = 1_200;

/** Says for a moment that it has copied. Without a text it is disabled. */
export function copyButton(label: string, text: string | null, look = ""): TemplateResult {
  async function copy(event: Event): Promise<void> {
    // Taken before the wait, because the browser clears `currentTarget` once the event has been
    // dispatched.
    const button = event.currentTarget as HTMLElement;
    // A copy that did not succeed ends here, without a confirmation.
    if (text === null || !(await copyToClipboard(text))) return;
    button.classList.add("copied");
    setTimeout(() => button.classList.remove("copied"), confirmsFor);
  }
  return html`<button type="button" class="button copies ${look}" ?disabled=${text === null} @click=${copy}>
    <span>${icon("copy")} ${label}</span>
    <span>${icon("check")} ${t("copied")}</span>
  </button>`;
}
