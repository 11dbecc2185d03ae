/*
 * Shows a revision that was proposed in a chat on a draft task of the image studio. The exported
 * function looks for a pending task whose recorded origin has the same target, or else queues a
 * new task built from the revision's context. Unless the very same proposal is already open or
 * applied there, it installs a collaboration that holds the proposal. The studio's maps of origins
 * and collaborations are both keyed by task id, and a later call reads them to find the task
 * again.
 */
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { PromptCorvantaRevisionProposal } from "../../../../shared/media/revision/records.ts";
import type { ImageRevision } from "../handoff/revision-target.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import {
  createPromptCorvantaTask,
  hasPrompt,
  type ImageTask,
  isPromptCorvantaTaskEditable,
} from "../tasks/image-task.ts";
import { appendPromptCorvantaTask } from "../tasks/task-queue.ts";
import { createPromptCorvantaAiCollaboration } from "./collaboration.ts";
import { promptCorvantaImageAiContext, promptCorvantaImageAiContextKey } from "./image-context.ts";
import { promptCorvantaAiVariables } from "./prompt-variables.ts";
import type { RevisionOrigin } from "./revision-state.ts";
import { notifyFull, showInCreator } from "./show-in-creator.ts";

/** Shows a revision from a chat on a task of its own, or on the one that it already has. Returns false without room. */
export function openPromptCorvantaImageRevision(studio: ImageStudio, revision: ImageRevision): boolean {
  const { sourceResult } = revision;
  const origin = originOf(revision);
  const pending = studio.panelState.creator.tasks.filter(({ status }) => status !== "completed");
  const shown = pending.find(({ id }) => isSameTarget(studio.promptCorvantaImageRevisionOrigins.get(id), origin));
  const task = taskFor(revision);
  // The blank draft makes way only when a new task needs a place; a task that is already shown
  // leaves the queue as it is.
  const tasks = shown ? pending : appendPromptCorvantaTask(withoutStub(pending), task);
  // A draft without a prompt gives the new task its id.
  const selected = shown ?? tasks.find(({ referenceImages }) => referenceImages === task.referenceImages);
  // The new task is recognised by its array of reference images, which taskFor creates afresh, so
  // no other task can hold the same one. If none has it, the queue didn't take the task, and no
  // origin or collaboration has been stored yet.
  if (!selected) {
    notifyFull(studio);
    return false;
  }

  // This must come before the origin is stored, because isWorkedOn compares the new proposal with
  // the origin of the last call.
  if (!isWorkedOn(studio, selected.id, origin)) install(studio, selected, revision);
  studio.promptCorvantaImageRevisionOrigins.set(selected.id, origin);
  studio.promptCorvantaExpandedTaskId = selected.id;
  studio.promptCorvantaTaskExpandSuppressedId = null;
  const dirty = isPromptCorvantaTaskEditable(selected);
  showInCreator(studio, { tasks, selected, source: sourceResult, dirty });
  return true;
}

function originOf({ context, proposal, sourceResult }: ImageRevision): RevisionOrigin {
  const { sessionId, taskId, contextVersion } = context;
  // As text, two proposals with equal content in the same key order count as one, even if they are
  // different objects.
  const proposalKey = JSON.stringify(proposal);
  return { sessionId, taskId, contextVersion, sourceResultId: sourceResult?.id ?? null, proposalKey };
}

/**
 * Leaves the proposal out, so that another proposal for the same session, task, context version
 * and source result goes to the task that already shows that target.
 */
const isSameTarget = (known: RevisionOrigin | undefined, { proposalKey: _, ...target }: RevisionOrigin): boolean =>
  known !== undefined && Object.entries(target).every(([name, value]) => known[name as keyof RevisionOrigin] === value);

function taskFor({ context, sourceResult, referenceImages }: ImageRevision): ImageTask {
  const { prompt, settings, sessionId } = context;
  const { aspectRatio, model, billingMode, resolution } = settings;
  return createPromptCorvantaTask({
    prompt,
    aspectRatio,
    model,
    ...(billingMode === "velmora" && { ...gatewayBilling, ...(resolution && { resolution }) }),
    referenceImages: referenceImages.map((image) => ({ ...image })),
    inspiration: sourceResult?.promptCorvanta?.inspiration ?? null,
    continuationSessionId: sessionId,
    result: sourceResult && { ...sourceResult },
  });
}

function withoutStub(tasks: readonly ImageTask[]): ImageTask[] {
  const stub = tasks.findIndex(
    (task) => task.status === "draft" && !hasPrompt(task) && task.referenceImages.length === 0 && !task.result,
  );
  // Without a stub the index is -1, which matches nothing, so the whole list stays. Of several
  // stubs only the first goes.
  return tasks.filter((_, index) => index !== stub);
}

/** True if the user has this very proposal before them, or has applied it. */
function isWorkedOn(studio: ImageStudio, taskId: string, { proposalKey }: RevisionOrigin): boolean {
  const known = studio.promptCorvantaImageRevisionOrigins.get(taskId);
  const snapshot = studio.promptCorvantaTaskAiCollaborations.get(taskId)?.collaboration.snapshot();
  // If the proposal is gone and wasn't applied, the same revision is installed again.
  const isOpen = snapshot?.state === "applied" || snapshot?.proposal !== undefined;
  return known?.proposalKey === proposalKey && isOpen;
}

function install(studio: ImageStudio, task: ImageTask, { context: revised, proposal }: ImageRevision): void {
  const context = promptCorvantaImageAiContext(task, revised.contextVersion, revised.preservedConstraints);
  // Pairs the references by position, as the task's images were copied in that order. If the
  // second reference is "r2" and the task's second image is "x", a suggestion for "r2" then names
  // "x"; without an image at that place the id stays.
  const ownIds = new Map(revised.references.map(({ id }, index) => [id, task.referenceImages[index]?.id ?? id]));
  const own: PromptCorvantaRevisionProposal = {
    ...proposal,
    sessionId: context.sessionId,
    taskId: context.taskId,
    contextVersion: context.contextVersion,
    settings: { ...proposal.settings },
    referenceSuggestions: proposal.referenceSuggestions.map(({ referenceId, role }) => ({
      referenceId: ownIds.get(referenceId) ?? referenceId,
      role,
    })),
  };
  const variables = promptCorvantaAiVariables(task.prompt);
  studio.promptCorvantaTaskAiCollaborations.set(task.id, {
    collaboration: createPromptCorvantaAiCollaboration({ context, variables, proposal: own }),
    contextKey: promptCorvantaImageAiContextKey(task),
  });
}
