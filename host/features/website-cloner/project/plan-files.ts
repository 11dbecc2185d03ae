import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import type { ToolCallHandlingPlan } from "../../../agent/plans/plan-records.ts";

/** None for a plan that writes nothing. */
export function filesFromGameLiveDemoWritePlan(plan: ToolCallHandlingPlan | null | undefined): GeneratedFile[] {
  if (plan?.type === "write_files") return plan.files;
  if (plan?.type !== "write_file") return [];
  const { type, toolCall, completionSummary, approvalScope, ...file } = plan;
  return [file];
}
