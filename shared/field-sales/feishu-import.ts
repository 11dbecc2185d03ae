// The import of visit plans from a Feishu document: what the page reviews, and what it then asks the host to do.
import type { FieldSalesData, VisitPlan, VisitStopStatus } from "./records.ts";

/** The version of the document that was read. */
export interface FeishuPlanSource {
  sourceId: string;
  title: string;
  canonicalUrl: string;
  revisionId: number;
  contentHash: string;
  capturedAt: string;
}

export interface FeishuPlanRow {
  /** The same for the same content, so that a later import finds the row again. */
  rowId: string;
  companyName: string;
  address: string;
  plannedDay: string | null;
  startTime: string | null;
  endTime: string | null;
}

/** One visit plan that the document holds. */
export interface FeishuPlanCandidate {
  /** The same for the same content. */
  candidateId: string;
  name: string;
  visitDate: string | null;
  /** Whose plan it is, as the document says. */
  ownerLabel: string | null;
  rows: FeishuPlanRow[];
}

export interface FeishuPlanAccountOption {
  accountId: string;
  accountName: string;
}

export interface FeishuPlanSiteOption extends FeishuPlanAccountOption {
  siteId: string;
  address: string;
}

export interface FeishuPlanPreviewRow extends FeishuPlanRow {
  matchKind: "matched" | "create_account" | "ambiguous";
  matchedSiteId: string | null;
  /** True if an earlier import placed the row at this site. */
  remembered: boolean;
  siteOptions: FeishuPlanSiteOption[];
  createSiteAccountOptions: FeishuPlanAccountOption[];
}

/** A stop of the plan that no row of the document took. */
export interface FeishuPlanLocalStop {
  stopId: string;
  siteId: string;
  accountName: string;
  address: string;
  status: VisitStopStatus;
  defaultAction: "remove" | "preserve_history";
}

/** A time window that the user fixed by hand differs from the document's. */
export interface FeishuPlanTimeConflict {
  rowId: string;
  stopId: string;
  siteId: string;
  localStartTime: string | null;
  localEndTime: string | null;
  remoteStartTime: string | null;
  remoteEndTime: string | null;
}

export interface FeishuPlanComparison {
  planId: string;
  localOnlyStops: FeishuPlanLocalStop[];
  timeConflicts: FeishuPlanTimeConflict[];
}

export interface FeishuPlanPreviewCandidate extends Omit<FeishuPlanCandidate, "rows"> {
  /** The plan that an earlier import made from this candidate. */
  suggestedPlanId: string | null;
  rows: FeishuPlanPreviewRow[];
  /** One for each plan that the candidate may update. */
  planComparisons: FeishuPlanComparison[];
}

export interface FeishuPlanOption {
  planId: string;
  name: string;
  status: VisitPlan["status"];
  boundSourceId: string | null;
  boundCandidateId: string | null;
}

export interface FieldSalesFeishuPreview {
  draftId: string;
  source: FeishuPlanSource;
  candidates: FeishuPlanPreviewCandidate[];
  planOptions: FeishuPlanOption[];
  warnings: string[];
}

export interface FeishuPlanPreviewRequest {
  url: string;
}

export type FeishuPlanRowResolution = { rowId: string } & (
  | { action: "use_existing_site"; siteId: string }
  | { action: "create_site"; accountId: string }
  | { action: "create_account_and_site" }
);

export interface FeishuPlanApplyCandidate {
  candidateId: string;
  action: "create" | "update" | "skip";
  /** The plan to update. */
  planId?: string;
  rowResolutions: FeishuPlanRowResolution[];
  /** Stops that would be removed and are kept. */
  restoreStopIds: string[];
  /** Rows whose times replace a time window that the user fixed by hand. */
  useFeishuTimeRowIds: string[];
}

export interface FeishuPlanApplyRequest {
  draftId: string;
  candidates: FeishuPlanApplyCandidate[];
}

export interface FeishuPlanApplyResult {
  /** One for each candidate that was not skipped. */
  applied: { candidateId: string; planId: string; action: "created" | "updated" }[];
  data: FieldSalesData;
}
