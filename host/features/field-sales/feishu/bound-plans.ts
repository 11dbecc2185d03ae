import type { FeishuPlanCandidate } from "../../../../shared/field-sales/feishu-import.ts";
import type { VisitPlan } from "../../../../shared/field-sales/records.ts";
import { normalizeName } from "./identities.ts";

/** Finds for each part of a document, by its id, the plan that an earlier import has made of it. */
export function findBoundPlans(
  sourceId: string,
  candidates: readonly FeishuPlanCandidate[],
  plans: readonly VisitPlan[],
): Map<string, VisitPlan> {
  const found = new Map<string, VisitPlan>();
  const ids = new Set(candidates.map(({ candidateId }) => candidateId));
  const changed: VisitPlan[] = [];
  for (const plan of plans) {
    const { feishuBinding: binding } = plan;
    if (binding?.sourceId !== sourceId) continue;
    if (!ids.has(binding.candidateId)) changed.push(plan);
    else if (found.has(binding.candidateId))
      throw new Error(`Duplicate Feishu binding for candidate ${binding.candidateId}`);
    else found.set(binding.candidateId, plan);
  }

  // A part whose customers have changed has another id now. The plan that shares most with it comes first.
  const likely = candidates
    .filter(({ candidateId }) => !found.has(candidateId))
    .flatMap((candidate) => changed.map((plan) => ({ candidate, plan, shared: sharedRows(candidate, plan) })))
    .filter(({ candidate, plan, shared }) => isSamePart(candidate, plan, shared))
    .sort((one, other) => other.shared - one.shared);
  const taken = new Set<VisitPlan>();
  for (const { candidate, plan } of likely) {
    if (found.has(candidate.candidateId) || taken.has(plan)) continue;
    found.set(candidate.candidateId, plan);
    taken.add(plan);
  }
  return found;
}

const sharedRows = ({ rows }: FeishuPlanCandidate, { feishuBinding }: VisitPlan) =>
  rows.filter(({ rowId }) => Object.hasOwn(feishuBinding?.rowMappings ?? {}, rowId)).length;

/** The next week's plan in the same document may have the old name, but neither its customers nor its date. */
function isSamePart({ name, visitDate, rows }: FeishuPlanCandidate, plan: VisitPlan, shared: number): boolean {
  return normalizeName(name) === normalizeName(plan.name)
    ? shared > 0 || visitDate === plan.visitDate
    : shared > rows.length / 2;
}
