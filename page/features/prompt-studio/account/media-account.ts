// Reads of the account's media. Whatever was read for an account that has changed since comes back empty.
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { ImageBatchResponse, PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { Session } from "../../../../shared/session/session.ts";

type MediaApi = Pick<
  CorvantaApi,
  "getPromptCorvantaMediaTasks" | "readPromptCorvantaMediaSessions" | "recoverPromptCorvantaImageTask"
>;

export interface PromptCorvantaMediaAccountAccess {
  epoch(): number;
  /** False as soon as the account begins to change. */
  isCurrent(epoch: number): boolean;
  /** Called before the account changes. */
  suspend(): void;
  resume(): void;
  tasks(): Promise<PromptCorvantaMediaTask[]>;
  /** Those of the threads that the account owns. */
  sessions(ids: string[]): Promise<Session[]>;
  recoverImage(logicalTaskId: string): Promise<ImageBatchResponse | null>;
}

/** `resetView` empties whatever shows the account's work. */
export function createPromptCorvantaMediaAccountAccess(
  api: MediaApi,
  resetView: () => void,
): PromptCorvantaMediaAccountAccess {
  let generation = 0;
  let isSuspended = false;
  const isCurrent = (epoch: number) => !isSuspended && epoch === generation;

  async function read<Answer>(ask: () => Promise<Answer>, empty: Answer): Promise<Answer> {
    if (isSuspended) return empty;
    const own = generation;
    const answer = await ask();
    return isCurrent(own) ? answer : empty;
  }

  return {
    epoch: () => generation,
    isCurrent,
    suspend() {
      generation++;
      isSuspended = true;
      resetView();
    },
    resume() {
      isSuspended = false;
    },
    tasks: () => read(() => api.getPromptCorvantaMediaTasks(), []),
    sessions: (ids) => read(() => api.readPromptCorvantaMediaSessions(ids), []),
    recoverImage: (logicalTaskId) => read(() => api.recoverPromptCorvantaImageTask({ logicalTaskId }), null),
  };
}
