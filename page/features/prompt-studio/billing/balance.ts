// The balance in the studio's head: of the gateway account, or without one the credits of the relay.
import { html, render, type TemplateResult } from "lit-html";
import { balanceChip } from "../look/rows.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import type { CreditSlice } from "../studio/panel-state.ts";
import { openPromptCorvantaRedeemDialog } from "./redeem-dialog.ts";
import { t } from "./texts.ts";
import "./balance.css";

/**
 * Draws the balance and, without a gateway account, the button for redeeming. It reads only what
 * is already held; `refreshPromptCorvantaCredits` fetches new numbers.
 */
export function renderPromptCorvantaCreditBalance(studio: ImageStudio): void {
  const { imageBilling } = studio.options;
  const { credit, redeem } = studio.panelState;
  const label = imageBilling ? imageBilling.balanceLabel() : creditLabel(credit);
  render(
    html`${balanceChip({ label, state: imageBilling ? "ready" : credit.status })}
      ${imageBilling ? null : redeemButton(studio, redeem.status === "submitting")}`,
    balancePlace(studio),
  );
}

/** The head has other tools too. */
function balancePlace({ elements: { tools } }: ImageStudio): HTMLElement {
  // Looks among the direct children only. The place is made once and then reused, so later renders
  // update it rather than add another.
  const place = tools.querySelector<HTMLElement>(":scope > .studio-balance-place");
  if (place) return place;
  const created = Object.assign(document.createElement("div"), { className: "studio-balance-place" });
  tools.prepend(created);
  return created;
}

function redeemButton(studio: ImageStudio, isSubmitting: boolean): TemplateResult {
  return html`<button
    type="button"
    class="button small"
    ?disabled=${isSubmitting}
    @click=${() => openPromptCorvantaRedeemDialog(studio)}
  >
    ${t("redeem")}
  </button>`;
}

/**
 * `null` credits mean that no number has been read yet, which differs from a balance of 0.
 */
function creditLabel({ status, availableCredits, reservedCredits, activeGenerationCount }: CreditSlice): string {
  if (availableCredits === null) return t(status === "unavailable" ? "creditsUnavailable" : "creditsUnknown");
  const credits = t("credits", { count: availableCredits });
  // The larger of the two counts is shown, not their sum: 1 reserved and 3 running give 3.
  const reserved = Math.max(reservedCredits, activeGenerationCount);
  // An old number is still shown, but marked, and without the reserved part.
  if (status === "unavailable") return `${credits} · ${t("unavailableNow")}`;
  return reserved > 0 ? `${credits} · ${t("reserved", { count: reserved })}` : credits;
}

/** Reads the balance, and with a gateway account its models. The newest call wins. */
export async function refreshPromptCorvantaCredits(studio: ImageStudio): Promise<void> {
  // Taken before anything is awaited, so that an earlier call still waiting sees that it is
  // outdated.
  const sequence = ++studio.imageCreditSequence;
  const { imageBilling } = studio.options;
  if (!imageBilling) return readCredits(studio, sequence);
  // The quotes say what is missing.
  await imageBilling.load().catch(() => {});
  // A newer call has taken over and will draw its own result.
  if (sequence !== studio.imageCreditSequence) return;
  studio.render(false);
}

async function readCredits(studio: ImageStudio, sequence: number): Promise<void> {
  const answer = await studio.page.api.getPromptCorvantaCreditStatus().catch(() => null);
  // A rejected request and a refusal end the same way. The sequence goes along, so an outdated
  // failure can't cover a newer result.
  if (!answer?.ok) return applyPromptCorvantaCreditUnavailable(studio, sequence);
  if (sequence !== studio.imageCreditSequence) return;
  const { availableCredits, reservedCredits } = answer;
  updateCredit(studio, { status: "ready", availableCredits, reservedCredits });
}

/** The last known numbers stay. Does nothing if a newer read has begun. */
export function applyPromptCorvantaCreditUnavailable(studio: ImageStudio, sequence: number): void {
  // Only the running count is reset; the credit numbers are left out of the change and so survive.
  if (sequence === studio.imageCreditSequence)
    updateCredit(studio, { status: "unavailable", activeGenerationCount: 0 });
}

/**
 * Merges into the state as it is now, not as it was when the read began, so changes made in the
 * meantime are kept. New objects replace the old ones instead of being altered in place.
 */
function updateCredit(studio: ImageStudio, changes: Partial<CreditSlice>): void {
  studio.panelState = { ...studio.panelState, credit: { ...studio.panelState.credit, ...changes } };
  studio.render(false);
}
