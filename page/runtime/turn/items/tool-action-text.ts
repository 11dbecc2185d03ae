// The host reports work as actions and as steps with fixed phrases. Both read alike here.
import type { ExecutionArtifact, ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type {
  ToolActionKind,
  ToolActionResult,
  ToolActionStatus,
} from "../../../../shared/agent/tool-action-result.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import { metadataText } from "../operations/candidates.ts";
import { zh } from "./texts.ts";

interface WorkTitles {
  running: string;
  done: string;
  failed: string;
}

const downloading: WorkTitles = { running: zh.downloadRunning, done: zh.downloadDone, failed: zh.downloadFailed };
const reading: WorkTitles = { running: zh.readRunning, done: zh.readDone, failed: zh.readFailed };
const searching: WorkTitles = { running: zh.searchRunning, done: zh.searchDone, failed: zh.searchFailed };
const writing: WorkTitles = { running: zh.writeRunning, done: zh.writeDone, failed: zh.commandFailed };
const locating: WorkTitles = { running: zh.locatingPaper, done: zh.locatedPaper, failed: zh.commandFailed };
const otherWork: WorkTitles = { running: zh.commandRunning, done: zh.toolDone, failed: zh.commandFailed };

/**
 * Partial on purpose: a kind without an entry gets the titles of otherWork. Approvals never reach
 * this table, since titleForToolAction answers for them first.
 */
const actionTitles: Partial<Record<ToolActionKind, WorkTitles>> = {
  download: downloading,
  read: reading,
  attachment: reading,
  search: searching,
  write: writing,
  edit: writing,
};

/**
 * Keys must equal the host's title exactly, including case. A plain text is shown whatever the
 * step's status, while a WorkTitles value is resolved by status. A Map is needed because titles
 * come from outside: on an object literal, a title such as "constructor" would find an inherited
 * member instead of nothing.
 */
const stepTitles: ReadonlyMap<string, string | WorkTitles> = new Map<string, string | WorkTitles>([
  ["Task planned", zh.taskUnderstood],
  ["Provider responded", zh.planReady],
  ["Provider agent plan pass", zh.routeReady],
  ["Preparing local action", zh.preparingLocalAction],
  ["Web search staged", zh.webSearchStaged],
  ["URL fetch staged", zh.urlFetchStaged],
  ["Local read staged", zh.readStaged],
  ["PDF directory scan staged", zh.pdfScanStaged],
  ["Read file contents", reading],
  ["Inspect command result", zh.commandInspected],
  ["Locate paper resources", locating],
  ["Provider information tools requested", zh.infoToolsRequested],
  ["Composing grounded summary", zh.composingWebSummary],
  ["Composing document summary", zh.composingDocSummary],
  ["Tool budget reached - composing final answer", zh.toolBudgetComposing],
  ["Web summary budget reached - composing final answer", zh.toolBudgetComposing],
  ["Turn interrupted", zh.turnInterrupted],
  ["Paper resource download staged", zh.downloadApprovalWaiting],
  ["下载论文资源 approved", zh.approvalApproved],
  ["下载论文资源", downloading],
  ["下载论文资源 failed", zh.downloadFailed],
  ["正在执行已批准的操作", zh.commandRunning],
]);

/**
 * Details are matched as whole sentences, so one with another number in it, such as 2 links
 * instead of 1, isn't found and is shown untranslated.
 */
const stepDetails: ReadonlyMap<string, string> = new Map([
  ["The live provider route returned a planning response.", zh.modelPlanReturned],
  ["Read file contents finished successfully.", zh.readSucceeded],
  [
    "Extract dataset/repository links from the paper and search GitHub for missing repo locations.",
    zh.extractPaperDetail,
  ],
  ["1 resource link(s) located from the paper/GitHub search.", zh.oneResourceLocated],
  ["Collected web content; composing a grounded answer from the gathered evidence.", zh.composingWebSummaryDetail],
  ["Extracted document content; composing the summary.", zh.composingDocSummaryDetail],
]);

/**
 * The first rule that applies gives the title: the host's own title, then the decision for
 * approvals, then the kind of work combined with the status.
 */
export function titleForToolAction(action: ToolActionResult): string {
  const displayTitle = metadataText(action, "displayTitle");
  // Only a missing or empty title falls through. A blank one such as " " is truthy and is shown as
  // it is.
  if (displayTitle) return displayTitle;
  // For approvals the status plays no part: a rejected one that still has the status "running" is
  // titled as rejected, and one without a decision as waiting, even if it has succeeded.
  if (action.actionKind === "approval") {
    if (action.approval?.decision === "approved") return zh.approvalApproved;
    return action.approval?.decision === "rejected" ? zh.approvalRejected : zh.approvalWaiting;
  }
  const { running, done, failed } = actionTitles[action.actionKind] ?? otherWork;
  // The Record type requires a title for each status, so a status added to ToolActionStatus fails
  // type checking until it gets one here. Queued, waiting and cancelled actions read the same for
  // all kinds of work; a degraded one counts as done.
  const titles: Record<ToolActionStatus, string> = {
    queued: zh.preparingLocalAction,
    awaiting_approval: zh.approvalWaiting,
    running,
    succeeded: done,
    degraded: done,
    failed,
    cancelled: zh.turnInterrupted,
  };
  return titles[action.status];
}

/**
 * Goes from the most specific text to the most general: reported progress, the error, the
 * approval's decision, the running command, and last the summary.
 */
export function detailForToolAction(action: ToolActionResult): string {
  const { actionKind, status, approval, error, command, summary } = action;
  // It takes || rather than ??, so an empty progressDetail gives way to the error message. An
  // error is told even while the action is running, ahead of the command.
  const told = metadataText(action, "progressDetail") || error?.message;
  if (told) return told;
  if (actionKind === "approval" && approval?.decision === "approved") return zh.approvedDetail;
  if (actionKind === "approval" && approval?.decision === "rejected") return zh.rejectedDetail;
  // The command is named only while it runs. Once the action has ended, or when there is no
  // command text, the summary stands.
  return status === "running" && command?.command ? zh.executing + command.command : summary;
}

/** Phrases that it doesn't know stay as the host wrote them. */
export function presentRuntimeStep({ title, detail, status }: TaskRuntimeStep): { title: string; detail: string } {
  // An unknown title becomes a plain string here, so it passes through the line below unchanged
  // for every status.
  const known = stepTitles.get(title) ?? title;
  // Only "done" and "failed" have wording of their own; "pending" and "active" share the running
  // text. A pending "Read file contents" therefore reads like an active one.
  return {
    title: typeof known === "string" ? known : known[status === "done" || status === "failed" ? status : "running"],
    detail: stepDetails.get(detail) ?? detail,
  };
}

/**
 * Totals over the listed files, so added and removed are each null or the sum of that column.
 */
export interface ChangedFiles {
  files: Pick<ExecutionArtifact, "path" | "added" | "removed">[];
  /** Null when no file has a count. */
  added: number | null;
  removed: number | null;
}

/** The files that runs changed, each by the first record of it. */
export function summarizeArtifactsFromHistory(history: readonly ExecutionRecord[]): ChangedFiles {
  // A Map keeps the order of insertion, so files are listed in the order in which the history
  // first names them. With the newest run first, the newest record of a file is the one that
  // stays.
  const files = new Map<string, ChangedFiles["files"][number]>();
  for (const { path, kind, added, removed } of history.flatMap(({ artifacts }) => artifacts)) {
    // Counts of later records for the same path are dropped, not added and not used to fill a
    // null. Reads are skipped before the path is stored, so reading a file first doesn't hide a
    // later change to it.
    if (kind !== "read" && !files.has(path)) files.set(path, { path, added, removed });
  }
  const changed = [...files.values()];
  return {
    files: changed,
    added: sumOf(changed.map(({ added }) => added)),
    removed: sumOf(changed.map(({ removed }) => removed)),
  };
}

/**
 * Null means that nothing is known, while 0 is a real count: [2, null, 3] gives 5, [0, null] gives
 * 0, and [null, null] or an empty list gives null.
 */
function sumOf(counts: readonly (number | null)[]): number | null {
  const known = counts.filter((count) => typeof count === "number");
  return known.length > 0 ? known.reduce((sum, count) => sum + count, 0) : null;
}
