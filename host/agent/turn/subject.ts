import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";
import type { RecalledMemory } from "./preparation/recall-memory.ts";

interface TurnState {
  readonly recalledMemoryBySession: Map<string, RecalledMemory>;
}

export const turn: Subject<TurnState, typeof operations> = {
  operations,
  createState: () => ({ recalledMemoryBySession: new Map() }),
  bySession: (host) => [host.recalledMemoryBySession],
};
