/*
 * Builds the list of media tasks for the signed-in account from three sources: accepted images,
 * the video queue and the stored receipts. They go into one map by task id in that order, so a
 * later source overwrites an earlier one and the receipt has the last word. Entries of other
 * accounts are dropped at each source, and the results are copies or new objects, so a caller
 * can't change the host's own tasks through them.
 */
import { gatewayBilling, openBilling, velmoraBillingContract } from "../../../../shared/account/media-billing.ts";
import { velmoraMediaModel } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { VelmoraMediaReceipt } from "../../../core/records/media-receipt-state.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { fingerprintOf, ownerIdOf } from "./execution-context.ts";

type TaskIdentity = Pick<
  PromptCorvantaMediaTask,
  "siteId" | "logicalTaskId" | "sessionId" | "kind" | "model" | "createdAt"
>;

/** The task of a generation that has no receipt yet. */
export const unsubmittedTask = (identity: TaskIdentity): PromptCorvantaMediaTask => ({
  ...identity,
  ...gatewayBilling,
  submission: "intent",
  generation: "pending",
  delivery: "pending",
  support: {},
  billing: openBilling("not_submitted"),
});

/** All generations of the current account. A receipt replaces what the queues know of its task. */
export async function getPromptCorvantaMediaTasks(host: CorvantaBackendHost): Promise<PromptCorvantaMediaTask[]> {
  // Without an account nothing can be matched to an owner, so the list is empty.
  const credential = await host.velmoraCredentials.read();
  if (!credential) return [];
  const owner = fingerprintOf(credential);
  const tasks = new Map<string, PromptCorvantaMediaTask>();
  for (const { context, task } of host.velmoraAcceptedImages.values()) {
    if (context.ownerFingerprint === owner) tasks.set(task.logicalTaskId, structuredClone(task));
  }
  for (const {
    id,
    ownerId,
    request,
    sessionId,
    createdAt,
    status,
    submissionStarted,
  } of host.promptCorvantaVideoGenerationQueue.snapshot().jobs) {
    // A job without a model is looked up as an empty name. Unless that gives a video model, the
    // job is left out below, like those of other accounts or other billing.
    const model = velmoraMediaModel(request.model ?? "");
    if (ownerId !== ownerIdOf(owner) || velmoraBillingContract(request) !== "velmora" || model?.kind !== "video")
      continue;
    const { siteId } = credential;
    // The later spreads correct the unsubmitted start. A job that failed after its submission
    // began ends with submission `unknown`, billing `unknown` and generation `failed`. One
    // cancelled before that keeps `intent` and `not_submitted`, and only its generation changes.
    tasks.set(id, {
      ...unsubmittedTask({
        siteId,
        logicalTaskId: id,
        sessionId,
        kind: "video",
        model: model.id,
        createdAt: Date.parse(createdAt),
      }),
      ...(submissionStarted && { submission: "unknown", billing: openBilling("unknown") }),
      ...((status === "failed" || status === "cancelled") && { generation: status }),
    });
  }
  const own = host.velmoraMediaReceipts.receipts.filter((receipt) => receipt.ownerFingerprint === owner);
  // Overwriting keeps a key's place in the map, so a task known from a queue stays where it was
  // and only its content changes.
  await mapInSlices(own, (receipt) => tasks.set(receipt.logicalTaskId, taskOf(receipt)));
  return [...tasks.values()];
}

function taskOf(receipt: VelmoraMediaReceipt): PromptCorvantaMediaTask {
  // The defaults serve receipts that lack these members: `updatedAt` falls back to `createdAt`,
  // which is why `createdAt` has to be taken out before it.
  const { siteId = "production", logicalTaskId, sessionId, kind, model, createdAt, updatedAt = createdAt } = receipt;
  const { submission, generation, delivery, support, billing, failure } = receipt;
  return {
    siteId,
    logicalTaskId,
    sessionId,
    kind,
    model,
    createdAt,
    updatedAt,
    billingMode: "velmora",
    billingVersion: 1,
    submission,
    generation,
    delivery,
    support: { ...support },
    billing: { ...billing },
    ...(failure && { errorCode: failure.code, failure: { ...failure } }),
  };
}
