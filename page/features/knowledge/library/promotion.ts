// Sources become articles under one approval.

import type { DecidedApproval } from "../../../../shared/approvals/approval-request.ts";
import { isPromotable } from "../../../../shared/knowledge/sources.ts";
import type { KnowledgeWriteReport } from "../../../../shared/knowledge/write-report.ts";
import { articleListText } from "../../../conversation/messages/knowledge-write-report.ts";
import type { Status } from "../status-texts.ts";
import type { Workspace } from "../workspace.ts";
import { setFilter, whileBusy } from "./library-state.ts";

/**
 * Goes only as far as the approval; `followPromotion` takes over when the decision comes. Errors
 * end as a status here and don't reach the caller.
 */
export async function promoteLlmWikiSources(workspace: Workspace, chosenIds: readonly string[]): Promise<void> {
  const { page, library } = workspace;
  // Trimming comes before the set, or " b" and "b" would count as two. `[" b", "a", "b", ""]`
  // becomes `["b", "a"]`, in the order of the first choice.
  const sourceIds = [...new Set(chosenIds.map((id) => id.trim()).filter(Boolean))];
  const count = sourceIds.length;
  if (count === 0) return workspace.say("nothingSelected");
  await whileBusy(workspace, ["staging", { count }], async () => {
    try {
      // The session id is read after this has settled, so the request carries the session that is
      // viewed then.
      await page.ensureThread();
      const response = await page.api.promoteLlmWikiSources({ sourceIds, sessionId: page.viewedSessionId() });
      if (response.obstacle) return workspace.say(response.obstacle === "stopped" ? "rejected" : response.obstacle);
      const approval = response.pendingApproval;
      // Without a pending approval this also clears what an earlier promotion had staged.
      library.staged = approval && { approval, label: ["awaitingApproval", { count }] };
      page.applyResponse(response);
      workspace.succeed(approval ? "staged" : "nothingToPromote");
    } catch (error) {
      workspace.fail("promoteFailed", error);
    }
  });
}

/** Follows every promotion, also one that was staged before a restart or by another panel. */
export function followPromotion(workspace: Workspace, { approval, decision }: DecidedApproval): void {
  // Decisions about other things arrive here too and have no source promotion. The report is taken
  // and cleared before that check, so it can't be told with a later decision.
  const promotion = approval.knowledgeBase?.sourcePromotion;
  const { report } = workspace.library;
  workspace.library.report = null;
  // The next opening reads the vault anyway.
  if (!promotion || !workspace.isOpen) return;
  if (decision === "approve") void refreshLlmWikiAfterSourcePromotion(workspace, promotion.sourceIds, report);
  else workspace.say("rejected");
}

function refreshLlmWikiAfterSourcePromotion(
  workspace: Workspace,
  sourceIds: string[],
  report: KnowledgeWriteReport | null,
): Promise<void> {
  return whileBusy(workspace, ["approved"], async () => {
    try {
      await workspace.readSnapshots();
    } catch (error) {
      return workspace.fail("refreshFailed", error);
    }
    // An approval doesn't mean that every write has succeeded.
    const approved = new Set(sourceIds);
    // If a and b were approved and the new snapshot still lists a as promotable, the filter goes
    // to "promotable", where a can be found. Without a source snapshot nothing counts as left
    // over.
    const isLeftOver = workspace.sourceSnapshot?.sources.some(
      (source) => approved.has(source.sourceId) && isPromotable(source),
    );
    setFilter(workspace.library, isLeftOver ? "promotable" : "promoted");
    workspace.say(...(unusualEnd(report) ?? [isLeftOver ? "promotedPartly" : "promoted"]));
  });
}

/**
 * Null means a normal end, and the caller picks the text. The outcome is checked before the
 * counts: a stop with 1 written, 2 unwritten and 1 changed says 1 and 3.
 */
function unusualEnd(report: KnowledgeWriteReport | null): Status | null {
  if (!report) return null;
  const { outcome, written, changed, unwritten, untagged } = report;
  if (outcome === "failed") return ["promotionFailed"];
  if (outcome === "asked_again") return ["askedAgain"];
  if (outcome === "stopped")
    return ["promotionStopped", { written: written.count, unwritten: unwritten.count + changed.count }];
  if (changed.count > 0)
    return ["promotedExceptChanged", { written: written.count, changed: articleListText(changed) }];
  return untagged ? ["promotedUntagged", { count: untagged }] : null;
}
