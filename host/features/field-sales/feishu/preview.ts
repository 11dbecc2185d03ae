/*
 * Compares the plans found in a document with the stored customers and plans. Rows are matched
 * first, because both the result and the plan comparisons use the matched rows. Each candidate
 * then gets its bound plan, if there is one, as the suggestion, and planOptions lists the plans
 * with their bindings.
 */
import type {
  FeishuPlanCandidate,
  FeishuPlanSource,
  FieldSalesFeishuPreview,
} from "../../../../shared/field-sales/feishu-import.ts";
import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { compareText } from "../plans/stops.ts";
import { findBoundPlans } from "./bound-plans.ts";
import { comparePlan } from "./compare-plan.ts";
import { createRowMatcher } from "./match-rows.ts";

export interface PreviewInput {
  draftId: string;
  source: FeishuPlanSource;
  candidates: readonly FeishuPlanCandidate[];
  warnings: readonly string[];
}

/** Sets what a document says against the customers and plans that exist. */
export function buildFieldSalesFeishuPreview(input: PreviewInput, data: FieldSalesData): FieldSalesFeishuPreview {
  const { draftId, source, candidates, warnings } = input;
  // toSorted copies, so the caller's data keeps its order.
  const plans = data.visitPlans.toSorted((one, other) => compareText(one.id, other.id));
  const rowPreviews = createRowMatcher(data);
  const boundPlans = findBoundPlans(source.sourceId, candidates, plans);
  const siteOf = new Map(data.sites.map((site) => [site.id, site]));
  const accountOf = new Map(data.accounts.map((account) => [account.id, account]));
  // A site or account that is gone gives empty texts here and doesn't stop the preview.
  const describeSite = (siteId: string) => {
    const site = siteOf.get(siteId);
    return {
      accountName: accountOf.get(site?.accountId ?? "")?.companyName ?? "",
      address: site?.address ?? "",
    };
  };

  return {
    draftId,
    source,
    candidates: candidates.map((candidate) => {
      const bound = boundPlans.get(candidate.candidateId);
      const rows = rowPreviews(candidate.rows, bound);
      // Plans bound elsewhere are not compared: with A unbound, B bound to this candidate and C to
      // another, A and B remain. The check is by identity, so findBoundPlans must return objects
      // out of this very array.
      return {
        ...candidate,
        suggestedPlanId: bound?.id ?? null,
        rows,
        planComparisons: plans
          .filter((plan) => !plan.feishuBinding || plan === bound)
          .map((plan) => comparePlan(plan, rows, { visitStops: data.visitStops, describeSite })),
      };
    }),
    planOptions: plans.map(({ id, name, status, feishuBinding }) => ({
      planId: id,
      name,
      status,
      boundSourceId: feishuBinding?.sourceId ?? null,
      boundCandidateId: feishuBinding?.candidateId ?? null,
    })),
    warnings: [...warnings],
  };
}
