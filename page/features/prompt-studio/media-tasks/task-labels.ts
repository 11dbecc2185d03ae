// What a task is called wherever it is shown: in the task centre, beside a result and in the account's lists.
import type { VelmoraBilling } from "../../../../shared/account/media-billing.ts";
import { isOwnMediaModel, velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import { isText } from "../../../../shared/rules.ts";
import { formatBillingAmount } from "../billing/amount-text.ts";
import type { WorkTone } from "../look/rows.ts";
import { UNCERTAIN_CODES } from "./failure-code.ts";
import type { MediaTask } from "./media-task.ts";
import { stateTexts, TASK_REASONS, t } from "./texts.ts";

/**
 * Codes of a failed task that blame the service's load, so trying later may help.
 */
const BUSY_CODES: ReadonlySet<string> = new Set(["rate_limit", "unavailable"]);
const INPUT_CODES: ReadonlySet<string> = new Set(["invalid_request"]);

/**
 * The names of the texts are the states. A state added there must also get a tone below, or the
 * types don't fit.
 */
export type MediaTaskState = Parameters<typeof stateTexts>[0];

/**
 * The tone follows the state alone; the reason, which is finer, doesn't change it.
 */
const tones: Record<MediaTaskState, WorkTone> = {
  succeeded: "success",
  running: "progress",
  queued: "neutral",
  refused: "warning",
  invalid: "warning",
  busy: "warning",
  uncertain: "warning",
  failed: "danger",
};

type Outcome = Pick<MediaTask, "status" | "error">;

/**
 * The status decides first and the code refines it. Success wins over any error left on the task.
 * A failed task with `rate_limit` is `busy`, with `invalid_request` `invalid`, and with a code not
 * known here plain `failed`.
 */
export function mediaTaskState({ status, error }: Outcome): MediaTaskState {
  const code = error?.code ?? "";
  if (status === "succeeded") return "succeeded";
  if (status === "failed") {
    if (code === "content_policy") return "refused";
    if (BUSY_CODES.has(code)) return "busy";
    return INPUT_CODES.has(code) ? "invalid" : "failed";
  }
  // Asked only after "failed", so an uncertain code never turns a definite failure into an open
  // question. It does override "queued" and the running statuses.
  if (status === "unknown" || UNCERTAIN_CODES.has(code)) return "uncertain";
  // Every status not handled above counts as running.
  return status === "queued" ? "queued" : "running";
}

export const mediaTaskStatusLabel = (task: Outcome): string => stateTexts(mediaTaskState(task));
export const mediaTaskStatusTone = (state: MediaTaskState): WorkTone => tones[state];

export function mediaTaskModelLabel({ kind, input, result }: Pick<MediaTask, "kind" | "input" | "result">): string {
  // The model that made the result comes before the one asked for, and the provider's id is the
  // last resort. Empty texts are passed over.
  const model = [result?.model, input.model, input.providerId].find((value) => isText(value) && value !== "");
  if (!isText(model)) return t(kind === "video" ? "videoModel" : "imageModel");
  // A model without a label of its own shows its raw name. For a picture the prefix goes:
  // "gpt-image-x" would read "image-x". A video's name stays whole.
  return velmoraMediaModel(model)?.label ?? (kind === "image" ? model.replace(/^gpt-/, "") : model);
}

/** The number by which support finds the task, unless that is the task's own id. */
export function mediaTaskRequestId(task: MediaTask): string | undefined {
  // If the task has a `support` record, only that is asked, even when it holds no number at all.
  const id = task.support ? firstOf(task.support) : task.kind === "video" ? task.providerTaskId : imageRequestId(task);
  // The task's own id says nothing new, and an empty one can't be copied. Without a number the row
  // offers no copy button.
  return isText(id) && id !== "" && id !== task.id ? id : undefined;
}

/**
 * Takes the first that isn't null or undefined. An empty text also ends the search, and the caller
 * then drops it.
 */
const firstOf = (support: NonNullable<MediaTask["support"]>) =>
  support.velmoraRequestId ?? support.velmoraTaskId ?? support.providerRequestId ?? support.providerTaskId;

const imageRequestId = ({ result, error, input }: MediaTask) =>
  result?.providerRequestId ?? result?.supportId ?? error?.supportId ?? input.supportId;

export function mediaTaskReason(task: MediaTask): string {
  return TASK_REASONS(reasonOf(task));
}

/**
 * Finer than the state: two tasks labelled "Failed" can give different reasons. The order matters,
 * since special codes must be asked before the state is returned as it is.
 */
function reasonOf(task: MediaTask): Parameters<typeof TASK_REASONS>[0] {
  const { billing, result, delivery, error } = task;
  const code = error?.code ?? "";
  const state = mediaTaskState(task);
  if (state === "succeeded") {
    // A billed task can have succeeded without its result being here. `delivery` then tells a
    // failed saving from one still to come.
    if (!billing || result) return "success";
    return delivery === "failed" ? "notSaved" : "notSavedYet";
  }
  if (state === "running" || state === "queued") return state;
  if (state === "uncertain") return billing ? "uncertainBilled" : "uncertain";
  // Only the four ways to fail get this far: `refused`, `busy`, `invalid` and `failed`.
  if (code === "video_not_submitted") return billing ? "notSubmitted" : "notSubmittedNoCredits";
  if (code === "velmora_model_unavailable") return "modelUnavailable";
  if (billing && (code === "billing" || code === "velmora_balance_required")) return "unpaid";
  if (state === "refused") return "contentPolicy";
  // `busy`, `invalid` and `failed` are names of reasons as well. `refused` is not, which is why it
  // is translated above.
  return state;
}

export function mediaTaskBillingLabel(
  { status, actualAmount, currency }: Pick<VelmoraBilling, "status" | "actualAmount"> & { currency: string | null },
  model: unknown,
): string {
  // Comes before the question of who bills, since a task that was never submitted costs nothing
  // with either.
  if (status === "not_submitted") return t("notSubmitted");
  if (isText(model) && isOwnMediaModel(model)) return t("providerBills");
  if (status === "refunded") return t("refunded");
  // Zero is a known amount and is shown as charged. A missing, negative or infinite one leaves the
  // cost open, as does a missing currency.
  const isKnown = typeof actualAmount === "number" && Number.isFinite(actualAmount) && actualAmount >= 0;
  if (status !== "reported" || !isKnown || !currency) return t("costOpen");
  return t("settled", { amount: formatBillingAmount(actualAmount, currency) });
}

/** Resolves to true if the text was copied. */
export async function copyMediaTaskRequestId(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    // Without the focus, or outside a secure page, only the old command works.
    return copyBySelection(text);
  }
}

/**
 * Puts the text in an invisible field, selects it and runs the browser's copy command. Gives false
 * if the command doesn't exist or is refused.
 */
function copyBySelection(text: string): boolean {
  if (typeof document.execCommand !== "function") return false;
  // Noted before the field is added, because selecting can move the focus there.
  const focused = document.activeElement;
  const field = Object.assign(document.createElement("textarea"), { value: text, readOnly: true });
  // Transparent and not `display: none`, since a field that isn't rendered can't be selected. The
  // fixed position keeps the page's layout as it is.
  field.style.cssText = "position: fixed; opacity: 0";
  // A modal dialog makes everything outside it inert, and nothing there can be selected.
  (focused?.closest("dialog") ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand("copy");
  } finally {
    // Also runs if the command throws, so no field is left behind and the user's focus returns.
    field.remove();
    if (focused instanceof HTMLElement) focused.focus();
  }
}
