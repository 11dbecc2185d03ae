import { html, type TemplateResult } from "lit-html";
import { copyToClipboard } from "../../shell/system.ts";
import { t } from "./texts.ts";

const confirmsFor = 1_200;

/** Says for a moment that it has copied. Without a text it is disabled. */
export function copyButton(label: string, text: string | null, look = ""): TemplateResult {
  async function copy(event: Event): Promise<void> {
    const button = event.currentTarget as HTMLElement;
    if (text === null || !(await copyToClipboard(text))) return;
    button.classList.add("copied");
    setTimeout(() => button.classList.remove("copied"), confirmsFor);
  }
  return html`<button type="button" class="button copies ${look}" ?disabled=${text === null} @click=${copy}>
    <span><i class="ti ti-copy" aria-hidden="true"></i> ${label}</span>
    <span><i class="ti ti-check" aria-hidden="true"></i> ${t("copied")}</span>
  </button>`;
}
