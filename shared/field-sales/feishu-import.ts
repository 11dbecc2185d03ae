// The import of visit plans from a Feishu document: what the page reviews, and what it then asks the host to do.
import { z } from "zod";
import type { FieldSalesOverview } from "./customer-pages.ts";

/** The document's texts are anybody's, so they are kept without control characters. */
const text = z.string().overwrite((value) => value.replace(/\p{Cc}+/gu, " ").trim());
const textOrNull = text.nullable();

/** The version of the document that was read. */
export const FeishuPlanSource = z.object({
  sourceId: text,
  title: text,
  canonicalUrl: text.min(1),
  revisionId: z.int(),
  contentHash: text,
  capturedAt: text,
});
export type FeishuPlanSource = z.infer<typeof FeishuPlanSource>;

const FeishuPlanRow = z.object({
  /** The same for the same content, so that a later import finds the row again. */
  rowId: text,
  companyName: text,
  address: text,
  plannedDay: textOrNull,
  startTime: textOrNull,
  endTime: textOrNull,
});
export type FeishuPlanRow = z.infer<typeof FeishuPlanRow>;

/** One visit plan that the document holds. */
export const FeishuPlanCandidate = z.object({
  /** The same for the same content. */
  candidateId: text,
  name: text,
  visitDate: textOrNull,
  /** Whose plan it is, as the document says. */
  ownerLabel: textOrNull,
  rows: z.array(FeishuPlanRow),
});
export type FeishuPlanCandidate = z.infer<typeof FeishuPlanCandidate>;

const FeishuPlanAccountOption = z.object({ accountId: text, accountName: text });
export type FeishuPlanAccountOption = z.infer<typeof FeishuPlanAccountOption>;

const FeishuPlanSiteOption = FeishuPlanAccountOption.extend({ siteId: text, address: text });
export type FeishuPlanSiteOption = z.infer<typeof FeishuPlanSiteOption>;

const FeishuPlanPreviewRow = FeishuPlanRow.extend({
  matchKind: z.enum(["matched", "create_account", "ambiguous"]),
  matchedSiteId: textOrNull,
  /** True if an earlier import placed the row at this site. */
  remembered: z.boolean(),
  siteOptions: z.array(FeishuPlanSiteOption),
  createSiteAccountOptions: z.array(FeishuPlanAccountOption),
});
export type FeishuPlanPreviewRow = z.infer<typeof FeishuPlanPreviewRow>;

/** A stop of the plan that no row of the document took. */
const FeishuPlanLocalStop = z.object({
  stopId: text,
  siteId: text,
  accountName: text,
  address: text,
  status: z.enum(["planned", "done", "cancelled", "no_show"]),
  defaultAction: z.enum(["remove", "preserve_history"]),
});
export type FeishuPlanLocalStop = z.infer<typeof FeishuPlanLocalStop>;

/** A time window that the user fixed by hand differs from the document's. */
const FeishuPlanTimeConflict = z.object({
  rowId: text,
  stopId: text,
  siteId: text,
  localStartTime: textOrNull,
  localEndTime: textOrNull,
  remoteStartTime: textOrNull,
  remoteEndTime: textOrNull,
});
export type FeishuPlanTimeConflict = z.infer<typeof FeishuPlanTimeConflict>;

const FeishuPlanComparison = z.object({
  planId: text,
  localOnlyStops: z.array(FeishuPlanLocalStop),
  timeConflicts: z.array(FeishuPlanTimeConflict),
});
export type FeishuPlanComparison = z.infer<typeof FeishuPlanComparison>;

const FeishuPlanPreviewCandidate = FeishuPlanCandidate.extend({
  /** The plan that an earlier import made from this candidate. */
  suggestedPlanId: textOrNull,
  rows: z.array(FeishuPlanPreviewRow),
  /** One for each plan that the candidate may update. */
  planComparisons: z.array(FeishuPlanComparison),
});
export type FeishuPlanPreviewCandidate = z.infer<typeof FeishuPlanPreviewCandidate>;

const FeishuPlanOption = z.object({
  planId: text,
  name: text,
  status: z.enum(["draft", "active", "done"]),
  boundSourceId: textOrNull,
  boundCandidateId: textOrNull,
});
export type FeishuPlanOption = z.infer<typeof FeishuPlanOption>;

export const FieldSalesFeishuPreview = z.object({
  draftId: text,
  source: FeishuPlanSource,
  candidates: z.array(FeishuPlanPreviewCandidate),
  planOptions: z.array(FeishuPlanOption),
  warnings: z.array(text),
});
export type FieldSalesFeishuPreview = z.infer<typeof FieldSalesFeishuPreview>;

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
  data: FieldSalesOverview;
}
