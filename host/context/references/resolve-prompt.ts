// Writes into a follow-up prompt what "the same folder" or "that script" stands for.

import { parseTransferCommand } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import { withoutPastedMiddle } from "../../core/cut-text.ts";
import { sanitizeText } from "../receipts/sanitize-text.ts";
import {
  BUILD_REPAIR_PATTERN,
  EXPLICIT_PATH_PATTERN,
  EXPORT_PATTERN,
  LAST_CSV_PATTERN,
  LAST_SCRIPT_PATTERN,
  QUESTION_PATTERN,
  RESUME_DATA_PATTERN,
  SAME_BATCH_PATTERN,
  SAME_DIRECTORY_PATTERN,
  SCHOOL_RANKING_PATTERN,
  VERIFY_RUN_PATTERN,
} from "./prompt-patterns.ts";
import { buildWorkingMemoryRecords, type WorkingMemoryRecord } from "./working-memory.ts";

export interface PromptReferenceResolution {
  label: string;
  detail: string;
  resolvedValue: string;
  /**
   * The execution ids of the run that the path was taken from.
   */
  evidenceRefs: string[];
}

export type TaskDelta =
  | "enrich_existing_dataset"
  | "verify_or_run_artifact"
  | "question_about_prior_result"
  | "export_new_artifact"
  | "continue_previous_task"
  | "new_task";

export interface ResolvedPromptContext {
  /**
   * The whole prompt as the user wrote it, followed by one "label: path" line for each resolution.
   */
  resolvedPrompt: string;
  resolutions: PromptReferenceResolution[];
  memoryFacts: string[];
  taskDelta: TaskDelta;
  /** The prompt goes on with résumés that were scanned earlier. */
  preferLocalDataFollowUp: boolean;
  suppressNetworkSearch: boolean;
  /**
   * This path and the three after it are filled from the history whether or not the prompt refers
   * to them. Only resolutions tells what the prompt meant.
   */
  resumeDirectoryPath: string | null;
  lastCsvArtifactPath: string | null;
  lastScriptArtifactPath: string | null;
  generatedProjectDirectoryPath: string | null;
  records: WorkingMemoryRecord[];
}

interface PromptInSession {
  session: Pick<Session, "executionHistory">;
  workspacePath: string;
  prompt: string;
  attachments?: readonly PromptAttachmentSnapshot[];
}

export function resolvePromptContext(params: PromptInSession): ResolvedPromptContext {
  const { session, workspacePath, attachments = [] } = params;
  // Only the pattern tests and the classification use this form. resolvedPrompt is built from
  // params.prompt, so the user's own text goes on in full.
  const prompt = withoutPastedMiddle(params.prompt);
  const records = buildWorkingMemoryRecords(session, workspacePath);
  // Records come newest first, so find gives the latest one. Command records have a null path and
  // are skipped; the default ending accepts every path that isn't empty.
  const latest = (tag: string, ending = /./) =>
    records.find(({ tags, path }) => tags.includes(tag) && path && ending.test(path));
  const resumes = latest("resume");
  // A scan's output is tagged "csv" whatever its name is, so the ending is tested here as well.
  const csv = latest("csv", /\.csv$/i);
  const script = latest("script");
  const project = latest("generated-project");

  const isSameFolder = SAME_DIRECTORY_PATTERN.test(prompt);
  const isSameBatch = SAME_BATCH_PATTERN.test(prompt);
  const isAboutResumes = RESUME_DATA_PATTERN.test(prompt);
  const isRanking = SCHOOL_RANKING_PATTERN.test(prompt);
  // An attachment or an absolute path shows that the prompt brings its own material. Talk of
  // résumés then no longer points at the earlier folder, unless the prompt also says "the same
  // folder".
  const namesItsOwn = attachments.length > 0 || EXPLICIT_PATH_PATTERN.test(prompt);
  const meansResumes = isSameFolder || (!namesItsOwn && isAboutResumes);
  // In "Add school rankings to the same batch of resumes" the batch means the résumés themselves,
  // so only their folder is written in and not the CSV exported from them. "Export that batch"
  // does get the CSV.
  const meansBatch = isSameBatch && !(isRanking && isAboutResumes);
  // Each condition hands over false, undefined or a record, and resolve turns that into an empty
  // list or a list of one. The order here is the order of the lines added to the prompt.
  const resolutions = [
    resolve(meansResumes && resumes, "Resume source directory", "previous local PDF action"),
    resolve(meansBatch && csv, "Latest CSV artifact", "previous exported artifact"),
    resolve(LAST_CSV_PATTERN.test(prompt) && csv, "Referenced CSV artifact", "previous exported CSV"),
    resolve(LAST_SCRIPT_PATTERN.test(prompt) && script, "Referenced script artifact", "previous generated script"),
    resolve(
      BUILD_REPAIR_PATTERN.test(prompt) && project,
      "Generated project directory",
      "the most recent generated project batch write",
    ),
  ].flat();

  // Needs an earlier scan in the history. Without one there is no local data to go on with, and
  // network search must stay available.
  const preferLocalDataFollowUp = Boolean(resumes) && isAboutResumes && (isSameFolder || isSameBatch || isRanking);
  return {
    resolvedPrompt: [
      params.prompt,
      ...resolutions.map(({ label, resolvedValue }) => `${label}: ${resolvedValue}`),
    ].join("\n"),
    resolutions,
    memoryFacts: transferFacts(session.executionHistory),
    taskDelta: classifyTaskDelta(prompt, resolutions),
    preferLocalDataFollowUp,
    suppressNetworkSearch: preferLocalDataFollowUp && isRanking,
    resumeDirectoryPath: resumes?.path ?? null,
    lastCsvArtifactPath: csv?.path ?? null,
    lastScriptArtifactPath: script?.path ?? null,
    generatedProjectDirectoryPath: project?.path ?? null,
    records,
  };
}

/**
 * The order of the tests decides. Ranking and running are recognised by wording alone, even when
 * nothing was resolved; the later answers need at least one resolution. "Export that batch"
 * resolves a CSV, is neither a ranking, a run nor a question, and so ends as export_new_artifact.
 */
export function classifyTaskDelta(prompt: string, resolutions: readonly PromptReferenceResolution[]): TaskDelta {
  const isSameData = SAME_BATCH_PATTERN.test(prompt) || SAME_DIRECTORY_PATTERN.test(prompt);
  if ((isSameData || RESUME_DATA_PATTERN.test(prompt)) && SCHOOL_RANKING_PATTERN.test(prompt)) {
    return "enrich_existing_dataset";
  }
  if (VERIFY_RUN_PATTERN.test(prompt)) return "verify_or_run_artifact";
  if (resolutions.length === 0) return "new_task";
  if (QUESTION_PATTERN.test(prompt)) return "question_about_prior_result";
  if (EXPORT_PATTERN.test(prompt)) return "export_new_artifact";
  // A resolution alone doesn't make a continuation. "构建失败了" resolves the project folder but names
  // no same batch or folder, so it stays new_task.
  return isSameData ? "continue_previous_task" : "new_task";
}

function resolve(
  record: WorkingMemoryRecord | false | undefined,
  label: string,
  origin: string,
): PromptReferenceResolution[] {
  // False means that the prompt didn't refer to such a thing, undefined that the history holds
  // none. Neither adds a line.
  if (record === false || !record?.path) return [];
  const { path, evidenceRefs } = record;
  return [{ label, detail: `Resolved from ${origin}: ${path}`, resolvedValue: path, evidenceRefs }];
}

/** The description of `run_command` sends the model to these lines. What else has run stands in the conversation. */
export function transferFacts(executionHistory: readonly ExecutionRecord[] = []): string[] {
  const transfers = executionHistory.filter(
    ({ status, command }) => status === "completed" && parseTransferCommand(command),
  );
  // Duplicates are dropped by the finished line, so a transfer that ran twice is stated once, at
  // its first place in the history.
  return [...new Set(transfers.map(({ command }) => `Recent execution facts: ${sanitizeText(command, 400)}`))];
}
