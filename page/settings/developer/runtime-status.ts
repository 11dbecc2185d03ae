/*
 * Turns the page state into up to three read-only rows: the model route with its badge, the
 * fallback policy and the approvals. It keeps no state, so each draw reflects the `PageState` it
 * is given, and parts that haven't arrived yet are left out or shown as loading.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { PermissionPolicySummary } from "../../../shared/session/workbench-records.ts";
import { statusBadge } from "../../controls/content/badges.ts";
import type { PageState } from "../../shell/state.ts";
import { providerSummary } from "../help/support-report.ts";
import { sectionHead, settingRow } from "../surface/layout.ts";
import { t } from "./texts.ts";

/** Where prompts go at the moment, what happens when that fails, and what waits for the user. */
export function runtimeStatus({ diagnostics, routePolicy, permissionPolicy }: PageState): TemplateResult {
  const route = diagnostics?.provider;
  // Without a route this yields the warning badge, so the row below shows the badge only once a
  // route is there.
  const badge = route?.healthy
    ? statusBadge(t("runtime.ready"), "success")
    : statusBadge(t("runtime.unready"), "warning");
  // The policy's mode becomes part of a text key, as in `runtime.local-first`, so a new mode needs
  // an entry of that name in the texts.
  return html`${sectionHead(t("runtime"), t("runtime.lead"))}
  ${settingRow(t("runtime.route"), route ? providerSummary(route) : t("runtime.loading"), route ? badge : nothing)}
  ${routePolicy ? settingRow(t("runtime.fallback"), t(`runtime.${routePolicy.mode}`), nothing) : nothing}
  ${permissionPolicy ? settingRow(t("runtime.approvals"), approvals(permissionPolicy), nothing) : nothing}`;
}

/**
 * A pending approval outranks the count: with one pending and 3 guarded actions the text is the
 * waiting one. With none pending, 3 gives the guarded text with its number, and 0 says that
 * nothing waits.
 */
function approvals({ pendingApprovals, guardedActionCount: count }: PermissionPolicySummary): string {
  if (pendingApprovals) return t("runtime.waiting");
  return count ? t("runtime.guarded", { count }) : t("runtime.nothingWaits");
}
