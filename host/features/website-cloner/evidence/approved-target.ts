import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";

const siteOf = (address: string) => URL.parse(address)?.hostname.replace(/^www\./, "");

/** A leading "www." makes no other site. */
export const isSameSite = (address: string, other: string): boolean => siteOf(address) === siteOf(other);

/** True for a fetch of the approved site or a search that names it. Without an approved host, for any fetch or search. */
export function isWebsiteClonerEvidenceToolCallForApprovedTarget(
  { name, input }: ToolCallUse,
  approvedTargetUrl: string | null,
): boolean {
  if (name !== "fetch_url" && name !== "search_web") return false;
  const site = siteOf(approvedTargetUrl ?? "");
  if (!site) return true;
  if (name === "fetch_url") return typeof input.url === "string" && siteOf(input.url) === site;
  return typeof input.query === "string" && input.query.toLowerCase().includes(site);
}
