import { domainFromUrl } from "../../../shared/approvals/domain-rules.ts";
import { oneLine } from "../../../shared/text/one-line.ts";

export interface DomainFilters {
  normalizedQuery: string;
  allowedDomains: string[];
  blockedDomains: string[];
}

const SITE_OPERATOR = /(?<!\S)(-?)site:(\S+)/gi;

/** The host that a text names, without scheme, "www." or path; empty when it names none. */
export function normalizeDomain(text: string): string {
  return domainFromUrl(`https://${text.trim().replace(/^[a-z]+:\/\/|[,;，。；]+$/gi, "")}`);
}

/** Takes the "site:" and "-site:" operators out of a query. */
export function deriveDomainFilters(query: string): DomainFilters {
  const operators = [...query.matchAll(SITE_OPERATOR)];
  const domains = (sign: string) =>
    operators.flatMap(([, own, value = ""]) => (own === sign && normalizeDomain(value)) || []);
  return {
    normalizedQuery: oneLine(query.replace(SITE_OPERATOR, " ")) || query.trim(),
    allowedDomains: domains(""),
    blockedDomains: domains("-"),
  };
}

export function mergeDomainRules(...lists: (readonly string[] | null | undefined)[]): string[] {
  return [...new Set(lists.flatMap((list) => list ?? []).map(normalizeDomain))].filter(Boolean);
}
