/*
 * Appends timed events to a bounded JSONL log and carries one transaction across a restart by
 * means of a handoff file. The old process writes that file; the new one reads it on construction,
 * takes over its transaction id and completes it once the renderer is ready. Spans are measured
 * with the monotonic clock, while the restart is measured with the wall clock. File errors are
 * swallowed throughout, so the log may have gaps.
 */
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { z } from "zod";
import { count, nonEmptyText } from "../../../../shared/schemas.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { createBoundedJsonlLog } from "../../../core/storage/bounded-jsonl-log.ts";
import { sanitizeDesktopUpdateValue } from "./log-sanitizers.ts";

const RestartHandoff = z.object({
  schemaVersion: z.literal(1),
  transactionId: nonEmptyText,
  requestedAtEpochMs: z.number(),
  fromVersion: z.string(),
  fromInternalVersion: count,
  toVersion: z.string(),
  toInternalVersion: z.int().positive(),
});
/** What the process that restarts leaves for the one that follows it. */
export type RestartHandoff = z.infer<typeof RestartHandoff>;
type RestartVersions = Omit<RestartHandoff, "schemaVersion" | "transactionId" | "requestedAtEpochMs">;

/**
 * Anything that doesn't fit the schema, another `schemaVersion` included, counts as no handoff.
 */
export const parseRestartHandoff = (value: unknown): RestartHandoff | null =>
  RestartHandoff.safeParse(value).data ?? null;

export interface TimingTraceOptions {
  handoffPath: string;
  logPath: string;
  /**
   * Wall-clock time in epoch milliseconds, as it is subtracted from `nowMs`.
   */
  processStartedAtMs: number;
  recordProcessStart: boolean;
  /**
   * A value that isn't a positive safe integer turns the log off.
   */
  maxLogBytes?: number;
  nowMs?(): number;
  monotonicMs?(): number;
  processId?: number;
  transactionId?(): string;
}

/** Logs how long a start and an update take, under one transaction id across the restart. It never throws. */
export class DesktopUpdateTimingTrace {
  readonly #options: TimingTraceOptions;
  readonly #nowMs: () => number;
  readonly #monotonicMs: () => number;
  readonly #transactionId: string;
  /**
   * Start times by span name, so two spans of the same name can't overlap: the second start
   * replaces the first.
   */
  readonly #spanStarts = new Map<string, number>();
  #handoff: RestartHandoff | null;

  constructor(options: TimingTraceOptions) {
    this.#options = options;
    this.#nowMs = options.nowMs ?? Date.now;
    this.#monotonicMs = options.monotonicMs ?? (() => performance.now());
    // Has to come before the transaction id, which is taken from the handoff if there is one.
    this.#handoff = this.#readRestartHandoff();
    this.#transactionId = this.#handoff?.transactionId ?? (options.transactionId ?? randomUUID)();
    // Dated back to the start of the process, which makes its `processElapsedMs` 0.
    if (options.recordProcessStart) this.#writeRecord("process_started", {}, undefined, options.processStartedAtMs);
  }

  mark(event: string, details: object = {}): void {
    this.#writeRecord(event, details);
  }

  begin(span: string, details: object = {}): void {
    this.#spanStarts.set(span, this.#monotonicMs());
    this.#writeRecord(`${span}_started`, details);
  }

  /**
   * A span from 1,200 to 1,950 is logged with 750 ms. Without a matching `begin` the record is
   * still written, but has no duration.
   */
  end(span: string, details: object = {}): void {
    const start = this.#spanStarts.get(span);
    this.#spanStarts.delete(span);
    const durationMs = start === undefined ? undefined : Math.max(0, this.#monotonicMs() - start);
    this.#writeRecord(`${span}_finished`, details, durationMs);
  }

  writeRestartHandoff(versions: RestartVersions): void {
    bestEffort(() => {
      const request = { transactionId: this.#transactionId, requestedAtEpochMs: this.#nowMs() };
      const handoff: RestartHandoff = { schemaVersion: 1, ...request, ...versions };
      writeFileAtomicSync(this.#options.handoffPath, `${JSON.stringify(handoff, null, 2)}\n`);
      // Reached only after the file is written, so a failed write leaves the former handoff in
      // memory and logs nothing.
      this.#handoff = handoff;
      this.mark("update_restart_handoff_written", versions);
    });
  }

  getRestartHandoff(): RestartHandoff | null {
    // A copy, so callers can't change the handoff held here.
    return structuredClone(this.#handoff);
  }

  clearRestartHandoff(reason: string): void {
    // The file is looked for as well, since it may exist without a handoff in memory.
    if (!this.#handoff && !existsSync(this.#options.handoffPath)) return;
    this.#dropHandoff();
    this.mark("update_restart_handoff_cleared", { reason });
  }

  /**
   * Closes the restart whether or not the expected version is running; `versionMatched` records
   * which it was.
   */
  completeRestartHandoff(current: { currentVersion: string; currentInternalVersion: number }): void {
    if (!this.#handoff) return;
    const { requestedAtEpochMs, fromVersion, fromInternalVersion, toVersion, toInternalVersion } = this.#handoff;
    const now = this.#nowMs();
    const details = {
      processToRendererMs: Math.max(0, now - this.#options.processStartedAtMs),
      fromVersion,
      fromInternalVersion,
      toVersion,
      toInternalVersion,
      ...current,
      versionMatched: toVersion === current.currentVersion && toInternalVersion === current.currentInternalVersion,
    };
    // Two processes share no monotonic clock, so the wall clock has to do: requested at 10,000 and
    // ready at 14,500 gives 4,500 ms. A clock set back in between gives 0.
    this.#writeRecord("update_restart_renderer_ready", details, Math.max(0, now - requestedAtEpochMs));
    this.#dropHandoff();
  }

  #readRestartHandoff(): RestartHandoff | null {
    const { handoffPath } = this.#options;
    const handoff = bestEffort(() => parseRestartHandoff(JSON.parse(readFileSync(handoffPath, "utf8"))));
    // An unusable file is deleted, so the next start doesn't stumble over it. A valid one stays
    // until it is completed or cleared.
    if (!handoff) this.#dropHandoff();
    return handoff ?? null;
  }

  #dropHandoff(): void {
    this.#handoff = null;
    bestEffort(() => rmSync(this.#options.handoffPath, { force: true }));
  }

  #writeRecord(event: string, details: object, durationMs?: number, atEpochMs = this.#nowMs()): void {
    const { logPath, maxLogBytes, processStartedAtMs, processId = process.pid } = this.#options;
    if (maxLogBytes !== undefined && !(Number.isSafeInteger(maxLogBytes) && maxLogBytes > 0)) return;
    bestEffort(() => {
      // `JSON.stringify` leaves out an undefined `durationMs`. The details are sanitized here, so
      // callers may pass errors and addresses as they are.
      const record = {
        schemaVersion: 1,
        event,
        at: new Date(atEpochMs).toISOString(),
        atEpochMs,
        processElapsedMs: Math.max(0, atEpochMs - processStartedAtMs),
        processId,
        transactionId: this.#transactionId,
        durationMs,
        details: sanitizeDesktopUpdateValue("details", details),
      };
      createBoundedJsonlLog(logPath, { maxFileBytes: maxLogBytes, maxRotatedFiles: 1 }).append(JSON.stringify(record));
    });
  }
}

function bestEffort<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch {
    // A lost measurement is better than a start or an update that fails over it.
    return undefined;
  }
}
