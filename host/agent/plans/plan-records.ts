import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";

interface WriteOptions {
  /** Takes the place of the usual success text. */
  completionSummary?: string;
  /** The kind of project whose files are written. */
  approvalScope?: string;
}

/** Writes one whole file; an edit that applies is planned as the whole edited file. */
export interface WriteFilePlan extends GeneratedFile, WriteOptions {
  type: "write_file";
  toolCall: ToolCallUse;
}

/** Writes several files under one approval. */
export interface WriteFilesPlan extends WriteOptions {
  type: "write_files";
  /** The first of `toolCalls`. */
  toolCall: ToolCallUse;
  toolCalls?: ToolCallUse[];
  /** One entry for each path, so there may be fewer files than calls. */
  files: GeneratedFile[];
}

export interface EditFileFailurePlan {
  type: "edit_file_failed";
  toolCall: ToolCallUse;
  path: string | null;
  reason: string;
  /** Null when the file can't be read or arguments are missing. */
  matchCount: number | null;
  /** One read shows only a part of the file, so a model that rewrites it would drop the rest. */
  isLongFile: boolean;
  /** No edit of it can succeed. */
  isTooLarge?: true;
}

export interface KnowledgeBaseWritePlan {
  type: "kb_propose_write";
  toolCall: ToolCallUse;
  articleId: string;
  content: string;
  title: string | null;
  mode: "append" | "replace";
  heading: string | null;
  tags?: string[];
}

export interface RunCommandPlan {
  type: "run_command";
  toolCall: ToolCallUse;
  suggestion: CommandSuggestion;
}

/** The one side effect of a model reply that the turn runs or puts before the user. */
export type ToolCallHandlingPlan =
  WriteFilePlan | WriteFilesPlan | EditFileFailurePlan | KnowledgeBaseWritePlan | RunCommandPlan;
