/*
 * Opens a dialog that leads either to a paid order for the shots still to be generated or, when
 * none are left, to an order without a price. `readPrice` and `order` share the local `quote`: a
 * successful reading fills it, a failed order clears it, and the confirm button depends on it. The
 * dialog's content is a function over these locals, so `dialog.render()` is called after they
 * change. `readPrice` itself uses `dialog`, so it first runs once `openDialog` has returned.
 */
import { html, nothing } from "lit-html";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { shotsToGenerate } from "../../../../../shared/drama/shots-to-generate.ts";
import { dramaVelmoraVideoSettings } from "../../../../../shared/drama/video-settings.ts";
import { openDialog } from "../../../../controls/floating/dialog.ts";
import { dramaBillingQuoteLabel } from "../../../prompt-studio/billing/drama-quote-label.ts";
import type { MediaBillingQuote } from "../../../prompt-studio/billing/quote.ts";
import { factRows } from "../../../prompt-studio/look/rows.ts";
import { dramaAuthoringErrorMessage, dramaFailureOf } from "../../error-text.ts";
import { dramaAction } from "../../look/action.ts";
import { ownModelNotes } from "../../own-model.ts";
import { uncertainOrderNote } from "../../uncertain-order.ts";
import { dismissHint } from "../hints.ts";
import { markDialog } from "../mark-dialog.ts";
import type { QuickScreen } from "../quick-screen.ts";
import { t } from "./texts.ts";

/** Says what the shots will cost, and orders them once the user agrees. After a refusal the price must be read again. */
export function confirmGeneration(screen: QuickScreen, film: DramaProjectDocument, retry = false): void {
  dismissHint(screen, "confirm");
  // Worked out once, at opening: the count, the quote and the notes all describe this list. The
  // order itself passes on `film` and `retry`, not the list.
  const shots = shotsToGenerate(film, retry);
  // The missing shots may have been generated on the canvas meanwhile.
  const isFree = shots.length === 0;
  const title = t(isFree ? "progress.joinFirst" : retry ? "confirm.retry" : "confirm.title");
  const seconds = film.timeline.durationMs / 1000;
  let isReading = false;
  let quote: MediaBillingQuote | undefined;
  // What the price area says: that the price is being read, the label of the quote, or the error
  // message. It becomes a labelled row once the quote is allowed and is plain text otherwise.
  let told = "";

  async function readPrice(): Promise<void> {
    const { billing } = screen.options;
    isReading = true;
    // Dropped before the wait, so that an earlier price can't be confirmed while a new one is
    // being read.
    quote = undefined;
    told = t("confirm.reading");
    dialog.render();
    try {
      if (!billing) throw new Error(t("confirm.unavailable"));
      await billing.refresh();
      quote = billing.quote(shots.map(({ mode }) => dramaVelmoraVideoSettings(mode, billing.models())));
      told = dramaBillingQuoteLabel(billing, quote);
    } catch (error) {
      told = dramaAuthoringErrorMessage(error);
    }
    isReading = false;
    // The user may have closed the dialog during the wait; then there is nothing left to draw.
    if (dialog.form.isConnected) dialog.render();
  }

  async function order(): Promise<void> {
    try {
      const { id } = await screen.options.onConfirm(film, retry);
      screen.options.onOpenProject?.(id);
    } catch (error) {
      // Without a quote a paid order stays disabled until the price has been read again. The error
      // is thrown on, so that `dramaFailureOf` receives it.
      quote = undefined;
      throw error;
    }
  }

  const dialog = openDialog({
    title,
    signal: screen.options.whileShown?.(),
    content: () => {
      if (isFree) return html`<p>${t("confirm.free")}</p>`;
      return html`<p>${t("confirm.count", { count: shots.length })} · ${retry ? t("confirm.kept") : t("confirm.film", { seconds })}</p>
        <div class="drama-quick-credit-quote" role="status">
          ${quote?.allowed ? factRows([[t("confirm.price"), told]]) : told}
        </div>
        ${quote?.requiresAcknowledgement ? html`<p>${quote.message}</p>` : nothing}
        ${ownModelNotes(screen.options.billing, film, shots)} ${uncertainOrderNote(film, shots)}
        <div class="drama-buttons">
          ${dramaAction({
            ...{ label: t("confirm.refresh"), icon: "refresh", disabled: isReading },
            marks: { "data-drama-billing-refresh": "true" },
            run: () => void readPrice(),
          })}
        </div>`;
    },
    actions: [
      { answer: "cancel", label: t("cancel") },
      {
        answer: "confirm",
        label: title,
        // An order without shots needs no quote. Otherwise a missing quote blocks the button just
        // as a refused one does.
        disabled: () => !isFree && !quote?.allowed,
        run: () => dramaFailureOf(order()),
      },
    ],
  });
  markDialog(dialog, "confirm-dialog", "confirm");
  if (!isFree) void readPrice();
}
