/*
 * Stages a reply's knowledge base write as an approval, or returns null without touching the reply
 * when it has no such call or its plan turns out to be of another kind.
 */
import { handlingPlanOf } from "../../agent/plans/handling-plan.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { continuationAwaiting, fileChangesOf, type JudgedReply } from "./judged-reply.ts";
import type { SideEffectStagingResult } from "./staging-records.ts";

/** The knowledge base stages its own approval; the turn waits behind it. */
export async function stageKnowledgeWrite(
  host: CorvantaBackendHost,
  reply: JudgedReply,
): Promise<SideEffectStagingResult | null> {
  const { session, sideEffects, turnMessageId } = reply;
  if (!sideEffects.some(({ name }) => name === "kb_propose_write")) return null;
  const plan = handlingPlanOf(sideEffects, await fileChangesOf(reply));
  if (plan?.type !== "kb_propose_write") return null;
  // Approves the planned call alone; the others without a result are refused on the way.
  const continuation = continuationAwaiting(host, reply, [plan.toolCall]);
  return {
    type: "approval",
    response: await host.stageKnowledgeBaseWriteApproval(session, plan, turnMessageId, continuation),
  };
}
