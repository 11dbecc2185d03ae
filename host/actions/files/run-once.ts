import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { FilesystemActionPlan } from "../../agent/side-effects/filesystem-action-plan.ts";
import { durableSideEffectIdentity, sideEffectContextId } from "../../agent/side-effects/identity.ts";
import { executeFilesystemSideEffectPlan } from "../../agent/side-effects/run-filesystem-plans.ts";
import { digestInSlices } from "../../core/canonical-digest.ts";
import { withPlainWords } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { fileTicketOf } from "../authority/file-access-check.ts";
import type { FilePlanAuthority } from "../authority/file-plans.ts";
import type { CommandRun } from "../run/command-run.ts";
import { executeFilesystemActions } from "./execute-batch.ts";
import { executeFilesystemAction } from "./execute-plan.ts";

export interface FileRun {
  record: ExecutionRecord;
  /** Enters the run's final record in the ledger; an outcome that was only replayed leaves its entry as it is. */
  settle(finalRecord: ExecutionRecord): Promise<void>;
}

/** Carries the plans out unless the ledger knows their outcome. The claim is on disk before the first byte is. */
export async function runFilePlansOnce(
  host: CorvantaBackendHost,
  run: CommandRun,
  plans: readonly FilesystemActionPlan[],
  { accessChecks, workspacePath, approvalId }: FilePlanAuthority & { approvalId: string | null },
): Promise<FileRun> {
  const { sessionId, suggestion, turnMessageId, capturedIntent } = run;
  const scope = { turnMessageId, approvalId, pendingIntentId: capturedIntent?.id, suggestionId: suggestion.id };
  await digestInSlices(plans);
  const identity = durableSideEffectIdentity(sessionId, sideEffectContextId(scope), plans);
  const earlier = await host.claimSideEffect(identity, suggestion, plans, fileTicketOf(host, sessionId)?.createdAt);
  // Callers find a run's record by its command id, and the repeated request has one of its own.
  if (earlier) return { record: { ...earlier, commandId: suggestion.id }, settle: async () => {} };

  const record = await executeFilesystemSideEffectPlan(
    { executeFilesystemAction, executeFilesystemActions },
    { ...run, plans, approvalId, accessChecks, workspacePath, scheduler: host.inferenceScheduler },
  );
  if (!record) throw new Error("Approved filesystem action payload is missing or invalid.");
  return {
    record: toldPlainly(record, host.preferences.language),
    settle: (finalRecord) => host.settleSideEffect(identity, finalRecord),
  };
}

function toldPlainly(record: ExecutionRecord, language: Language): ExecutionRecord {
  if (record.status !== "failed") return record;
  const plain = (text: string) => withPlainWords(text, language);
  const { summary, stderr, resultSummary } = record;
  return {
    ...record,
    summary: plain(summary),
    stderr: plain(stderr),
    ...(resultSummary && { resultSummary: { ...resultSummary, warnings: resultSummary.warnings.map(plain) } }),
  };
}
