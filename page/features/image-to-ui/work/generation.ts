/*
 * Starts a generation, follows it until it ends, cancels it, and picks up one that was left
 * running. The job object in the workbench works as a token: code that has waited compares it with
 * its own and stops if it is no longer the current one. For a job begun here, the pending generate
 * call brings the result, while a polling loop beside it only refreshes the progress text; for a
 * job picked up later, the loop also restores the result. The order is stored before the call and
 * forgotten once its pages are shown, so a failed try can fill the form again.
 */
import type { ImageToUiDocument } from "../../../../shared/image-to-ui/documents.ts";
import { type ImageToUiLiveStatus, isPartialSuccess } from "../../../../shared/image-to-ui/jobs.ts";
import type { ImageToUiGenerateRequest } from "../../../../shared/image-to-ui/operations.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { jobFailureText, partialText, progressText } from "../failure-texts.ts";
import { t } from "../texts.ts";
import {
  changedVersion,
  forgetOrder,
  isLetGo,
  isOrdered,
  keepOrder,
  keepOrderOfMissingPage,
  refillForm,
} from "./last-order.ts";
import { resultViewed } from "./result-viewed.ts";
import type { FollowedJob, Workbench } from "./workbench.ts";

const POLL_PAUSE_MS = 1_000;

const isLive = ({ phase }: ImageToUiLiveStatus) => phase === "queued" || phase === "running";

/** Makes a new project, or the next version of the one that is shown. */
export async function generate(workbench: Workbench): Promise<void> {
  const { document, revision, isRefinable, environment, tools } = workbench;
  const refusal = tools.reasonToWait();
  if (refusal) return workbench.say(refusal);
  // An imported page is a model of its own, whose changes the new project would sweep away.
  if (workbench.isDirty) return workbench.say(t("saveBeforeRefining"));
  const inputMode = isRefinable ? "text" : workbench.mode;
  const prompt = workbench.requirement.trim();
  const reason = environment.reasonAgainst(inputMode);
  if (reason) return workbench.say(reason, "error");
  // No wait lies between this check and follow setting the busy flag, so two quick calls can't
  // both start a job.
  if (workbench.isBusy) return;
  if (inputMode === "image" && workbench.inputs.length === 0) return workbench.say(t("pictureMissing"));
  if (inputMode === "text" && !prompt) return workbench.say(t("textMissing"));

  const request: ImageToUiGenerateRequest = {
    jobId: crypto.randomUUID(),
    stack: revision?.generation?.stack ?? workbench.stack,
    prompt,
    inputMode,
    inputIds: isRefinable ? [] : workbench.inputs.map(({ id }) => id),
    ...tools.request(),
    ...(isRefinable && document && revision && { documentId: document.id, parentRevisionId: revision.id }),
  };
  keepOrder(request);
  expectDialog();
  const job = follow(workbench, request.jobId, t("preparing"));
  const isWanted = () => workbench.job === job;
  void poll(workbench, job, false);
  try {
    const made = await workbench.ask(() => workbench.api.generate(request), "generateFailed", isWanted);
    if (!isWanted() || !made) return;
    // The pages are already made, so a failed status call is swallowed and the outcome is told as
    // a full success.
    const status = await workbench.api.generationStatus({ jobId: job.id }).catch(() => undefined);
    if (!isWanted()) return;
    // Cleared before the new document is shown, because the setter picks follow-up or prompt by
    // the version shown at that moment.
    workbench.requirement = "";
    workbench.showDocument(made.value);
    // What costs extra is chosen anew each time.
    Object.assign(workbench, { variantCount: 1, assetBudget: 0 });
    tellViewed(made.value, job.id);
    const ended = status?.ok ? status.value : null;
    if (ended && isPartialSuccess(ended)) return offerMissingPage(workbench, ended);
    forgetOrder();
    if (ended?.phase === "cancelled") workbench.say(t("cancelledWithResult"));
    else workbench.say(t("generated"), "success");
  } finally {
    release(workbench, job);
  }
}

function tellViewed({ id: documentId, revisions }: ImageToUiDocument, jobId: string): void {
  resultViewed.emit({ kind: "image-to-ui-result", documentId, revisionId: revisions.at(-1)?.id ?? null, jobId });
}

export async function cancelGeneration(workbench: Workbench): Promise<void> {
  const { job } = workbench;
  if (!job || job.isCancelling) return;
  job.isCancelling = true;
  workbench.say(t("cancelling"));
  const isWanted = () => workbench.job === job;
  const answer = await workbench.ask(() => workbench.api.cancelGeneration({ jobId: job.id }), "cancelFailed", isWanted);
  // An accepted request leaves the flag set until the job itself ends. A refusal or a failed call
  // clears it, so that the user can try again; the failed call has already shown its own message.
  if (!isWanted() || answer?.value) return;
  job.isCancelling = false;
  if (answer) workbench.say(t("notCancelled"), "error");
  else workbench.changed();
}

/**
 * Filled only after a status answer has come, so a failed call leaves a later visit free to look
 * again. Being weak, it keeps no workbench alive.
 */
const looked = new WeakSet<Workbench>();

/** Picks up, once, a job that an earlier window has left running, or tells how it ended. */
export async function followInterruptedJob(workbench: Workbench, isWanted: () => boolean): Promise<void> {
  // Restoring must not overwrite work begun meanwhile, so this is asked again after the wait. Text
  // in the prompt is accepted only if it equals that of the last order.
  const isUntouched = () =>
    isWanted() &&
    !workbench.isBusy &&
    !workbench.document &&
    !workbench.isDirty &&
    (!workbench.prompt.trim() || isOrdered(workbench)) &&
    workbench.inputs.length === 0;
  if (looked.has(workbench) || !isUntouched()) return;
  const answer = await workbench.ask(() => workbench.api.generationStatus(), "listFailed", isWanted);
  if (!answer || looked.has(workbench) || !isUntouched()) return;
  looked.add(workbench);
  const status = answer.value;
  if (!status) return;
  if (!isLive(status)) return restoreJob(workbench, status, isUntouched);
  const job = follow(workbench, status.jobId, progressText(status));
  void poll(workbench, job, true);
}

function follow(workbench: Workbench, id: string, text: string): FollowedJob {
  const job = { id, text, since: Date.now(), isCancelling: false };
  workbench.job = job;
  workbench.isBusy = true;
  workbench.say("");
  return job;
}

function release(workbench: Workbench, job: FollowedJob): void {
  // A late caller whose job is no longer the current one must not clear the busy flag of its
  // successor.
  if (workbench.job !== job) return;
  workbench.job = null;
  workbench.isBusy = false;
  workbench.changed();
}

/** The call that has started a job also ends it. Only a job that was picked up is ended here. */
async function poll(workbench: Workbench, job: FollowedJob, isPickedUp: boolean): Promise<void> {
  while (workbench.job === job) {
    const answer = await workbench.api.generationStatus({ jobId: job.id }).catch(() => undefined);
    if (workbench.job !== job) return;
    // A failed call and a missing record both give null here; except for the case below, the loop
    // just waits and asks again.
    const status = answer?.ok ? answer.value : null;
    // A single picture leaves no record of its job.
    if (isPickedUp && answer?.ok && !status) return release(workbench, job);
    if (status && !isLive(status)) {
      // The pending generate call still has to deliver the result and release the job, so only the
      // text changes and polling stops.
      if (!isPickedUp) {
        job.text = t(status.phase === "succeeded" ? "storing" : "ending");
        return workbench.changed();
      }
      await restoreJob(workbench, status, () => workbench.job === job);
      return release(workbench, job);
    }
    if (status) {
      job.text = progressText(status);
      workbench.changed();
    }
    await new Promise((resolve) => setTimeout(resolve, POLL_PAUSE_MS));
  }
}

/** A page that was added to a project is ordered again beside it, and the first one of a project in a new project. */
function offerMissingPage(workbench: Workbench, status: ImageToUiLiveStatus): void {
  // The stored count must drop to one before the form is filled from it. The order of a new
  // project has no project id and so doesn't match the one now shown: the form is not filled and,
  // if it is still empty, the longer message appears.
  keepOrderOfMissingPage();
  refillForm(workbench);
  workbench.say(workbench.requirement ? partialText(status) : `${partialText(status)}${t("missingPage")}`);
}

/** A change that came to nothing is tried again in its project: without it, the request would describe a new one. */
async function showChangedProject(workbench: Workbench, isWanted: () => boolean): Promise<void> {
  const { documentId, parentRevisionId } = changedVersion() ?? {};
  if (!documentId || workbench.document) return;
  const read = await workbench.api.read({ documentId }).catch(() => undefined);
  if (!read?.ok || !isWanted()) return;
  workbench.showDocument(read.value);
  const revision = read.value.revisions.find(({ id }) => id === parentRevisionId);
  if (revision) workbench.showRevision(revision);
}

async function restoreJob(workbench: Workbench, status: ImageToUiLiveStatus, isWanted: () => boolean): Promise<void> {
  const { phase, documentId, completedVariants = 0, requestedVariants = 0 } = status;
  if (!documentId) {
    if (isLetGo()) return;
    // The project comes first, because refillForm acts only if the order's project is the one
    // shown.
    await showChangedProject(workbench, isWanted);
    refillForm(workbench);
    if (phase === "interrupted") return workbench.say(t("interrupted"), "error");
    if (phase === "failed") return workbench.say(jobFailureText(status), "error");
    return workbench.say(t("cancelled"));
  }
  const read = await workbench.ask(() => workbench.api.read({ documentId }), "resultUnavailable", isWanted);
  if (!read || !isWanted()) return;
  // Checked before and after showing, since the requirement may then belong to another field with
  // its own restored text. Both checks need the stored order, which is forgotten further down.
  if (isOrdered(workbench)) workbench.requirement = "";
  workbench.showDocument(read.value);
  if (isOrdered(workbench)) workbench.requirement = "";
  tellViewed(read.value, status.jobId);
  // With 1 of 2 pages complete, the missing one is offered. Absent counts become 0 and 0, which
  // passes as complete.
  if (phase !== "cancelled" && completedVariants < requestedVariants) return offerMissingPage(workbench, status);
  forgetOrder();
  if (phase === "cancelled") workbench.say(t("cancelledWithResult"));
  else workbench.say(t("restored"), "success");
}
