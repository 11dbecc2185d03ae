import { html, render, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { missingCreditsIn } from "./failure-text.ts";
import { t } from "./texts.ts";

export function renderPromptCorvantaStatus({ elements }: ImageStudio, content: string | TemplateResult): void {
  render(content, elements.status);
}

export function renderPromptCorvantaSetupFailure(studio: ImageStudio): void {
  const open = () => studio.page.openSettings("models");
  renderPromptCorvantaStatus(
    studio,
    html`${t("setupFailure")}
      <button type="button" class="button small" data-prompt-open-settings="true" @click=${open}>
        ${icon("settings")}${t("openSettings")}
      </button>`,
  );
}

/** Only where pictures cost credits. */
export function renderPromptCorvantaCreditShortfall(studio: ImageStudio, missing: number, redeem: () => void): void {
  renderPromptCorvantaStatus(
    studio,
    html`${t("creditShortfall", { count: missing })}
      <button type="button" class="button small" data-prompt-redeem-shortfall="true" @click=${redeem}>
        ${icon("ticket")}${t("redeem")}
      </button>`,
  );
}

/** Some failures come with the way out of them. */
export function renderPromptCorvantaOutcome(studio: ImageStudio, statusText: string): void {
  const missing = missingCreditsIn(statusText);
  if (statusText === t("setupFailure")) renderPromptCorvantaSetupFailure(studio);
  else if (missing !== undefined) renderPromptCorvantaCreditShortfall(studio, missing, () => {});
  else renderPromptCorvantaStatus(studio, statusText);
}
