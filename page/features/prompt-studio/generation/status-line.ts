// The line above the generate button.

import { html } from "lit-html";
import { failureInLanguage } from "../../../texts/media-failures.ts";
import { openPromptCorvantaRedeemDialog } from "../billing/redeem-dialog.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { missingCreditsIn } from "./failure-text.ts";
import { t } from "./texts.ts";

/**
 * Stores the line on the studio first, so that the redraw can pick it up. Content may be a plain
 * string or a lit template; lit renders both.
 */
export function renderPromptCorvantaStatus(
  studio: ImageStudio,
  content: unknown,
  tone: ImageStudio["status"]["tone"] = "neutral",
): void {
  studio.status = { content, tone };
  studio.render(false);
}

export function renderPromptCorvantaSetupFailure(studio: ImageStudio): void {
  const open = () => studio.page.openSettings("models");
  renderPromptCorvantaStatus(studio, withAction(t("setupFailure"), t("openSettings"), open), "warning");
}

/** Only where pictures cost credits. */
export function renderPromptCorvantaCreditShortfall(studio: ImageStudio, missing: number): void {
  const redeem = () => openPromptCorvantaRedeemDialog(studio);
  const text = t("creditShortfall", { count: missing });
  renderPromptCorvantaStatus(studio, withAction(text, t("redeem"), redeem), "warning");
}

/** Some failures come with the way out of them. */
export function renderPromptCorvantaOutcome(studio: ImageStudio, statusText: string, hasFailed: boolean): void {
  // A shortfall is recognised by the text itself. The two failures with a button are always shown
  // as warnings; hasFailed decides the tone of the rest. Comparing with undefined lets a shortfall
  // of 0 count too.
  const missing = missingCreditsIn(statusText);
  if (statusText === t("setupFailure")) renderPromptCorvantaSetupFailure(studio);
  else if (missing !== undefined) renderPromptCorvantaCreditShortfall(studio, missing);
  else renderPromptCorvantaStatus(studio, failureInLanguage(statusText), hasFailed ? "warning" : "neutral");
}

/**
 * The text goes in as text, not as markup. The button type keeps a press from submitting a form
 * around it, and run isn't called before the click.
 */
const withAction = (text: string, label: string, run: () => void) =>
  html`${text} <button type="button" class="text-action" @click=${run}>${label}</button>`;
