// Adds credits by a voucher. The desktop's studio is paid by the gateway account, which needs none.
import { html, nothing, render } from "lit-html";
import { createModal, hideModal, showModal } from "../../../controls/floating/modal.ts";
import { closeButton } from "../../../controls/panels/panel-head.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { createInitialPromptCorvantaPanelState, type RedeemSlice } from "../studio/panel-state.ts";
import { t } from "./texts.ts";

/**
 * One length for three places: the field's maxlength, the submit button, which stays disabled at
 * any other length, and the last check before the code is sent.
 */
const CODE_LENGTH = 6;
/**
 * Used when the answer `too_many_attempts` names no waiting time.
 */
const DEFAULT_PAUSE_SECONDS = 60;

/**
 * Starts over each time: a running countdown is stopped, an older dialog is taken out of the page,
 * and the slice goes back to its initial values. With `imageBilling` set nothing opens.
 */
export function openPromptCorvantaRedeemDialog(studio: ImageStudio): void {
  if (studio.options.imageBilling) return;
  clearPromptCorvantaRedeemCountdown(studio);
  studio.redeemDialog?.remove();
  const dialog = createModal("dialog redeem-dialog", () => closePromptCorvantaRedeemDialog(studio));
  // Has to be set before `updateRedeem`, which draws into `studio.redeemDialog`. The code field
  // exists only after that draw, so the focus comes last.
  studio.redeemDialog = dialog;
  document.body.append(dialog);
  updateRedeem(studio, { ...createInitialPromptCorvantaPanelState().redeem, isOpen: true });
  input(studio)?.focus();
}

/**
 * Does nothing without a dialog. The state changes first, because drawing with `isOpen: false`
 * hides the modal, and that draw needs the dialog still in `studio.redeemDialog`.
 */
export function closePromptCorvantaRedeemDialog(studio: ImageStudio): void {
  if (!studio.redeemDialog) return;
  clearPromptCorvantaRedeemCountdown(studio);
  updateRedeem(studio, { isOpen: false, status: "idle", retryAfterSeconds: 0, message: "" });
  studio.redeemDialog.remove();
  // A request still under way compares this field with the dialog it started from, and so learns
  // that its dialog is gone.
  studio.redeemDialog = undefined;
}

/**
 * Runs after every `updateRedeem` and on each keystroke, so `showModal` at the end also meets a
 * dialog that is already open.
 */
export function renderPromptCorvantaRedeemDialog(studio: ImageStudio): void {
  const { redeemDialog: dialog } = studio;
  const { redeem } = studio.panelState;
  if (!dialog) return;
  if (!redeem.isOpen) {
    hideModal(dialog);
    return;
  }
  const { status } = redeem;
  const isDone = status === "success";
  // After a wrong code the field stays open for another try. `unavailable` and `success` stay
  // locked until the dialog is opened anew.
  const isLocked = status !== "idle" && status !== "invalid";
  const submit = (event: Event) => {
    event.preventDefault();
    void submitPromptCorvantaVoucher(studio);
  };
  dialog.ariaLabel = titleOf(redeem);
  // The typed text lives only in the field, not in the state. Redrawing on input lets the button
  // read the new length: five characters keep it disabled, the sixth enables it. In the first draw
  // there is no field yet, and the button starts disabled.
  render(
    html`<header class="redeem-head">
        <p>${t("creditsOf4K")}</p>
        <h2>${titleOf(redeem)}</h2>
        ${closeButton(t("closeRedeem"))}
      </header>
      <form @submit=${submit} @input=${() => renderPromptCorvantaRedeemDialog(studio)}>
        <label class="field" ?hidden=${isDone}>
          <span class="label">${t("code")}</span>
          <input
            class="input"
            name="code"
            maxlength=${CODE_LENGTH}
            autocomplete="off"
            autocapitalize="off"
            spellcheck="false"
            placeholder=${t("codeForm")}
            ?disabled=${isLocked}
          />
        </label>
        <p role="status">${messageOf(redeem)}</p>
        <div class="actions">
          <button type="button" class="button" data-dismiss>${t(isDone ? "done" : "cancel")}</button>
          ${
            isDone
              ? nothing
              : html`<button
                  type="submit"
                  class="button primary"
                  ?disabled=${isLocked || input(studio)?.value.length !== CODE_LENGTH}
                >
                  ${t("redeem")}
                </button>`
          }
        </div>
      </form>`,
    dialog,
  );
  showModal(dialog);
}

/** Sends the code that was typed. One at a time, and none while the relay wants a pause. */
export async function submitPromptCorvantaVoucher(studio: ImageStudio): Promise<void> {
  const { status } = studio.panelState.redeem;
  // Kept from before the request, to tell later whether the same dialog is still there.
  const { redeemDialog } = studio;
  if (studio.options.imageBilling || status === "submitting" || status === "limited") return;
  const code = normalizePromptCorvantaVoucherInput(input(studio)?.value ?? "");
  if (code.length !== CODE_LENGTH) return;
  // Set before the await, so that a second Enter meets the check above and sends nothing.
  updateRedeem(studio, { status: "submitting", message: "" });
  const account = studio.imageAccountGeneration;
  // A rejected call becomes an ordinary refusal with the code `unavailable`, which ends in the
  // default case below. Each submission gets a new request id.
  const answer = await studio.page.api
    .redeemPromptCorvantaCode({ code, requestId: createPromptCorvantaRedeemRequestId() })
    .catch(() => ({ ok: false, code: "unavailable" }) as const);
  // If the account generation changed during the request, the answer is dropped whole, credits
  // included.
  if (account !== studio.imageAccountGeneration) return;
  // The voucher is used up, whether or not its dialog is still the open one.
  if (answer.ok) takeCredits(studio, answer);
  // From here on only the dialog changes. One that was closed or replaced meanwhile must not
  // receive this answer.
  if (redeemDialog !== studio.redeemDialog) return;
  // Emptied before the state changes, because the draw that follows reads the field's length for
  // the button.
  clearInput(studio);

  if (answer.ok) {
    const { credits, previousAvailableCredits, availableCredits } = answer;
    updateRedeem(studio, {
      status: "success",
      message: "",
      creditsAdded: credits,
      previousAvailableCredits,
      currentAvailableCredits: availableCredits,
    });
    return animatePromptCorvantaCreditTransfer(studio);
  }
  switch (answer.code) {
    case "voucher_invalid":
      updateRedeem(studio, { status: "invalid", message: t("codeInvalid") });
      // Only now can the field take the focus: while submitting it was disabled, and the update
      // has just enabled it.
      input(studio)?.focus();
      return;
    case "too_many_attempts": {
      const seconds = "retryAfterSeconds" in answer ? answer.retryAfterSeconds : undefined;
      return startPromptCorvantaRedeemCountdown(studio, seconds ?? DEFAULT_PAUSE_SECONDS);
    }
    case "secure_storage_unavailable":
      return setPromptCorvantaRedeemUnavailable(studio, t("noSecureStorage"));
    case "credential_invalid":
      return setPromptCorvantaRedeemUnavailable(studio, t("credentialInvalid"));
    default:
      setPromptCorvantaRedeemUnavailable(studio, t("redeemUnavailable"));
  }
}

/**
 * The field stays locked and the message stays in view; only reopening the dialog allows another
 * try.
 */
export function setPromptCorvantaRedeemUnavailable(studio: ImageStudio, message: string): void {
  updateRedeem(studio, { status: "unavailable", message });
}

/**
 * The seconds are rounded, but at least 1: 2.4 shows 2, then 1, and the second tick unlocks the
 * field; 0.3 becomes 1. The remaining time is kept in the slice, where each tick reads it.
 */
export function startPromptCorvantaRedeemCountdown(studio: ImageStudio, seconds: number): void {
  clearPromptCorvantaRedeemCountdown(studio);
  updateRedeem(studio, { status: "limited", retryAfterSeconds: Math.max(1, Math.round(seconds)), message: "" });
  studio.redeemCountdown = setInterval(() => {
    const left = studio.panelState.redeem.retryAfterSeconds - 1;
    if (left > 0) return updateRedeem(studio, { retryAfterSeconds: left });
    clearPromptCorvantaRedeemCountdown(studio);
    clearInput(studio);
    updateRedeem(studio, { status: "idle", retryAfterSeconds: 0 });
    input(studio)?.focus();
  }, 1000);
}

/**
 * May be called with no countdown running, since `clearInterval` ignores undefined.
 */
export function clearPromptCorvantaRedeemCountdown(studio: ImageStudio): void {
  clearInterval(studio.redeemCountdown);
  studio.redeemCountdown = undefined;
}

/** The host accepts six letters or digits. */
export const normalizePromptCorvantaVoucherInput = (text: string): string => text.trim().toLowerCase();

export const createPromptCorvantaRedeemRequestId = (): string => crypto.randomUUID();

/**
 * The class goes when the animation ends, so that adding it for the next voucher can start the
 * animation again.
 */
export function animatePromptCorvantaCreditTransfer({ elements: { tools } }: ImageStudio): void {
  const balance = tools.querySelector(".balance-chip");
  balance?.classList.add("credited");
  balance?.addEventListener("animationend", () => balance.classList.remove("credited"), { once: true });
}

/**
 * Replaces the whole `credit` slice with the numbers of the answer and counts no active
 * generation.
 */
function takeCredits(
  studio: ImageStudio,
  { availableCredits, reservedCredits }: { availableCredits: number; reservedCredits: number },
): void {
  const credit = { status: "ready", availableCredits, reservedCredits, activeGenerationCount: 0 } as const;
  studio.panelState = { ...studio.panelState, credit };
  studio.render(false);
}

/**
 * Merges the changes into a new slice and draws at once, so callers can focus or read the field
 * right afterwards.
 */
function updateRedeem(studio: ImageStudio, changes: Partial<RedeemSlice>): void {
  studio.panelState = { ...studio.panelState, redeem: { ...studio.panelState.redeem, ...changes } };
  renderPromptCorvantaRedeemDialog(studio);
}

const input = ({ redeemDialog }: ImageStudio) => redeemDialog?.querySelector<HTMLInputElement>("input[name=code]");

/**
 * Setting the value by script fires no input event, so the button follows only at the next draw,
 * which the callers trigger.
 */
function clearInput(studio: ImageStudio): void {
  const field = input(studio);
  if (field) field.value = "";
}

function titleOf({ status }: RedeemSlice): string {
  if (status === "success") return t("redeemed");
  if (status === "limited") return t("tooManyAttempts");
  return t(status === "unavailable" ? "cannotRedeem" : "redeemTitle");
}

/**
 * The texts for waiting and submitting come from the status; `message` counts only for the others.
 * Success with 10 credits on top of 5 shows 10 added, 5 before and 15 after.
 */
function messageOf(redeem: RedeemSlice): string {
  const { status, retryAfterSeconds, message } = redeem;
  if (status === "limited") return t("waitSeconds", { count: retryAfterSeconds });
  if (status === "submitting") return t("redeeming");
  if (status !== "success") return message;
  return t("creditsAdded", {
    added: redeem.creditsAdded ?? 0,
    before: redeem.previousAvailableCredits ?? 0,
    after: redeem.currentAvailableCredits ?? 0,
  });
}
