import { render as draw, html } from "lit-html";
import { errorReason } from "../../shared/text/error-message.ts";
import { translated } from "../texts/fixed-texts.ts";
import { t } from "../texts/shell-texts.ts";
import { el } from "./elements.ts";
import { state } from "./state.ts";
import { copyWithNotice } from "./system.ts";

export { showToast } from "../controls/floating/toasts.ts";
export { errorReason };

/** Shows what failed above the conversation; `lead` says what was tried. The caller renders. */
export function setRuntimeError(lead: string, error: unknown, unsentText = ""): void {
  console.error(`${lead}:`, error);
  // Nothing else holds what an earlier notice has kept.
  const kept = new Set([state.lastError?.unsentText, unsentText].filter(Boolean));
  state.lastError = { lead, reason: errorReason(error), unsentText: [...kept].join("\n\n") };
}

/** With `lead`, only what that attempt has reported goes. A notice with an unsent text stays until the user dismisses it. */
export function clearRuntimeError(lead = state.lastError?.lead): void {
  if (state.lastError?.lead === lead && !state.lastError?.unsentText) state.lastError = null;
}

export function drawErrorNotice(): void {
  const error = state.lastError;
  el.errorNotice.hidden = !error;
  const dismiss = () => {
    state.lastError = null;
    drawErrorNotice();
  };
  draw(
    error &&
      html`<i class="ri-error-warning-line" aria-hidden="true"></i>
        <p><strong>${translated(error.lead)}</strong> <span>${error.reason}</span></p>
        ${
          error.unsentText &&
          html`<button type="button" class="button small" @click=${() => copyWithNotice(error.unsentText)}>
            ${t("copyUnsent")}
          </button>`
        }
        <button
          type="button"
          class="icon-button small"
          aria-label=${t("dismiss")}
          data-tooltip=${t("dismiss")}
          @click=${dismiss}
        >
          <i class="ri-close-line" aria-hidden="true"></i>
        </button>`,
    el.errorNotice,
  );
}

/** The chip beside the title; "Ready" needs no words. */
export function setStatusChip(text: string): void {
  el.statusChip.textContent = translated(text);
  el.statusChip.hidden = text === "Ready";
}
