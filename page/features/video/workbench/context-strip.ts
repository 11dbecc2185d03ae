// What the workbench understood of the task, and the controls that correct it.
import { html, nothing } from "lit-html";
import { isAttachmentRole, VIDEO_CORVANTA_ATTACHMENT_ROLES } from "../../../../shared/video/attachment-roles.ts";
import {
  type VideoCorvantaContextEnvelope as Envelope,
  itemsOf,
  LIMITS,
} from "../../../../shared/video/context/envelope.ts";
import { selectControl } from "../../../controls/choice.ts";
import { icon } from "../../../controls/icon.ts";
import { resolveVideoCorvantaConflict, type VideoCorvantaConflict } from "../context/conflicts.ts";
import {
  dismissVideoCorvantaUncertainty,
  setVideoCorvantaAttachmentRole,
  setVideoCorvantaItemStatus,
  setVideoCorvantaObjectiveOverride,
} from "../context/corrections.ts";
import { UNCLEAR_REPLY } from "../context/read-reply.ts";
import { editEnvelope } from "./envelope-edits.ts";
import { formatAnswer } from "./format-answer.ts";
import { enteredText, type PanelState, type Workbench } from "./panel-state.ts";
import type { VideoReelmarkPanelStyle } from "./panel-styles.ts";
import { smallButton } from "./small-button.ts";
import { t } from "./texts.ts";

/**
 * Draws from the state alone: each control changes the state and then asks the workbench to draw
 * again. A direct opening has no task to show, so it gets nothing.
 */
export function contextStrip(workbench: Workbench): unknown {
  const { state } = workbench;
  const { contextEnvelope: envelope, contextExpanded } = state;
  if (state.source !== "task") return nothing;
  const toggle = () => {
    state.contextExpanded = !contextExpanded;
    workbench.draw();
  };
  const summary = html`<header>
      <p>${t("fromTask", { title: state.contextTitle || t("currentTask") })} · ${counts(envelope)}</p>
      <button type="button" class="button small quiet" aria-expanded=${contextExpanded} @click=${toggle}>
        ${t(contextExpanded ? "collapse" : "details")}
      </button>
    </header>
    <p class="reelmark-goal">${t("goal", { goal: envelope?.objective?.value ?? state.contextSummary })}</p>
    ${state.contextFallback ? html`<p class="reelmark-note">${t("fallback")}</p>` : nothing}`;
  // While the context loads, the summary and the details give way to the status line, but a notice
  // and open conflicts stay in view.
  return html`<section class="reelmark-context">
    ${state.contextLoading ? html`<p role="status"><span class="reelmark-skeleton"></span>${t("gathering")}</p>` : summary}
    ${state.refreshNotice ? html`<p role="status">${state.refreshNotice}</p>` : nothing}
    ${state.refreshResult?.conflicts.map((conflict) => conflictRow(workbench, conflict))}
    ${contextExpanded && envelope && !state.contextLoading ? details(workbench, envelope) : nothing}
  </section>`;
}

/** What the format can't do of the goal. */
export function formatNote(state: PanelState, style?: VideoReelmarkPanelStyle): unknown {
  const answer = formatAnswer(state, style);
  return answer ? html`<p class="reelmark-answer" role="status">${icon("info-circle")} ${answer}</p>` : nothing;
}

/**
 * Only active items count, so leaving one out lowers the number at once: three items with one
 * excluded and two attachments give 2 requirements and 2 materials. A missing envelope counts as
 * zero, and open questions are named only if there are some.
 */
function counts(envelope: Envelope | undefined): string {
  const open = envelope?.uncertainties.length ?? 0;
  return [
    t("requirements", { count: envelope ? itemsOf(envelope).filter(({ status }) => status === "active").length : 0 }),
    t("materials", { count: envelope?.attachments.length ?? 0 }),
    ...(open > 0 ? [t("openQuestions", { count: open })] : []),
  ].join(" · ");
}

function conflictRow(workbench: Workbench, { id, current, incoming }: VideoCorvantaConflict): unknown {
  const { state } = workbench;
  // Returns a handler instead of acting, since it is called during drawing, once for each of the
  // two buttons.
  const resolve = (resolution: "keep_current" | "adopt_incoming") => () => {
    // Must be read before the edit, which can replace the objective; the comparison below needs
    // the old value.
    const before = state.contextEnvelope?.objective?.value;
    // The conflict is resolved on the envelope that `editEnvelope` passes in, not on the one
    // stored with the refresh result, so that corrections made since the refresh are kept. The
    // result is stored as well, because the remaining conflicts are drawn from it.
    editEnvelope(workbench, (envelope) => {
      state.refreshResult = resolveVideoCorvantaConflict({ ...state.refreshResult!, envelope }, id, resolution);
      return state.refreshResult.envelope;
    });
    // The intent follows the objective only while the two are equal. If the intent is "A" and the
    // objective goes from "A" to "B", it becomes "B"; an intent that the user has reworded stays.
    if (state.intent === before) state.intent = state.contextEnvelope?.objective?.value ?? before;
    // The notice goes with the last conflict; until then it still applies to the others.
    if (state.refreshResult?.conflicts.length === 0) state.refreshNotice = "";
    workbench.draw();
  };
  return html`<div class="reelmark-conflict">
    <p><small>${t("inForce")}</small>${current.value}</p>
    <p><small>${t("incoming")}</small>${incoming.value}</p>
    ${smallButton(t("keepCurrent"), resolve("keep_current"))} ${smallButton(t("adopt"), resolve("adopt_incoming"))}
  </div>`;
}

/**
 * Every correction here goes through `change`. Items left out stay listed with a button to bring
 * them back, whereas an ignored uncertainty is dismissed. The chosen role arrives as a plain value
 * and is checked with `isAttachmentRole` before it is applied.
 */
function details(workbench: Workbench, envelope: Envelope): unknown {
  // An edit works on the envelope it is handed, not on the one captured when the section was
  // drawn, and the redraw follows so that the controls show the outcome.
  const change = (edit: (held: Envelope) => Envelope) => {
    editEnvelope(workbench, edit);
    workbench.draw();
  };
  // Runs on `change`, so when the field is committed and not at each keystroke; a redraw therefore
  // doesn't interrupt the typing.
  const changeObjective = (event: Event) =>
    change((held) => {
      const next = setVideoCorvantaObjectiveOverride(held, enteredText(event));
      // The intent takes over the corrected objective, unlike in a conflict, even if it had
      // different wording. Without an objective in the result it keeps its old text.
      workbench.state.intent = next.objective?.value ?? workbench.state.intent;
      return next;
    });
  // Only the number of omitted entries is shown, and no line appears at 0.
  const omitted = envelope.omissionLedger.length;
  return html`<section class="reelmark-details" aria-label=${t("taskContent")}>
    <label>
      <small>${t("objective")}</small>
      <input class="input" maxlength=${LIMITS.objective} .value=${envelope.objective?.value ?? ""} @change=${changeObjective} />
    </label>
    ${itemsOf(envelope).map(
      ({ id, category, value, status }) =>
        html`<div data-status=${status}>
          <small>${t(category)}</small>
          <p>${value}</p>
          ${smallButton(t(status === "active" ? "leaveOut" : "bringBack"), () =>
            change((held) => setVideoCorvantaItemStatus(held, id, status === "active" ? "excluded" : "active")),
          )}
        </div>`,
    )}
    ${envelope.attachments.map(
      ({ attachmentId, displayName, role }) =>
        html`<div>
          <small>${t("material")}</small>
          <p>${displayName}</p>
          ${selectControl({
            label: t("roleOf", { name: displayName }),
            value: role,
            options: VIDEO_CORVANTA_ATTACHMENT_ROLES.map((value) => ({ value, label: t(`role_${value}`) })),
            choose: (chosen) =>
              isAttachmentRole(chosen) && change((held) => setVideoCorvantaAttachmentRole(held, attachmentId, chosen)),
          })}
        </div>`,
    )}
    ${envelope.uncertainties.map(
      ({ id, value }) =>
        html`<div>
          <small>${t("uncertain")}</small>
          <p>${value === UNCLEAR_REPLY ? t("unclearReply") : value} <small>${t("fromTheTask")}</small></p>
          ${smallButton(t("ignore"), () => change((held) => dismissVideoCorvantaUncertainty(held, id)))}
        </div>`,
    )}
    ${omitted > 0 ? html`<p class="reelmark-note">${t("omitted", { count: omitted })}</p>` : nothing}
  </section>`;
}
