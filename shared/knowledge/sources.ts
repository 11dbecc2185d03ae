import type { SessionResponse } from "../session/session-response.ts";
import type { SourceNotice } from "./notices.ts";

export const sourceStatuses = ["ready", "unchanged", "changed", "needs-review", "unsupported", "failed"] as const;
export type SourceStatus = (typeof sourceStatuses)[number];

export interface SourceQuality {
  status: "ready" | "needs-review" | "failed";
  warnings: string[];
  /** The warnings as codes. A record without them shows its warnings as they are. */
  notices?: SourceNotice[];
}

/** What the manifest's record of a source and the page's view of it have in common. */
export interface SourceFacts {
  sourceId: string;
  originalPath: string;
  originalName: string;
  /** In lower case and with its dot, or empty. */
  extension: string;
  sha256: string;
  sizeBytes: number;
  status: SourceStatus;
  converter: string | null;
  converterVersion: string | null;
  /** Relative to the vault in the manifest, absolute in the page's view. */
  normalizedPath: string | null;
  assetDir: string | null;
  quality: SourceQuality;
  createdAt: string;
  updatedAt: string;
  promotedArticleId: string | null;
  /** The model gave no tags and no summary for its article. They can be added later. */
  isUntagged?: true;
  /** Absent for an imported file. */
  kind?: "feishu" | "wecom" | "meeting";
}

interface RemoteRevision {
  canonicalUrl: string;
  revisionId: string | number | null;
  contentHash: string;
  capturedAt: string;
}

export interface LlmWikiRemoteSourceProvenance extends RemoteRevision {
  provider: "feishu";
  resourceKind: string;
  embeddedResourceKinds: string[];
}

export interface LlmWikiWecomSourceProvenance extends RemoteRevision {
  provider: "wecom";
  bindingHash: string;
  complete: boolean;
}

export interface LlmWikiSourceEntry extends SourceFacts {
  remoteSource?: LlmWikiRemoteSourceProvenance;
  wecomSource?: LlmWikiWecomSourceProvenance;
  suggestedArticleId: string | null;
  previousArticleId: string | null;
}

export interface SourceCounts {
  ready: number;
  unchanged: number;
  changed: number;
  unsupported: number;
  failed: number;
  needsReview: number;
}

export interface LlmWikiSourceNormalizerSnapshot extends SourceCounts {
  /** Null as soon as one source comes from Feishu. */
  sourcesPath: string | null;
  total: number;
  /** Newest first. */
  sources: LlmWikiSourceEntry[];
  /** The number of files of an import that ended with the last run, in the middle. */
  interruptedImport?: number;
}

export interface LlmWikiNormalizeSourcesRequest {
  /** Files and folders. */
  paths: string[];
}

export interface LlmWikiNormalizeSourcesResponse extends LlmWikiSourceNormalizerSnapshot {
  processed: number;
  /** Those of the processed files that are as they were at their last import. */
  skipped: number;
  /** The files that a stop has left unprocessed. */
  remaining: number;
}

export interface LlmWikiPromoteSourcesRequest {
  sourceIds: string[];
  /** The thread in which the approval is asked for. Without it, that is the one that worked last. */
  sessionId?: string | null;
}

export interface LlmWikiPromoteSourcesResponse extends SessionResponse {
  /** Why no approval was staged, although there are sources to promote. A pending approval is then another one. */
  obstacle?: "approval_pending" | "thread_busy" | "stopped" | "not_tagged";
}

/** A promotion has its sources tagged before its approval, and its articles written after it. */
export type SourceWorkStage = "importing" | "tagging" | "writing";

export interface LlmWikiSourceProgress {
  stage: SourceWorkStage;
  done: number;
  /** 0 while the files are being counted. */
  total: number;
}

/** A record is cleared when it meets any one of these. */
export interface LlmWikiClearSourceRecordsRequest {
  statuses?: SourceStatus[];
  sourceIds?: string[];
  /** Those that could be promoted. */
  includeReady?: boolean;
  includePromoted?: boolean;
}

export interface LlmWikiClearSourceRecordsResponse extends LlmWikiSourceNormalizerSnapshot {
  cleared: number;
}

export function isPromotable({ status, promotedArticleId }: SourceFacts): boolean {
  return !promotedArticleId && (status === "ready" || status === "unchanged" || status === "changed");
}
