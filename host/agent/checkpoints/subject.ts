import type { ToolLoopCheckpoint } from "../../../shared/agent/tool-records.ts";
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";

export interface CheckpointState {
  /** The checkpoint from which each session can resume. */
  readonly toolLoopCheckpoints: Map<string, ToolLoopCheckpoint>;
  /** The highest revision logged for each session and checkpoint key; it outlives the checkpoint itself. */
  readonly toolLoopCheckpointHeads: Map<string, Map<string, number>>;
}

export const checkpoints: Subject<CheckpointState, typeof operations> = {
  operations,
  createState: () => ({ toolLoopCheckpoints: new Map(), toolLoopCheckpointHeads: new Map() }),
  bySession: (host) => [host.toolLoopCheckpoints, host.toolLoopCheckpointHeads],
  restore: (host) => host.restoreToolLoopCheckpoints(),
};
