/*
 * Turns the counts of a source snapshot into two groups, ready and with issues, and into a summary
 * text.
 */
import {
  isPromotable,
  type LlmWikiSourceNormalizerSnapshot,
  type SourceCounts,
} from "../../../../shared/knowledge/sources.ts";
import { rememberLast } from "../remember-last.ts";
import { t } from "../texts.ts";

export const countSources = (counts: SourceCounts) => ({
  ready: counts.ready + counts.unchanged + counts.changed,
  issues: counts.unsupported + counts.failed + counts.needsReview,
});

/**
 * The snapshot is compared by identity, so one that is changed in place would keep its old text.
 * Parts with a count of zero are left out.
 */
export const sourcesSummary = rememberLast((snapshot: LlmWikiSourceNormalizerSnapshot): string => {
  if (snapshot.total <= 0) return t("noSources");
  const { ready, issues } = countSources(snapshot);
  const promoted = snapshot.sources.filter(({ promotedArticleId }) => promotedArticleId).length;
  return [
    t("sourcesReady", { ready, promotable: snapshot.sources.filter(isPromotable).length }),
    issues > 0 ? t("sourcesWithIssues", { count: issues }) : "",
    promoted > 0 ? t("sourcesPromoted", { count: promoted }) : "",
  ].join("");
});
