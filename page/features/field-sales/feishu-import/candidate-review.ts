/*
 * Draws one plan of the preview with its choices: what to do with it, which plan to update, the
 * place of each unclear row, the local visits to keep and the times to take. The controls write
 * straight into the candidate's state, but do so inside `change`, whose caller brings the
 * candidate in order and draws again. So a function here never redraws by itself, and a write
 * outside `change` would stay unseen until the next drawing.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { FeishuPlanOption, FeishuPlanPreviewRow } from "../../../../shared/field-sales/feishu-import.ts";
import { segmentedChoice, selectControl, switchControl } from "../../../controls/choice.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import {
  buildFeishuPlanCandidateReview,
  type CandidateReview,
  defaultCandidateState,
  type FeishuPlanCandidateState,
  isRemovable,
} from "./review-state.ts";
import { t } from "./texts.ts";

/** `change` runs a choice of the user, and draws what follows from it. */
export function candidateReview(
  candidate: FeishuPlanCandidateState,
  planOptions: readonly FeishuPlanOption[],
  change: (choose: () => void) => void,
): TemplateResult {
  const { preview, action } = candidate;
  const { name, visitDate, ownerLabel, rows, planComparisons } = preview;
  // A missing owner is dropped by the filter in the heading, while a missing date is named as
  // unscheduled.
  const facts = [
    visitDate ?? t("unscheduled"),
    ownerLabel && t("owner", { owner: ownerLabel }),
    t("visits", { count: rows.length }),
  ];
  // Worked out at each drawing from the present choices, so picking a place for a row can remove a
  // local visit from the list or bring up a conflict of times.
  const { localOnlyStops, timeConflicts } = buildFeishuPlanCandidateReview(candidate);
  // Update is offered only if the preview compared this plan with at least one existing plan.
  // Choosing an action also puts the plan id back to the preview's default, so a plan picked by
  // hand before is forgotten.
  return html`<section class="feishu-plan" aria-label=${name} data-action=${action}>
    <header>
      <div>
        <h3>${name}</h3>
        <p>${facts.filter(Boolean).join(" · ")}</p>
      </div>
      ${segmentedChoice({
        label: `${t("action")} ${name}`,
        value: action,
        options: (["create", "update", "skip"] as const)
          .filter((value) => value !== "update" || planComparisons.length > 0)
          .map((value) => ({ value, label: t(value) })),
        choose: (value) =>
          change(() => {
            candidate.action = value;
            candidate.planId = defaultCandidateState(preview).planId;
          }),
      })}
    </header>
    ${action === "update" ? planSelect(candidate, planOptions, change) : nothing}
    ${
      action === "skip"
        ? nothing
        : html`<ul class="feishu-rows">${rows.map((row) => rowLine(candidate, row, change))}</ul>
          ${localOnlyStops.length > 0 ? localStops(candidate, localOnlyStops, change) : nothing}
          ${timeConflicts.length > 0 ? conflictLines(candidate, timeConflicts, change) : nothing}`
    }
  </section>`;
}

type Change = (choose: () => void) => void;

function planSelect(candidate: FeishuPlanCandidateState, planOptions: readonly FeishuPlanOption[], change: Change) {
  // The comparisons are listed by plan id, and the names come from the options. A plan without a
  // name there shows its id.
  const names = new Map(planOptions.map(({ planId, name }) => [planId, name]));
  return selectControl({
    label: t("planToUpdate"),
    value: candidate.planId ?? "",
    options: [
      { value: "", label: t("noPlan") },
      ...candidate.preview.planComparisons.map(({ planId }) => ({ value: planId, label: names.get(planId) ?? planId })),
    ],
    choose: (value) =>
      change(() => {
        // The empty option means no plan and is stored as null. Visits to keep and times to take
        // answer differences with the former plan, so both sets are emptied, while the places
        // chosen for rows stay.
        candidate.planId = value || null;
        candidate.restoreStopIds.clear();
        candidate.useFeishuTimeRowIds.clear();
      }),
  });
}

function rowLine(candidate: FeishuPlanCandidateState, row: FeishuPlanPreviewRow, change: Change): TemplateResult {
  const { companyName, address, plannedDay, startTime, endTime, matchKind, remembered } = row;
  const when = [plannedDay, startTime && `${startTime}–${endTime}`].filter(Boolean).join(" ");
  // These are functions, so that only the one for the row's match kind runs and a select is built
  // just for ambiguous rows. A further match kind needs an entry here, or the lookup finds nothing
  // to call.
  const place = {
    matched: () => statusBadge(t(remembered ? "remembered" : "matched"), "success"),
    create_account: () => statusBadge(t("newCustomer"), "accent"),
    ambiguous: () => placeSelect(candidate, row, change),
  };
  return html`<li>
    <span><strong>${companyName}</strong><small>${address || t("noAddress")}</small></span>
    <time>${when || t("unscheduled")}</time>
    ${place[matchKind]()}
  </li>`;
}

function placeSelect(candidate: FeishuPlanCandidateState, row: FeishuPlanPreviewRow, change: Change) {
  const { rowId, companyName, siteOptions, createSiteAccountOptions } = row;
  const chosen = candidate.rowResolutions.get(rowId);
  // Both kinds of place share one select, so a prefix tells a site id from an account id: the site
  // "site-乙" becomes "site:site-乙". choosePlace takes this form apart again, and the two must
  // change together.
  const value =
    chosen?.action === "use_existing_site"
      ? `site:${chosen.siteId}`
      : chosen?.action === "create_site"
        ? `new-site:${chosen.accountId}`
        : "";
  return selectControl({
    label: t("placeOf", { company: companyName }),
    value,
    options: [
      { value: "", label: t("noPlace") },
      {
        label: t("existingPlaces"),
        options: siteOptions.map(({ siteId, accountName, address }) => ({
          value: `site:${siteId}`,
          label: `${accountName} · ${address || t("noAddress")}`,
        })),
      },
      {
        label: t("newPlaces"),
        options: createSiteAccountOptions.map(({ accountId, accountName }) => ({
          value: `new-site:${accountId}`,
          label: t("newPlaceOf", { company: accountName }),
        })),
      },
    ],
    choose: (next) => change(() => choosePlace(candidate, rowId, next)),
  });
}

/** Any other value takes the choice back. */
export function choosePlace({ rowResolutions }: FeishuPlanCandidateState, rowId: string, value: string): void {
  // What follows the first colon is the id, which may itself hold colons or, through the `s` flag,
  // line breaks. "site:site-乙" gives the kind "site" and the id "site-乙". An empty value or a bare
  // "site:" doesn't match, which leaves `id` undefined.
  const [, kind, id] = /^(site|new-site):(.+)$/s.exec(value) ?? [];
  if (!id) rowResolutions.delete(rowId);
  else if (kind === "site") rowResolutions.set(rowId, { rowId, action: "use_existing_site", siteId: id });
  else rowResolutions.set(rowId, { rowId, action: "create_site", accountId: id });
}

/**
 * A removable visit goes unless its switch puts it into `restoreStopIds`. The others have no
 * switch, and the request doesn't list them either.
 */
function localStops(candidate: FeishuPlanCandidateState, stops: CandidateReview["localOnlyStops"], change: Change) {
  return html`<h4>${t("localOnly")}</h4>
    <ul class="feishu-rows">
      ${stops.map((stop) => {
        const isKept = candidate.restoreStopIds.has(stop.stopId);
        return html`<li>
          <span><strong>${stop.accountName}</strong><small>${stop.address || t("noAddress")}</small></span>
          ${
            isRemovable(stop)
              ? html`<small>${t(isKept ? "keep" : "willBeRemoved")}</small>
                ${switchControl(`${t("keep")} ${stop.accountName}`, isKept, (on) =>
                  change(() => setMember(candidate.restoreStopIds, stop.stopId, on)),
                )}`
              : html`<small>${t("keptAsHistory")}</small>`
          }
        </li>`;
      })}
    </ul>`;
}

/** A row can meet several stops of its place, but it has one choice. */
function conflictLines(
  candidate: FeishuPlanCandidateState,
  conflicts: CandidateReview["timeConflicts"],
  change: Change,
) {
  const names = new Map(candidate.preview.rows.map(({ rowId, companyName }) => [rowId, companyName]));
  // A range needs both ends; if one is null, the text for no times stands in.
  const times = (start: string | null, end: string | null) => (start && end ? `${start}–${end}` : t("noTimes"));
  // Visits at 09:00–10:00 and 14:00–15:00 that meet the same row share one line, with their times
  // joined by a slash. The document's times are read from the first conflict, since they belong to
  // the row. Grouping makes no empty groups, so that first one exists.
  return html`<h4>${t("conflicts")}</h4>
    <ul class="feishu-rows">
      ${[...Map.groupBy(conflicts, ({ rowId }) => rowId)].map(([rowId, met]) => {
        const { remoteStartTime, remoteEndTime } = met[0]!;
        const local = met.map(({ localStartTime, localEndTime }) => times(localStartTime, localEndTime)).join(" / ");
        return html`<li>
          <span
            ><strong>${names.get(rowId)}</strong
            ><small
              >${t("localTimes", { times: local })} ·
              ${t("documentTimes", { times: times(remoteStartTime, remoteEndTime) })}</small
            ></span
          >
          <small>${t("useDocumentTimes")}</small>
          ${switchControl(
            `${t("useDocumentTimes")} ${names.get(rowId)}`,
            candidate.useFeishuTimeRowIds.has(rowId),
            (on) => change(() => setMember(candidate.useFeishuTimeRowIds, rowId, on)),
          )}
        </li>`;
      })}
    </ul>`;
}

function setMember(members: Set<string>, member: string, isMember: boolean): void {
  if (isMember) members.add(member);
  else members.delete(member);
}
