import type { DramaShot } from "./project-records.ts";
import type { PromptCorvantaDramaStructure } from "./structure-records.ts";

export const DRAMA_AUTHORING_KINDS = ["script", "shot", "settlement", "plan", "continuity"] as const;
export type DramaAuthoringKind = (typeof DRAMA_AUTHORING_KINDS)[number];

/** One piece of writing that the AI does for an episode. */
export interface DramaAuthoringTask {
  id: string;
  kind: DramaAuthoringKind;
  episodeId: string;
  status: "running" | "succeeded" | "failed";
  createdAt: string;
  updatedAt: string;
  /** The shot, or the section of the production notes. */
  targetId?: string;
  errorMessage?: string;
}

export interface DramaShotCandidate {
  shotId: string;
  prompt: string;
  subtitle?: string;
}

/** New texts for an episode's shots, or for one shot, which the user has yet to accept. */
export interface DramaAuthoringProposal {
  id: string;
  kind: "script" | "shot";
  episodeId: string;
  /** Exactly for the kind "shot". */
  shotId?: string;
  instruction?: string;
  createdAt: string;
  /** The `authoringSource` that the texts were made from. */
  sourceFingerprint: string;
  status: "pending" | "applied" | "discarded";
  shots: DramaShotCandidate[];
}

/** New scenes and shots for an episode, which the user has yet to adopt. */
export interface DramaEpisodePlanningProposal {
  id: string;
  episodeId: string;
  createdAt: string;
  sourceFingerprint: string;
  summary: string;
  /** The whole new list of the episode's shots. */
  shots: DramaShot[];
  structure: PromptCorvantaDramaStructure;
  status: "pending" | "applied";
}

export const DRAMA_ISSUE_CATEGORIES = ["structure", "character", "location", "action", "axis", "pacing"] as const;
export const DRAMA_ISSUE_SEVERITIES = ["error", "warning", "suggestion"] as const;

export interface DramaContinuityIssue {
  id: string;
  shotIds: string[];
  category: (typeof DRAMA_ISSUE_CATEGORIES)[number];
  severity: (typeof DRAMA_ISSUE_SEVERITIES)[number];
  message: string;
  evidence: string;
  suggestion: string;
  source: "local" | "ai";
}

export interface DramaContinuityReport {
  id: string;
  episodeId: string;
  createdAt: string;
  sourceFingerprint: string;
  /** No video is ever looked at. */
  scope: "script-only";
  issues: DramaContinuityIssue[];
}
