// What is uploaded of a media task. The order of the members is fixed, since `eventId` is a digest of their text.
import { createHash } from "node:crypto";
import { z } from "zod";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import { velmoraSiteIds } from "../../../../shared/account/sites.ts";
import { safeSupportId } from "../../../../shared/account/support-id.ts";
import { SUPPORT_KEYS, type VidoraTaskStatus, type VidoraTaskSummary } from "../../../../shared/media/vidora.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { count } from "../../../../shared/schemas.ts";

/**
 * Only tests the value; the text itself is passed on as it came.
 */
export const identifier = z.string().refine((value) => safeSupportId(value) !== undefined);
export const mediaKind = z.enum(["image", "video"]);
/**
 * A missing site means "production", while an unknown one makes the whole record invalid.
 */
export const siteId = z.enum(velmoraSiteIds).default("production");

/** A member that is left out when it isn't valid. */
const lenient = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);
const amount = z.number().min(0).max(1_000_000_000);
/**
 * The largest number of milliseconds that a `Date` can hold.
 */
const time = count.max(8_640_000_000_000_000);

/**
 * Members that aren't named here are dropped, which keeps things like a prompt out of the upload.
 * A bad value in a required member rejects the task; in a lenient one it costs only that member.
 * So a negative `estimatedAmount` vanishes alone, but an unknown `currency` takes the whole
 * `billing` with it.
 */
const Task = z.object({
  siteId,
  logicalTaskId: z.string().min(1).max(512),
  kind: mediaKind,
  model: z.string(),
  createdAt: time,
  updatedAt: time.optional(),
  submission: z.unknown().optional(),
  generation: z.enum(["pending", "generating", "succeeded", "failed", "cancelled"]),
  delivery: z.enum(["pending", "delivered", "failed"]),
  support: z.unknown().optional(),
  billing: lenient(
    z.object({
      status: z.enum(["pending", "reported", "unknown", "not_submitted", "refunded"]),
      currency: z.literal("USD").nullable(),
      actualAmount: amount.nullable(),
      billingEventId: lenient(identifier),
      requestId: lenient(identifier),
      taskId: lenient(identifier),
      pricingVersion: lenient(identifier),
      estimatedAmount: lenient(amount),
    }),
  ),
  errorCode: z.unknown().optional(),
  failure: lenient(
    z.object({
      code: z.unknown().optional(),
      phase: z.enum(["validate", "submit", "poll", "download", "publish", "billing", "unknown"]).catch("unknown"),
      httpStatus: lenient(z.int().min(100).max(599)),
      occurredAt: lenient(time),
    }),
  ),
});
type Task = z.infer<typeof Task>;

/** Null for a task that doesn't qualify. */
export function toVidoraTaskSummary(task: unknown): VidoraTaskSummary | null {
  const summary = summarizeOfAnyModel(task);
  // Drops a task whose model isn't known here, or whose kind isn't that of its model, such as a
  // video made with an image model.
  return summary && velmoraMediaModel(summary.model)?.kind === summary.kind ? summary : null;
}

/**
 * Doesn't look the model up, so that a caller can tell an unknown model from a malformed record.
 */
export function summarizeOfAnyModel(value: unknown): VidoraTaskSummary | null {
  const task = Task.safeParse(value).data;
  if (!task) return null;
  // A task without `updatedAt` counts as last changed when it was created, and `sequence` follows
  // from that.
  const { logicalTaskId, kind, model, createdAt, updatedAt = createdAt, billing, failure } = task;
  if (updatedAt < createdAt) return null;
  const status = statusOf(task);
  const code = "velmora_model_unavailable";
  // The code of the failure comes first, then the task's `errorCode`. A task that has only an
  // `errorCode` gets the phase "unknown".
  const { code: failedWith = task.errorCode, ...details } = failure ?? { code: undefined, phase: "unknown" };
  // This is the one failure that is passed on. Any other code leaves `failure` out, although the
  // status still says "failed".
  const isUnavailable = status === "failed" && failedWith === code;
  // The same task always gives the same text and so the same `eventId`; a change in any member
  // gives a new one. Undefined members don't appear in the text, so they don't count.
  const members = JSON.stringify({
    siteId: task.siteId,
    version: 1,
    taskId: safeSupportId(logicalTaskId) ?? `task-${digest(logicalTaskId)}`,
    sequence: updatedAt,
    kind,
    model,
    status,
    deliveryStatus: task.delivery,
    createdAt,
    updatedAt,
    support: pick(task.support, SUPPORT_KEYS, safeSupportId),
    billing: billing && { source: "client_reported", ...billing },
    failure: isUnavailable ? { code, ...details } : undefined,
  } satisfies Omit<VidoraTaskSummary, "eventId">);
  // Read back from the text, which has no undefined members.
  return { ...JSON.parse(members), eventId: `event-${digest(members)}` };
}

/** The members that pass the test; undefined when none does. */
export function pick<Value>(record: unknown, keys: readonly string[], passes: (value: unknown) => unknown) {
  // Goes by the order of `keys`, not that of the record, so two records with the same members in
  // another order have the same digest.
  const entries = isRecord(record) ? keys.flatMap((key) => (passes(record[key]) ? [[key, record[key]]] : [])) : [];
  return entries.length > 0 ? (Object.fromEntries(entries) as Record<string, Value>) : undefined;
}

/**
 * The order of the tests decides: a delivered task has succeeded even if its generation says
 * "failed". One that is generated but not delivered is "saving".
 */
function statusOf({ submission, generation, delivery }: Task): VidoraTaskStatus {
  if (delivery === "delivered") return "succeeded";
  if (generation === "failed" || generation === "cancelled") return generation;
  if (generation === "pending") return submission === "unknown" ? "unknown" : "queued";
  return generation === "succeeded" ? "saving" : "running";
}

/**
 * Half of the 64 hex digits, which is 128 bits.
 */
const digest = (text: string) => createHash("sha256").update(text).digest("hex").slice(0, 32);
