// Rows of the site's lists. Only what has been checked reaches the page.
import { z } from "zod";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import {
  type SharedMediaSummary,
  SUPPORT_KEYS,
  USAGE_KEYS,
  VIDORA_TASK_STATUSES,
  type VidoraWebJob,
} from "../../../../shared/media/vidora.ts";
import { isCount, isRecord, isText } from "../../../../shared/rules.ts";
import { count } from "../../../../shared/schemas.ts";
import { SyncError } from "./sync-error.ts";
import { identifier, mediaKind, pick, siteId, summarizeOfAnyModel } from "./task-summary.ts";

const status = z.enum(VIDORA_TASK_STATUSES);

const SummaryRow = z.looseObject({
  version: z.literal(1),
  eventId: identifier,
  taskId: identifier,
  sequence: count,
  status,
  deliveryStatus: z.enum(["pending", "delivered", "failed", "unknown"]),
});
const JobRow = z
  .looseObject({ id: identifier, siteId, kind: mediaKind, status, createdAt: count, updatedAt: count })
  .refine(({ createdAt, updatedAt }) => updatedAt >= createdAt);

const GENERATIONS: Record<string, string> = {
  queued: "pending",
  unknown: "pending",
  running: "generating",
  saving: "succeeded",
};

/** Null for a sound row of a model that only a newer client knows: it must not hide the rest of the history. */
export function parseRemoteSummary(value: unknown): SharedMediaSummary | null {
  const row = answered(SummaryRow, value);
  const { status, deliveryStatus, taskId, eventId, sequence } = row;
  const summary = summarizeOfAnyModel({
    ...row,
    logicalTaskId: taskId,
    generation: GENERATIONS[status] ?? status,
    delivery: deliveryStatus === "unknown" ? "pending" : deliveryStatus,
  });
  if (!summary) throw new SyncError("unavailable");
  const model = velmoraMediaModel(summary.model);
  if (!model) return null;
  if (model.kind !== summary.kind) throw new SyncError("unavailable");

  const support = pick<string>(row.support, SUPPORT_KEYS, (id) => isHarmless(id, /^[a-z0-9][\w.:-]{0,255}$/i));
  const usage = pick<number>(row.usage, USAGE_KEYS, isCount);
  return {
    ...summary,
    ...(support && { support }),
    ...(usage && { usage }),
    status,
    deliveryStatus,
    taskId,
    eventId,
    sequence,
  };
}

export function parseRemoteJob(value: unknown): VidoraWebJob {
  const { id, siteId, kind, status, createdAt, updatedAt, input } = answered(JobRow, value);
  const named = isRecord(input) && input.model;
  const model = isHarmless(named, /^[a-z0-9][\w.:/-]{0,127}$/i) ? named : null;
  return { siteId, taskId: id, kind, status, model, createdAt, updatedAt };
}

/** Fails as "unavailable" when the site's answer has another form. */
export function answered<Schema extends z.ZodType>(schema: Schema, value: unknown): z.infer<Schema> {
  const parsed = schema.safeParse(value);
  if (!parsed.success) throw new SyncError("unavailable");
  return parsed.data;
}

/** Has the form, and doesn't begin like a key or a token. */
const isHarmless = (value: unknown, form: RegExp): value is string =>
  isText(value) && form.test(value) && !/^(?:sk-|bearer|eyj)/i.test(value);
