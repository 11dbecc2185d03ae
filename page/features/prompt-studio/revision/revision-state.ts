// What the image studio keeps of its prompt revisions.
import type { ImageTask } from "../tasks/image-task.ts";
import type { PromptCorvantaAiBinding } from "./binding.ts";
import type { PromptCorvantaAiCollaboration } from "./collaboration.ts";

export interface RevisionSlot {
  collaboration: PromptCorvantaAiCollaboration;
  /** The settings and references that it was made for; with others it is replaced. */
  contextKey: string;
}

/** Where a task that shows a revision from the chat came from. */
export interface RevisionOrigin {
  sessionId: string;
  taskId: string;
  contextVersion: number;
  sourceResultId: string | null;
  /** The proposal as JSON. */
  proposalKey: string;
}

export interface ImageRevisionState {
  /** These four by task. */
  promptCorvantaTaskAiCollaborations: Map<string, RevisionSlot>;
  promptCorvantaTaskAiBindings: Map<string, PromptCorvantaAiBinding>;
  promptCorvantaImageRevisionOrigins: Map<string, RevisionOrigin>;
  /** The latest save of its draft. */
  imageDraftSaveQueues: Map<string, Promise<unknown>>;
  /** Set after the first look for unsent drafts of this account. */
  promptCorvantaRevisionRecoveryAttempted: boolean;
  /** Until then, what the last window has kept stays kept. */
  hasTakenUpImageDrafts: boolean;
  /** The list that was kept last. */
  keptImageTasks: readonly ImageTask[] | undefined;
  /** What the host has of each task. */
  savedImageDrafts: Map<string, string>;
  imageDraftSaveTimer: ReturnType<typeof setTimeout> | undefined;
  hasToldOfFullDisk: boolean;
}

export const createImageRevisionState = (): ImageRevisionState => ({
  promptCorvantaTaskAiCollaborations: new Map(),
  promptCorvantaTaskAiBindings: new Map(),
  promptCorvantaImageRevisionOrigins: new Map(),
  imageDraftSaveQueues: new Map(),
  promptCorvantaRevisionRecoveryAttempted: false,
  hasTakenUpImageDrafts: false,
  keptImageTasks: undefined,
  savedImageDrafts: new Map(),
  imageDraftSaveTimer: undefined,
  hasToldOfFullDisk: false,
});
