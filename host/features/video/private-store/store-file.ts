/*
 * Keeps the private store's state as one JSON document and lets reads and changes through one at a
 * time. A change reads the document afresh, edits it in memory and writes it back whole before the
 * next one starts. A missing or unparsable document goes to recovery, and an empty state is used
 * if that gives nothing.
 */
import { mkdir, readFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { createSerialQueue, type SerialQueue } from "../../../../shared/serial-queue.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { keepFirst, keepPrevious, recoverFile } from "../../../core/storage/damaged-files.ts";
import { assertExistingPathHasNoSymbolicLinks, assertNoSymbolicLinks, isNotFound } from "../files/link-free-path.ts";
import type { VideoCorvantaAttachmentRecord } from "./attachment-bindings.ts";
import type { VideoCorvantaRenderRecord } from "./render-records.ts";

export interface VideoCorvantaPrivateStoreState {
  version: 1;
  attachments: VideoCorvantaAttachmentRecord[];
  /** Oldest first. */
  renders: VideoCorvantaRenderRecord[];
}

export interface StoreFile {
  /** Reads afresh, after every change that was queued before. */
  read(): Promise<VideoCorvantaPrivateStoreState>;
  /** `change` edits the document in place. If it throws, nothing is written. */
  mutate<Result>(change: (state: VideoCorvantaPrivateStoreState) => Result): Promise<Result>;
}

/**
 * Shared by the whole module, so that two stores opened on one folder can't overwrite each other's
 * changes. The key is the resolved path, and the queue holds only within this process.
 */
const mutationQueuesByRoot = new Map<string, SerialQueue>();

const holds = { "zh-CN": "品牌视频的附件和渲染记录", "en-US": "The attachments and renders of branded videos" };

/** A file of another release makes every operation fail, and is never overwritten. */
export function openStoreFile(folder: string): StoreFile {
  const root = resolve(folder);
  const statePath = join(root, "private-store.json");
  const inTurn = mutationQueuesByRoot.get(root) ?? createSerialQueue();
  mutationQueuesByRoot.set(root, inTurn);

  async function persist(state: VideoCorvantaPrivateStoreState): Promise<void> {
    // The folder may not exist yet, so what is there is checked before mkdir, which would follow a
    // linked parent, and the path is checked again once it exists.
    await assertExistingPathHasNoSymbolicLinks(root);
    await mkdir(root, { recursive: true, mode: 0o700 });
    await assertNoSymbolicLinks(root);
    // Has to run while the old document is still in place; keepFirst follows once the new one is
    // written.
    keepPrevious(statePath);
    await writeFileAtomic(statePath, JSON.stringify(state), { mode: 0o600 });
    keepFirst(statePath);
  }

  return {
    read: () => inTurn(() => readState(statePath)),
    mutate: (change) =>
      inTurn(async () => {
        const state = await readState(statePath);
        // The result isn't awaited before the write, so `change` must finish its edits
        // synchronously.
        const result = change(state);
        await persist(state);
        return result;
      }),
  };
}

async function readState(statePath: string): Promise<VideoCorvantaPrivateStoreState> {
  let state: unknown;
  try {
    state = JSON.parse(await readFile(statePath, "utf8"));
  } catch (error) {
    // Other failures, such as a denied read, are passed on. Taking them for a missing file would
    // let the next write replace good data with an empty state.
    if (!isNotFound(error) && !(error instanceof SyntaxError)) throw error;
    state = recoverFile<unknown>(statePath, { parse: JSON.parse, holds });
    if (state === null) return { version: 1, attachments: [], renders: [] };
  }
  // A recovered document goes through this check as well.
  if (!isRecord(state) || state.version !== 1 || !Array.isArray(state.attachments) || !Array.isArray(state.renders))
    throw new Error("Video Corvanta private store has an unsupported format");
  return { version: 1, attachments: state.attachments, renders: state.renders };
}
