import { formatElapsed } from "../../../../shared/meetings/elapsed.ts";
import type { MeetingResult } from "../../../../shared/meetings/records.ts";

const MAX_WAITING = 6;
const RETAINED_BLOB_LIMITS = { maxCount: 20, maxBytes: 32 * 1024 * 1024 };
const PROMPT_CHARS = 200;

export interface LiveBatch {
  readonly offsetMs: number;
  /** "dropped": transcription fell behind. "discarded": it was cancelled. */
  status: "pending" | "done" | "failed" | "discarded" | "dropped";
  text: string;
}

type Transcribe = (audio: Blob, initialPrompt: string, offsetMs: number) => Promise<MeetingResult<{ text: string }>>;

export const formatLiveTimestamp = (offsetMs: number): string => `[${formatElapsed(offsetMs)}]`;

/** The transcription of one recording or file, a batch at a time. A late answer can only reach its own run. */
export class BatchRun {
  readonly batches: LiveBatch[] = [];
  name: string;
  /** Where it is saved; null until it may be. */
  meetingDir: string | null = null;
  /** The text as it was last saved. */
  savedMarkdown = "";
  lastFailure = "";
  isCancelled = false;
  /** The recording went on without it. */
  endsEarly = false;
  /** Called with each further text; the next batch waits for it. */
  heard: (() => Promise<unknown>) | null = null;
  readonly #transcribe: Transcribe;
  readonly #changed: () => void;
  readonly #waiting: { batch: LiveBatch; audio: Blob }[] = [];
  /** The sound of batches that got no text, oldest first, for a retry. */
  readonly #retained = new Map<LiveBatch, Blob>();
  #working: Promise<void> | null = null;
  #lastText = "";

  constructor(name: string, transcribe: Transcribe, changed: () => void) {
    this.name = name;
    this.#transcribe = transcribe;
    this.#changed = changed;
  }

  get hasWords(): boolean {
    return this.batches.some(({ text }) => text !== "");
  }

  get hasGaps(): boolean {
    return this.endsEarly || this.batches.some(({ status }) => status !== "done");
  }

  get markdown(): string {
    const wording = ({ status, text }: LiveBatch) =>
      status === "done" ? text : status === "failed" ? "（该片段转写失败）" : "（该片段未转写）";
    return this.batches.map((batch) => `${formatLiveTimestamp(batch.offsetMs)} ${wording(batch)}`).join("\n");
  }

  handleLiveBatchBlob(audio: Blob, offsetMs: number): void {
    const batch: LiveBatch = { offsetMs, status: "pending", text: "" };
    this.batches.push(batch);
    this.#dispatchLiveBatch(batch, audio);
  }

  isLiveBatchRetryable(batch: LiveBatch): boolean {
    return (batch.status === "failed" || batch.status === "dropped") && this.#retained.has(batch);
  }

  retryLiveBatch(batch: LiveBatch): void {
    if (!this.isLiveBatchRetryable(batch)) return;
    batch.status = "pending";
    this.#dispatchLiveBatch(batch, this.#retained.get(batch)!);
  }

  /** The batch in flight still gets its text. */
  cancel(): void {
    this.isCancelled = true;
    for (const { batch } of this.#waiting.splice(0)) batch.status = "discarded";
    this.#retained.clear();
    this.#changed();
  }

  async waitForLiveBatchesSettled(): Promise<void> {
    await this.#working;
  }

  /** The service may be back by now. One at a time, so that none is dropped again. */
  async settleWithRetries(): Promise<void> {
    await this.#working;
    for (const batch of this.batches) {
      this.retryLiveBatch(batch);
      await this.#working;
    }
  }

  #dispatchLiveBatch(batch: LiveBatch, audio: Blob): void {
    if (this.#waiting.length === MAX_WAITING) {
      const oldest = this.#waiting.shift()!;
      oldest.batch.status = "dropped";
      this.#retainBlob(oldest.batch, oldest.audio);
    }
    this.#waiting.push({ batch, audio });
    this.#working ??= this.#work();
    this.#changed();
  }

  async #work(): Promise<void> {
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      await this.#submitLiveBatch(next.batch, next.audio);
      this.#changed();
      if (next.batch.text) await this.heard?.();
    }
    this.#working = null;
  }

  async #submitLiveBatch(batch: LiveBatch, audio: Blob): Promise<void> {
    const prompt = this.#lastText.slice(-PROMPT_CHARS).replace(/^\p{Surrogate}/u, "");
    const attempt = () => this.#transcribe(audio, prompt, batch.offsetMs);
    const first = await attempt();
    const result = first.ok || this.isCancelled ? first : await attempt();
    this.#retained.delete(batch);
    batch.status = result.ok ? "done" : "failed";
    this.lastFailure = result.ok ? "" : result.error;
    if (result.ok) {
      batch.text = result.text.trim();
      this.#lastText = batch.text;
    } else if (!this.isCancelled) this.#retainBlob(batch, audio);
  }

  #retainBlob(batch: LiveBatch, audio: Blob): void {
    const retained = this.#retained.set(batch, audio);
    const { maxCount, maxBytes } = RETAINED_BLOB_LIMITS;
    for (const oldest of retained.keys()) {
      const bytes = [...retained.values()].reduce((sum, { size }) => sum + size, 0);
      if (retained.size <= maxCount && bytes <= maxBytes) return;
      retained.delete(oldest);
    }
  }
}
