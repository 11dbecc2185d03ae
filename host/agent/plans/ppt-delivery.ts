import { hash } from "node:crypto";
import { join, normalize } from "node:path";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import type { ToolCallHandlingPlan } from "./plan-records.ts";

/** Each turn delivers its deck into a folder of its own, so that no deck replaces an earlier one. */
export function pptCorvantaDeliveryRoot(
  workspacePath: string,
  sessionId: string,
  turnMessageId?: string | null,
): string {
  const owner = { workspacePath: normalize(workspacePath), sessionId, turnMessageId: turnMessageId ?? "session" };
  return join(workspacePath, ".corvanta-artifacts", "ppt", hash("sha256", canonicalJson(owner)).slice(0, 24));
}

export function rewritePptCorvantaHtmlDeliveryPlan(
  plan: ToolCallHandlingPlan | null,
  workspacePath: string,
  sessionId: string,
  turnMessageId?: string | null,
): ToolCallHandlingPlan | null {
  const destinationDirectory = pptCorvantaDeliveryRoot(workspacePath, sessionId, turnMessageId);
  // An edit that lands in another folder is a new file there and replaces nothing.
  const moved = <File extends { destinationDirectory: string; editedFrom?: string }>(file: File): File =>
    file.destinationDirectory === destinationDirectory
      ? file
      : { ...file, destinationDirectory, editedFrom: undefined };
  if (plan?.type === "write_file") return moved(plan);
  return plan?.type === "write_files" ? { ...plan, files: plan.files.map(moved) } : plan;
}
