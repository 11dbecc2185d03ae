/*
 * Stores the drafts of image tasks and of the video studio on the host, and withdraws image drafts
 * that are no longer wanted. Both kinds of save pass through `saveInTurn`, which queues them by
 * target and refuses an answer that belongs to another session, target or account. The caller gets
 * the stored context back, and a draft that had no thread to continue can take over its session
 * id. A failed save reaches the caller as an error, while a failed dismissal is dropped.
 */
import { draftSessionId, targetIdOf } from "../../../../shared/media/revision/identity.ts";
import type {
  ImageRevisionContext,
  PromptCorvantaRevisionContext,
  VideoRevisionContext,
} from "../../../../shared/media/revision/records.ts";
import type { PromptCorvantaVideoDraftSource, SaveDraftRequest } from "../../../../shared/media/targets/records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { type ImageStudio, updateTask } from "../studio/image-studio.ts";
import type { ImageTask } from "../tasks/image-task.ts";
import type { VideoStudio } from "../video/studio.ts";
import type { PromptCorvantaVideoReference } from "../video/video-records.ts";
import { revisionJobOf } from "./video-context.ts";

const t = defineTexts({
  accountChanged: {
    "zh-CN": "账户已切换，请重新打开当前草稿。",
    "en-US": "The account has changed. Open this draft again.",
  },
});

const UNAVAILABLE = "Prompt Corvanta revision persistence unavailable.";
const CHANGED = "Prompt Corvanta revision context changed while saving.";

/** Keeps a task's draft on the host, which revises what it has stored. Saves of one task run one after another. */
export async function persistPromptCorvantaImageRevisionDraft(
  studio: ImageStudio,
  task: ImageTask,
  context: PromptCorvantaRevisionContext,
): Promise<ImageRevisionContext> {
  const { api } = studio.page;
  // Noted before the save is queued, so a save whose turn comes after a change of account is
  // refused instead of sent.
  const account = studio.imageAccountGeneration;
  if (!api.persistPromptCorvantaRevisionDraft || context.mediaType !== "image") throw new Error(UNAVAILABLE);

  const referenceFiles = task.referenceImages.map(({ id, path, name, role }) => {
    return { clientReferenceId: id, path, name, kind: "image" as const, role };
  });
  const isCurrent = () => studio.imageAccountGeneration === account;
  const save = () => api.persistPromptCorvantaRevisionDraft({ context, referenceFiles });
  const stored = await saveInTurn(studio.imageDraftSaveQueues, context, isCurrent, save);
  if (stored.mediaType !== "image" || stored.contextVersion !== context.contextVersion) throw new Error(CHANGED);

  // The task is looked up again because the creator may have changed during the save. If it is
  // gone or completed, the draft just stored is withdrawn, or it would come back later as unsent.
  const current = studio.panelState.creator.tasks.find(({ id }) => id === task.id);
  if (!current || current.status === "completed") dismissPromptCorvantaImageRevisionDraft(studio, task.id);
  else if (!current.continuationSessionId) updateTask(studio, task.id, { continuationSessionId: stored.sessionId });
  return stored;
}

/** Without `localDraft`, the references and source are those of the studio. */
export async function persistPromptCorvantaVideoRevisionDraft(
  studio: VideoStudio,
  context: PromptCorvantaRevisionContext,
  localDraft: {
    references: readonly PromptCorvantaVideoReference[];
    source?: PromptCorvantaVideoDraftSource | null;
  } = { references: studio.state.references, source: studio.state.videoDraftSource },
): Promise<VideoRevisionContext> {
  const { api } = studio.options;
  if (!api.persistPromptCorvantaRevisionDraft || context.mediaType !== "video") throw new Error(UNAVAILABLE);

  // Built before the wait in the queue, with the context cloned, so edits made meanwhile don't
  // alter what is sent.
  const request: SaveDraftRequest = {
    context: structuredClone(context),
    ...(localDraft.source && { videoDraftSource: { ...localDraft.source } }),
    referenceFiles: context.references.flatMap(({ id }) => {
      // A reference without a local file stays in the context but sends no file entry.
      const local = localDraft.references.find((one) => one.id === id);
      if (!local) return [];
      const { path, name, kind, role } = local;
      return [{ clientReferenceId: id, path, name, kind, role }];
    }),
  };
  const epoch = studio.videoDraftBindingEpoch;
  const isCurrent = () => studio.videoDraftBindingEpoch === epoch;
  const save = () => api.persistPromptCorvantaRevisionDraft(request);
  const stored = await saveInTurn(studio.videoDraftSaveQueues, context, isCurrent, save);
  if (stored.mediaType !== "video") throw new Error(CHANGED);

  // The state is read after the save, so that spreading it keeps edits made in the meantime. The
  // session id is taken over only while the same session, job and prompt are shown; otherwise that
  // is left to a later save.
  const { state } = studio;
  const isShown =
    state.revisionSessionId === context.sessionId &&
    revisionJobOf(state) === context.jobId &&
    state.prompt === context.prompt;
  if (isShown && !state.continuationSessionId) {
    studio.state = { ...state, continuationSessionId: stored.sessionId };
  }
  return stored;
}

/** The host counts versions in the order in which drafts arrive, so a save waits for the one before it. */
async function saveInTurn(
  queues: Map<string, Promise<unknown>>,
  context: PromptCorvantaRevisionContext,
  isCurrent: () => boolean,
  save: () => ReturnType<ImageStudio["page"]["api"]["persistPromptCorvantaRevisionDraft"]>,
): Promise<PromptCorvantaRevisionContext> {
  // For a video the check compares the epoch of the draft binding rather than the account
  // generation.
  const requireAccount = () => {
    if (!isCurrent()) throw new Error(t("accountChanged"));
  };
  const targetId = targetIdOf(context);
  const previous = Promise.resolve(queues.get(targetId));
  // The failure of the save before is swallowed here, as its own caller gets it. Without this, one
  // failed save would fail those queued behind it.
  const saving = previous
    .catch(() => {})
    .then(() => {
      requireAccount();
      return save();
    });
  // No await stands between reading the queue and this line, so two calls in a row can't both
  // follow the same predecessor.
  queues.set(targetId, saving);
  try {
    const answer = await saving;
    // Checked a second time because the change can also happen while the host answers.
    requireAccount();
    if (!answer.ok) throw new Error(answer.message, { cause: answer.code });
    const { context: stored } = answer;
    if (stored.sessionId !== context.sessionId || targetIdOf(stored) !== targetId) throw new Error(CHANGED);
    return stored;
  } finally {
    // If save B was queued while A ran, the entry is B's and A must leave it, or a third save
    // would not wait for B.
    if (queues.get(targetId) === saving) queues.delete(targetId);
  }
}

/** Tells the host that a task's draft was given up or sent, so that it doesn't come back after a restart. */
export function dismissPromptCorvantaImageRevisionDraft({ page: { api } }: ImageStudio, taskId: string): void {
  // The session id is derived from the task id alone, so a draft can be dismissed without its
  // context at hand.
  const draft = { sessionId: draftSessionId("image", taskId), mediaType: "image", taskId, jobId: null } as const;
  // A task that was never revised has no draft, which is a refusal too.
  api.dismissPromptCorvantaRevisionDraft?.(draft).catch(() => {});
}

/** For a batch: a completed task has nothing left to send. */
export function dismissSettledPromptCorvantaImageRevisionDrafts(
  studio: ImageStudio,
  tasks: readonly ImageTask[],
): void {
  for (const { id, status } of tasks) {
    if (status === "completed") dismissPromptCorvantaImageRevisionDraft(studio, id);
  }
}
