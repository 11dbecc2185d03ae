import type { LlmWikiSourceProgress, SourceWorkStage } from "../../../../shared/knowledge/sources.ts";

const REPORT_INTERVAL_MS = 100;

/** What a long run is given to tell its count and to hear of a stop. */
export interface WorkControl {
  signal: AbortSignal;
  onProgress(done: number, total: number): void;
}

/** The imports and promotions that are running. The page is told the count of the latest, and null after the last. */
export class SourceWork {
  readonly #runs = new Map<AbortController, LlmWikiSourceProgress>();
  readonly #publish: (progress: LlmWikiSourceProgress | null) => void;
  #timer: NodeJS.Timeout | undefined;

  constructor(publish: (progress: LlmWikiSourceProgress | null) => void) {
    this.#publish = publish;
  }

  get isRunning(): boolean {
    return this.#runs.size > 0;
  }

  async run<Result>(stage: SourceWorkStage, work: (control: WorkControl) => Promise<Result>): Promise<Result> {
    const stopper = new AbortController();
    const onProgress = (done: number, total: number) => {
      this.#runs.set(stopper, { stage, done, total });
      this.#timer ??= setTimeout(() => this.#report(), REPORT_INTERVAL_MS);
    };
    onProgress(0, 0);
    this.#report();
    try {
      return await work({ signal: stopper.signal, onProgress });
    } finally {
      this.#runs.delete(stopper);
      this.#report();
    }
  }

  /** Without a stage, every run. A stopped run keeps what it has finished. */
  stop(stage?: SourceWorkStage): void {
    for (const [stopper, progress] of this.#runs) {
      if (!stage || stage === progress.stage) stopper.abort();
    }
  }

  #report(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#publish([...this.#runs.values()].at(-1) ?? null);
  }
}
