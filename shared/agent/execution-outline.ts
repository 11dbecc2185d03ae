// The planning state that the workbench shows beside the conversation.
import type { CommandSuggestion } from "./command-suggestion.ts";

export type TaskMode = "plan" | "review" | "debug" | "refactor" | "implement";

export interface OutlineTargetFile {
  path: string;
  reason: string;
  category: "primary" | "related" | "changed";
}

export interface OutlineCheckpoint {
  title: string;
  detail: string;
}

/**
 * These are compile-time types only, so nothing here checks an outline at run time; its commands
 * alone have a schema, CommandSuggestion.
 */
export interface ExecutionOutline {
  mode: TaskMode;
  objective: string;
  suggestedCommands: CommandSuggestion[];
  targetFiles: OutlineTargetFile[];
  checkpoints: OutlineCheckpoint[];
}

export interface PlanPhase {
  name: string;
  status: "done" | "active" | "next" | "planned";
}

/**
 * The status words differ from those of PlanPhase: work under way is "running" here but "active"
 * there, and only "done" is common to both.
 */
export interface ActivityEntry {
  id: string;
  title: string;
  detail: string;
  status: "done" | "running" | "queued";
}

export interface CommitHelperState {
  canCommit: boolean;
  suggestedMessage: string;
  lastCommitSummary: string | null;
}
