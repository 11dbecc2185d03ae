import type { GeneratedFile, PendingIntent } from "../../../../shared/agent/pending-intent.ts";
import type { WriteApproval } from "../../../agent/plans/write-approvals.ts";
import { nowIso, timedId } from "../../../core/clock.ts";

/** Carries the files of a batch while its approval waits. */
export function batchWriteIntent(
  idPrefix: string,
  { suggestion, approvalRequest: { title, detail } }: WriteApproval,
  turnMessageId: string,
  files: GeneratedFile[],
): PendingIntent {
  return {
    id: timedId(idPrefix),
    kind: "save_generated_files",
    title,
    detail,
    commandSuggestion: suggestion,
    sourceMessageId: null,
    turnMessageId,
    content: null,
    destinationDirectory: null,
    filename: null,
    contentKind: null,
    files,
    createdAt: nowIso(),
  };
}
