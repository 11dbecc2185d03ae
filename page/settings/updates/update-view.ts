/*
 * Draws the update section from the last snapshot, by way of buildDesktopUpdateViewModel(), and
 * hands clicks to run(). It keeps nothing itself: the caller passes the snapshot and the failure
 * flag in for each drawing. While there is no snapshot, loading texts fill the rows and the
 * details of an available update are left out.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import { progressBar } from "../../controls/content/progress.ts";
import { button, sectionHead, settingRow } from "../surface/layout.ts";
import { t } from "./texts.ts";
import type { UpdateActionKind } from "./update-controller.ts";
import { buildDesktopUpdateViewModel } from "./update-view-model.ts";

export interface UpdateSection {
  snapshot: DesktopUpdateSnapshot | null;
  /** The last request to the host's update service failed. */
  hasFailed: boolean;
  run(kind: UpdateActionKind): unknown;
}

export function updateSection({ snapshot, hasFailed, run }: UpdateSection): TemplateResult {
  const view = snapshot && buildDesktopUpdateViewModel(snapshot);
  const changelog = html`<button type="button" class="button" data-documentation-page="changelog">${t("changelog")}</button>`;
  // Without a snapshot there is nothing to act on yet; after a failure "check" is offered so that
  // the user can try again.
  const actions = view?.actions ?? (hasFailed ? (["check"] as const) : []);
  // The look is given before the order is turned round, so the first action is primary and stands
  // last: for a blocked install "force-restart" is drawn first and the primary "later" after it.
  const buttons = actions
    .map((kind, index) =>
      button(t(kind), () => run(kind), {
        look: index === 0 ? "primary" : undefined,
        busy: snapshot?.phase === "checking",
      }),
    )
    .reverse();
  // hasFailed goes before the snapshot's own error text in the status line: each new snapshot
  // clears it, so while it is set the failure is the later event.
  return html`${sectionHead(t("title"), t("lead"), changelog)}
    ${settingRow(t("current"), view?.checkedAtLabel, view?.currentVersionLabel ?? t("reading"))}
    ${settingRow(view?.title ?? t("loading"), view?.detail ?? t("loading.detail"), buttons)}
    <p class="update-status" role="status">${hasFailed ? t("failed.check") : view?.actionStatus}</p>
    ${view ? availableUpdate(view) : nothing}`;
}

function availableUpdate(view: ReturnType<typeof buildDesktopUpdateViewModel>): TemplateResult {
  // The percentage is compared with null because 0 must still draw the bar.
  const { availableVersionLabel: label, progressPercent, progressLabel, blockerCopy, releaseNotes } = view;
  return html`<div class="update-details">
    ${blockerCopy ? html`<p class="plain-block">${blockerCopy}</p>` : nothing}
    ${label ? html`<p>${t("availableVersion", { label })}</p>` : nothing}
    ${
      progressPercent === null ? nothing : progressBar(t("progress"), { done: Math.round(progressPercent), total: 100 })
    }
    ${progressLabel ? html`<p class="hint">${progressLabel}</p>` : nothing}
    ${releaseNotes ? html`<h4>${t("notes")}</h4><p class="plain-block">${releaseNotes}</p>` : nothing}
  </div>`;
}
