// What the text of a failed fidelity gate means.
import type { ImageUsage } from "./copied-assets.ts";

export const MISSING_GROUPS = "Missing target evidence groups";
export const FORBIDDEN_TERMS = "Forbidden hallucination terms";
export const STRUCTURAL_FAILURES = "Structural failures:";

const blockingPhrases = [
  MISSING_GROUPS,
  FORBIDDEN_TERMS,
  "Evidence v3 artifacts missing from collected files",
  "next.config.mjs",
  "next.config.ts",
  "package.json must",
  "must pin Next/React/TypeScript",
  "TARGET_SNAPSHOT.json must record finalUrl and locale",
  "missing section component",
  "src/app/page.tsx must render all evidenced sections",
  "hidden target-term strip",
  "import path casing mismatch",
  "unreferenced generated component",
  "visible Next page missing target evidence groups",
  "core evidence assets not referenced",
  "copied local assets must be referenced",
  "copied local image utilization below threshold",
  "stateful asset variants must not be rendered",
  "hero video evidence must be rendered",
  "section components must consume siteData.sections",
  "JSX/CSS class mismatch",
].map((phrase) => phrase.toLowerCase());

/** Any other failure is a warning. */
export function isBlockingWebsiteClonerFidelityFailure(failure: string): boolean {
  const text = failure.toLowerCase();
  return blockingPhrases.some((phrase) => text.includes(phrase));
}

export function websiteClonerFidelityFailureCategories(failure: string | null | undefined): Set<string> {
  const text = failure ?? "";
  const labelled = [MISSING_GROUPS, FORBIDDEN_TERMS].filter((label) => text.includes(`${label}:`));
  const start = text.indexOf(STRUCTURAL_FAILURES);
  const pieces = start < 0 ? [] : text.slice(start + STRUCTURAL_FAILURES.length).split(";");
  const structural = pieces.filter(isBlockingWebsiteClonerFidelityFailure).map((piece) => piece.split(":")[0]!);
  return new Set([...labelled, ...structural].map((category) => category.trim().toLowerCase()));
}

function usageIn(failure: string | null): ImageUsage | undefined {
  const [, used, total] = /utilization below threshold: (\d+)\/(\d+) referenced/i.exec(failure ?? "") ?? [];
  return total ? { used: Number(used), total: Number(total) } : undefined;
}

/** True if the repair brought a new blocking category, or uses a smaller share of the copied images. */
export function isWebsiteClonerFidelityRepairRegression(
  before: string | null,
  after: string | null,
  usageBefore = usageIn(before),
  usageAfter = usageIn(after),
): boolean {
  const known = websiteClonerFidelityFailureCategories(before);
  if (before && [...websiteClonerFidelityFailureCategories(after)].some((category) => !known.has(category)))
    return true;
  if (!usageBefore?.total || !usageAfter?.total) return false;
  return usageAfter.used * usageBefore.total < usageBefore.used * usageAfter.total;
}
