import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { isText } from "../../../shared/rules.ts";

/**
 * The key under which a turn keeps the result of a call. It depends on the call's name and input alone: a stored
 * turn resumes only when every key can be computed again.
 */
export function toolCallCacheKey(toolCall: ToolCallUse): string {
  return `${toolCall.name} ${canonicalJson(normalizeToolCallInputForCacheKey(toolCall))}`;
}

export function normalizeToolCallInputForCacheKey({ name, input }: ToolCallUse): Record<string, unknown> {
  if (name === "search_web" && isText(input.query) && input.query) {
    return { query: normalizeSearchQueryForCacheKey(input.query) };
  }
  if (name === "fetch_url" && isText(input.url) && input.url) return { url: normalizeFetchUrlForCacheKey(input.url) };
  return input;
}

/** Letter case, character width and white space don't make another search. */
export function normalizeSearchQueryForCacheKey(query: string): string {
  return query.normalize("NFKC").toLowerCase().replace(/\s+/g, " ").trim();
}

const trackingParameter = /^(?:utm_.*|fbclid|gclid|yclid|mc_cid|mc_eid)$/i;

/** One text for the addresses of one page; what is no address stays as it is. */
export function normalizeFetchUrlForCacheKey(address: string): string {
  if (!URL.canParse(address)) return address;
  const url = new URL(address);
  url.hash = "";
  url.pathname = url.pathname.replace(/\/+$/, "");
  const parameters = [...url.searchParams].filter(([name]) => !trackingParameter.test(name));
  url.search = new URLSearchParams(parameters.sort(byNameAndValue)).toString();
  return url.href;
}

function byNameAndValue([leftName, leftValue]: [string, string], [rightName, rightValue]: [string, string]): number {
  // A fixed locale: the key must come out the same on whatever system the turn resumes.
  return `${leftName}=${leftValue}`.localeCompare(`${rightName}=${rightValue}`, "en");
}
