// The browser forgets its own undo steps whenever a script writes into the text, so the composer keeps them itself.

export interface DraftVersion {
  text: string;
  caret: number;
}

export interface DraftHistory {
  /** Edits of one `kind` that follow each other closely are undone together. */
  record(version: DraftVersion, kind?: string): void;
  undo(): DraftVersion | undefined;
  redo(): DraftVersion | undefined;
  clear(): void;
}

const MAX_VERSIONS = 200;
const MAX_KEPT_CHARACTERS = 20_000_000;
const RUN_PAUSE_MS = 1_000;

/** Fewer of a very long text, each version of which is a copy. */
const versionsToKeep = ({ text }: DraftVersion): number =>
  Math.max(2, Math.min(MAX_VERSIONS, Math.floor(MAX_KEPT_CHARACTERS / (text.length + 1))));

export function createDraftHistory(now: () => number = Date.now): DraftHistory {
  let past: DraftVersion[] = [];
  let future: DraftVersion[] = [];
  let present: DraftVersion = { text: "", caret: 0 };
  let run: { kind: string; at: number } | null = null;

  function step(from: DraftVersion[], to: DraftVersion[]): DraftVersion | undefined {
    const version = from.pop();
    if (!version) return undefined;
    to.push(present);
    present = version;
    run = null;
    return version;
  }

  return {
    record(version, kind) {
      if (version.text === present.text) return;
      const continuesRun = run !== null && run.kind === kind && now() - run.at < RUN_PAUSE_MS;
      if (!continuesRun) past = [...past.slice(1 - versionsToKeep(version)), present];
      present = version;
      future = [];
      run = kind === undefined ? null : { kind, at: now() };
    },
    undo: () => step(past, future),
    redo: () => step(future, past),
    clear() {
      past = [];
      future = [];
      run = null;
    },
  };
}
