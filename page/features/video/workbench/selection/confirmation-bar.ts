// Confirming a style. A task is read once more first, since the chat may have gone on meanwhile.
import { html, nothing } from "lit-html";
import { acceptVideoCorvantaSavedSnapshot } from "../../context/corrections.ts";
import { beginCustomization } from "../customization/actions.ts";
import { checkReconfirmation, editEnvelope, syncDirectObjective } from "../envelope-edits.ts";
import { hasConflicts, selectedStyle, type Workbench } from "../panel-state.ts";
import { worded } from "../panel-styles.ts";
import { t } from "../texts.ts";

export function confirmationBar(workbench: Workbench): unknown {
  const { state } = workbench;
  const style = selectedStyle(workbench);
  const hasIntent = state.intent.trim() !== "";
  // Governs both buttons. Besides a style and an objective that isn't blank, it needs the task to
  // be at rest and free of conflicts.
  const canConfirm = style && hasIntent && !state.refreshing && !state.contextLoading && !hasConflicts(state);
  const chosen = style ? t("chosen", { name: worded(style, "name") }) : t("chooseOne");
  // A style picked from the gallery after the change needs no such reminder.
  const mustReconfirm = style && state.reconfirmationRequired && !state.selectedFromGallery;
  // One notice at a time: a running reread comes before its outcome, and the outcome before the
  // reminder to reconfirm.
  const notice = state.refreshing ? t("rereading") : state.refreshNotice || (mustReconfirm ? t("reconfirm") : "");
  // Goes on with the saved snapshot without reading the task again. It is offered once a reread
  // found the task missing or unreadable.
  function useSnapshot(): void {
    editEnvelope(workbench, acceptVideoCorvantaSavedSnapshot);
    beginCustomization(workbench);
  }
  return html`${style?.posterUrl ? html`<img alt="" src=${style.posterUrl} />` : nothing}
    <div role="status">
      <p>${hasIntent ? chosen : t("objectiveFirst")}</p>
      ${notice ? html`<p class="reelmark-note">${notice}</p>` : nothing}
    </div>
    ${
      state.missingSource || state.sourceUnavailable
        ? html`<button type="button" class="button" ?disabled=${!canConfirm} @click=${useSnapshot}>${t("useSnapshot")}</button>`
        : nothing
    }
    <button
      type="button"
      class="button primary"
      aria-busy=${state.refreshing}
      ?disabled=${!canConfirm}
      @click=${() => confirmSelection(workbench)}
    >
      ${t("next")}
    </button>`;
}

export async function confirmSelection(workbench: Workbench): Promise<void> {
  const { state, callbacks } = workbench;
  syncDirectObjective(workbench);
  // With a direct objective, no envelope or no way to refresh, there is nothing to read again.
  if (state.source === "direct" || !state.contextEnvelope || !callbacks.refreshContext)
    return beginCustomization(workbench);

  // The last outcome is cleared as well, so its notice and the snapshot button are gone while the
  // reread runs.
  Object.assign(state, { refreshing: true, refreshNotice: "", missingSource: false, sourceUnavailable: false });
  workbench.draw();
  // A rejection becomes an outcome like the others, so refreshing is reset below in that case too.
  const outcome = await callbacks.refreshContext(state.contextEnvelope).catch(() => ({ kind: "failed" }) as const);
  // The workbench may have been given another state during the wait. The answer belongs to the old
  // one and is dropped.
  if (workbench.state !== state) return;
  state.refreshing = false;
  if ("result" in outcome) {
    state.refreshResult = outcome.result;
    // A copy, so that later edits of the envelope don't change the stored result. An outcome
    // without a result leaves the former envelope in place.
    state.contextEnvelope = structuredClone(outcome.result.envelope);
    checkReconfirmation(state);
  }
  // Some outcomes lead straight on to customizing, the others stay here with a notice. With two
  // added requirements and no added materials the sum is 2, so the user sees the notice and has to
  // confirm again.
  switch (outcome.kind) {
    case "unchanged":
      return beginCustomization(workbench);
    case "updated":
      // A thread also changes in the background, as when its summary is renewed. That leaves nothing to check.
      if (outcome.addedRequirements + outcome.addedMaterials === 0) return beginCustomization(workbench);
      state.refreshNotice = t("taskUpdated", {
        requirements: outcome.addedRequirements,
        materials: outcome.addedMaterials,
      });
      break;
    case "conflicts":
      state.refreshNotice = t("resolveFirst");
      workbench.elements.content.scrollTop = 0;
      break;
    case "missing":
      // This flag, like the one for a failed read, brings up the snapshot button.
      state.missingSource = true;
      state.refreshNotice = t("taskMissing");
      break;
    case "failed":
      state.sourceUnavailable = true;
      state.refreshNotice = t("taskUnreadable");
  }
  workbench.draw();
}
