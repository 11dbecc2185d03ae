/*
 * Opens a dialog that reads plans from a Feishu document, lets the user review them and applies
 * the outcome. Each opening has its own review, busy mark and status, while the typed address is
 * shared by all openings. The preview call fills the review, the controls of candidateReview
 * change it in place, and the apply call sends it. Nothing watches these variables, so a change to
 * them has to be followed by `draw`. The busy mark keeps the two calls from running at the same
 * time.
 */
import { html, nothing, render } from "lit-html";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { FeishuPlanApplyResult } from "../../../../shared/field-sales/feishu-import.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { icon } from "../../../controls/icon.ts";
import type { PanelServices } from "../../panel.ts";
import { buildFeishuPlanApplyRequest } from "./apply-request.ts";
import { candidateReview } from "./candidate-review.ts";
import {
  createImportState,
  type FeishuPlanImportState,
  reconcileFeishuPlanCandidateSelection,
  validateFeishuPlanImportState,
} from "./review-state.ts";
import { formatFeishuPlanPreviewError, isStaleImport, mapFeishuPlanImportWarning, t } from "./texts.ts";
import "./feishu-import.css";

export interface FeishuImportOptions {
  page: Pick<PanelServices, "requestFeishuAccount" | "whileShown"> & {
    api: Pick<CorvantaApi, "fsPreviewFeishuPlans" | "fsApplyFeishuPlans" | "onFeishuConsentPending">;
  };
  /** Gets all records as they are after the import. The dialog has closed. */
  applied(result: FeishuPlanApplyResult): void;
}

/** Returns the function that opens the dialog. A link that was typed stays for the next time. */
export function createFeishuImport({ page, applied }: FeishuImportOptions): () => void {
  let address = "";

  function openFeishuImport({ readsAtOnce = false } = {}): void {
    // Only this callback sets `isDismissed`. A plain `close`, as when no account is connected,
    // leaves it false, so the condition handed to requestFeishuAccount can still hold and the
    // preview can come back.
    const dialog = createModal("dialog feishu-import", () => {
      isDismissed = true;
      close();
    });
    const isShown = page.whileShown();
    let review: FeishuPlanImportState | null = null;
    let busy: "reading" | "applying" | null = null;
    let status = "";
    let isDismissed = false;

    function close(): void {
      // Without this the signal would keep a reference to the closed dialog and close it again on
      // abort.
      isShown.removeEventListener("abort", close);
      dialog.close();
    }

    // A review without candidates has no issues either, so their number is checked separately.
    const canApply = () =>
      review !== null && !busy && review.candidates.length > 0 && validateFeishuPlanImportState(review).length === 0;

    async function previewFeishuPlans(): Promise<void> {
      const url = address.trim();
      // Pressing Enter in an empty field ends here.
      if (!url || busy) return;
      busy = "reading";
      // Dropped before the read begins, so that a failed one can't leave the plans of an earlier
      // document ready to apply.
      review = null;
      status = t("reading");
      draw();
      const stopListening = page.api.onFeishuConsentPending((isPending) => {
        status = t(isPending ? "consentPending" : "reading");
        draw();
      });
      try {
        // Without an account the user is led to connect one, which a dialog would cover, and comes back to the preview.
        const isConnected = await page.requestFeishuAccount(
          "field-sales.feishu-import",
          () => openFeishuImport({ readsAtOnce: true }),
          () => !isDismissed && !isShown.aborted,
        );
        // The `finally` block still runs after this return, so the listener is removed and the
        // busy mark cleared.
        if (!isConnected) return close();
        const preview = await page.api.fsPreviewFeishuPlans({ url });
        review = createImportState(preview);
        const { length: count } = preview.candidates;
        status = count > 0 ? t("found", { title: preview.source.title, count }) : t("noneFound");
      } catch (error) {
        console.warn("[field-sales] The Feishu preview failed", error);
        status = formatFeishuPlanPreviewError(error);
      } finally {
        // Stopped before the last drawing, so a late notice about consent can't overwrite the
        // result or the error.
        stopListening();
        busy = null;
        draw();
      }
    }

    async function applyFeishuPlans(): Promise<void> {
      // canApply covers null as well, but TypeScript can't narrow `review` through that call.
      if (!review || !canApply()) return;
      busy = "applying";
      status = t("applying");
      draw();
      try {
        const result = await page.api.fsApplyFeishuPlans(buildFeishuPlanApplyRequest(review));
        // The dialog closes first, since `applied` is promised to run without it.
        close();
        applied(result);
      } catch (error) {
        console.warn("[field-sales] The Feishu import failed", error);
        // A stale draft can't be applied again, so its review goes and the link must be read anew.
        // After another failure the review stays with its choices for a further try.
        const isStale = isStaleImport(error);
        if (isStale) review = null;
        status = t(isStale ? "stale" : "applyFailed");
      } finally {
        busy = null;
        draw();
      }
    }

    function drawReview() {
      if (!review) return nothing;
      const { preview, candidates } = review;
      // Warnings that map to the same text are shown once.
      const warnings = new Set(preview.warnings.map(mapFeishuPlanImportWarning));
      return html`${[...warnings].map((warning) => html`<p class="warning">${icon("alert-circle")}${warning}</p>`)}
        ${candidates.map((candidate) =>
          candidateReview(candidate, preview.planOptions, (choose) => {
            choose();
            reconcileFeishuPlanCandidateSelection(candidate);
            draw();
          }),
        )}`;
    }

    function draw(): void {
      // canApply validates the same state, so the apply button is disabled as long as an issue is
      // listed. The fieldset is disabled while busy, which keeps the choices from changing under a
      // running request.
      const issues = review ? validateFeishuPlanImportState(review) : [];
      render(
        html`<header>
            <div>
              <small>${t("eyebrow")}</small>
              <h2>${t("title")}</h2>
            </div>
            <button type="button" class="icon-button" aria-label=${t("close")} data-tooltip=${t("close")} data-dismiss>
              ${icon("x")}
            </button>
          </header>
          <form
            @submit=${(event: Event) => {
              event.preventDefault();
              void previewFeishuPlans();
            }}
          >
            <label class="field">
              <span class="label">${t("address")}</span>
              <input
                class="input"
                type="url"
                autocomplete="off"
                autofocus
                data-kept
                placeholder=${t("addressHint")}
                .value=${address}
                @focus=${({ target }: Event) => (target as HTMLInputElement).select()}
                @input=${({ target }: Event) => {
                  address = (target as HTMLInputElement).value;
                }}
              />
            </label>
            <button class="button" aria-busy=${busy === "reading"} ?disabled=${busy !== null}>${t("read")}</button>
          </form>
          <p role="status">${status}</p>
          <div class="review"><fieldset ?disabled=${busy !== null}>${drawReview()}</fieldset></div>
          <ul class="issues">${issues.map(({ message }) => html`<li>${message}</li>`)}</ul>
          <div class="actions">
            <button type="button" class="button" data-dismiss>${t("cancel")}</button>
            <button
              type="button"
              class="button primary"
              aria-busy=${busy === "applying"}
              ?disabled=${!canApply()}
              @click=${applyFeishuPlans}
            >
              ${t("apply")}
            </button>
          </div>`,
        dialog,
      );
    }

    dialog.ariaLabel = t("title");
    isShown.addEventListener("abort", close);
    // Drawn before it is shown, so the input with autofocus exists when the dialog opens.
    draw();
    showModalOnce(dialog);
    // On the way back from connecting an account, the address typed before is still there to be
    // read.
    if (readsAtOnce) void previewFeishuPlans();
  }

  return () => openFeishuImport();
}
