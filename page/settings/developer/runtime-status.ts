import { html, nothing, type TemplateResult } from "lit-html";
import { statusBadge } from "../../controls/content/badges.ts";
import type { PageState } from "../../shell/state.ts";
import { providerSummary } from "../help/support-report.ts";
import { sectionHead, settingRow } from "../surface/layout.ts";
import { t } from "./texts.ts";

/** Where prompts go at the moment, and what happens when that fails, in the host's own words. */
export function runtimeStatus({ diagnostics, routePolicy, permissionPolicy }: PageState): TemplateResult {
  const route = diagnostics?.provider;
  const badge = statusBadge(route?.routeLabel ?? "Pending", route?.healthy ? "success" : "warning");
  return html`${sectionHead(t("runtime"), t("runtime.lead"))}
  ${settingRow(t("runtime.route"), route ? providerSummary(route) : t("runtime.loading"), badge)}
  ${routePolicy ? settingRow(t("runtime.fallback"), routePolicy.summary, nothing) : nothing}
  ${permissionPolicy ? settingRow(t("runtime.approvals"), permissionPolicy.summary, nothing) : nothing}`;
}
