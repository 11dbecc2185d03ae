/*
 * Keeps one chain per session in memory and mirrors the map to a snapshot file, if one is given.
 * The constructor restores that file before any other call can run. Later changes to a live chain
 * pass through one private method, which refuses ended chains, raises the version, notes the event
 * and writes the file. Nothing is emitted here; callers read the returned chain or the last
 * event's name.
 */
import { existsSync } from "node:fs";
import type { TaskChain, TaskChainEventName } from "../../../shared/session/progress/task-chain.ts";
import { isLiveChain } from "../../../shared/session/progress/task-chain.ts";
import { nowIso } from "../../core/clock.ts";
import { type ChainEntry, readChainSnapshot, writeChainSnapshot } from "./chain-snapshot.ts";

export interface TaskChainOptions {
  /** Without it the chains live in memory only. */
  snapshotFile?: string;
  /** Read once, while the snapshot file doesn't exist. */
  legacySnapshotFile?: string;
  now?: () => string;
}

interface Step {
  percent?: number;
  at?: string;
}

/** The latest multi-turn task of each session. A change returns null when the session has no live chain. */
export class TaskChainManager {
  /**
   * Setting an existing key keeps its place in a Map. The oldest entries, which the snapshot
   * writer drops first, are therefore those of the sessions that entered the map first, not of
   * those left unchanged the longest.
   */
  readonly #entries = new Map<string, ChainEntry & { lastEvent: TaskChainEventName }>();
  readonly #snapshotFile: string | undefined;
  readonly #now: () => string;

  constructor({ snapshotFile, legacySnapshotFile, now = nowIso }: TaskChainOptions = {}) {
    this.#snapshotFile = snapshotFile;
    this.#now = now;
    // Once the snapshot file exists, the legacy file is ignored, even if the newer one can't be
    // read. If neither exists, the reader returns an empty list and the manager starts empty.
    if (snapshotFile) this.#restore(existsSync(snapshotFile) ? snapshotFile : (legacySnapshotFile ?? snapshotFile));
  }

  getChain(sessionId: string): TaskChain | null {
    return this.#entries.get(sessionId)?.chain ?? null;
  }

  lastEventName(sessionId: string): TaskChainEventName | null {
    return this.#entries.get(sessionId)?.lastEvent ?? null;
  }

  listLiveSessions(): string[] {
    return [...this.#entries.values()].filter(({ chain }) => isLiveChain(chain)).map(({ sessionId }) => sessionId);
  }

  /** Replaces whatever chain the session had. */
  startChain(
    sessionId: string,
    kind: string,
    rootTurnMessageId: string,
    phase: string,
    { percent = 0, state = "active", at = this.#now() }: Step & { state?: TaskChain["state"] } = {},
  ): TaskChain {
    // The sequence outlives the chain it numbered, also across a restart, so a replacement gets a
    // new id: chain-live-1 is followed by chain-live-2.
    const sequence = (this.#entries.get(sessionId)?.sequence ?? 0) + 1;
    const chain: TaskChain = {
      chainId: `chain-${sessionId}-${sequence}`,
      kind,
      rootTurnMessageId,
      turnMessageIds: [rootTurnMessageId],
      phase,
      progress: { percent },
      state,
      version: 1,
      updatedAt: at,
    };
    this.#entries.set(sessionId, { sessionId, sequence, chain, lastEvent: "chain_started" });
    this.#write();
    return chain;
  }

  setPhase(sessionId: string, phase: string, { percent = 0, at }: Step = {}): TaskChain | null {
    // The default of 0 can't lower anything, so a phase without a percentage keeps the progress
    // reached.
    return this.#change(sessionId, "chain_phase_changed", at, (chain) => ({ phase, ...advanced(chain, percent) }));
  }

  setProgress(sessionId: string, percent: number, at?: string): TaskChain | null {
    return this.#change(sessionId, "chain_progress", at, (chain) => advanced(chain, percent));
  }

  setAwaitingApproval(sessionId: string, awaiting: boolean, at?: string): TaskChain | null {
    const state = awaiting ? "awaiting_approval" : "active";
    // The phase text stays as it is; only the state changes, though the event is the one for a
    // phase change.
    return this.#change(sessionId, "chain_phase_changed", at, () => ({ state }));
  }

  appendTurn(sessionId: string, turnMessageId: string, at?: string): TaskChain | null {
    // A Set keeps the first occurrence, so a repeated turn stays in its place and the root stays
    // first. The list is copied, which leaves chains handed out earlier untouched.
    return this.#change(sessionId, "chain_turn_appended", at, ({ turnMessageIds }) => ({
      turnMessageIds: [...new Set([...turnMessageIds, turnMessageId])],
    }));
  }

  endChain(sessionId: string, state: "completed" | "failed", phase: string, at?: string): TaskChain | null {
    // A failed chain keeps the progress it had; only completion sets 100.
    return this.#change(sessionId, "chain_ended", at, ({ progress }) => ({
      state,
      phase,
      progress: state === "completed" ? { percent: 100 } : progress,
    }));
  }

  #change(
    sessionId: string,
    event: TaskChainEventName,
    at: string | undefined,
    changes: (chain: TaskChain) => Partial<TaskChain>,
  ): TaskChain | null {
    const entry = this.#entries.get(sessionId);
    // An ended chain is final: a late change neither alters it nor writes the file, and only
    // startChain can replace it.
    if (!entry || !isLiveChain(entry.chain)) return null;
    const chain = revised(entry.chain, changes(entry.chain), at ?? this.#now());
    this.#entries.set(sessionId, { ...entry, chain, lastEvent: event });
    // Progress comes often and is worth nothing after a restart.
    if (event !== "chain_progress") this.#write();
    return chain;
  }

  /** Nothing carries on a chain that was live when the process ended, so it fails visibly instead of hanging. */
  #restore(file: string): void {
    const entries = readChainSnapshot(file);
    const interruption = { phase: "interrupted-by-restart", state: "failed" } as const;
    const restartedAt = this.#now();
    for (const entry of entries) {
      const chain = isLiveChain(entry.chain) ? revised(entry.chain, interruption, restartedAt) : entry.chain;
      // The last event isn't stored. No restored chain is live any more, so this name fits them
      // all.
      this.#entries.set(entry.sessionId, { ...entry, chain, lastEvent: "chain_ended" });
    }
    // The entries still hold the states as read, so a live one here means a chain was just failed.
    // Storing that keeps the next restart from raising its version again. Entries from the legacy
    // file are written even if all had ended, as the snapshot file doesn't exist yet.
    if (entries.some(({ chain }) => file !== this.#snapshotFile || isLiveChain(chain))) this.#write();
  }

  #write(): void {
    if (this.#snapshotFile) writeChainSnapshot(this.#snapshotFile, [...this.#entries.values()]);
  }
}

function revised(chain: TaskChain, changes: Partial<TaskChain>, updatedAt: string): TaskChain {
  // Version and time come after the spread, so no change can override them.
  return { ...chain, ...changes, version: chain.version + 1, updatedAt };
}

function advanced({ progress }: TaskChain, percent: number): Pick<TaskChain, "progress"> {
  // A late or smaller figure is ignored: at 60, a report of 30 leaves 60.
  return { progress: { percent: Math.max(progress.percent, percent) } };
}
