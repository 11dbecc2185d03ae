import { randomUUID } from "node:crypto";
import { closeSync, mkdirSync, openSync, readdirSync, rmSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { isText, isTimestamp } from "../../../../shared/rules.ts";
import { nowIso } from "../../clock.ts";
import { resolveLocalAppRoot } from "../../storage/app-storage-layout.ts";
import type { SessionEvent, SessionEventInput } from "../session-event.ts";
import { createSessionEventLog, type SessionEventLog } from "../session-event-log.ts";
import { logIdentifier, logTitle, sessionLogPath, sessionLogPrefix } from "../session-log-names.ts";
import { projectUserLogPayload } from "./light-projection.ts";

export interface UnifiedSessionLogOptions {
  /** Whether task logs are written. */
  enabled?: boolean;
  /** The form in which records enter the task logs. */
  projection?: "full" | "light";
  /** The folder of the evaluation logs, which take every record in full. */
  mirrorRoot?: string;
  mirrorEnabled?: boolean;
  /** Limits of each log file. */
  maxFileBytes?: number;
  maxRotatedFiles?: number;
}

export interface DebugRecord {
  ts: string;
  kind: string;
  sessionId: string;
  payload: Record<string, unknown>;
}

/**
 * The diagnostic logs of the sessions: a task log, which people hand in when a task misbehaves, and an evaluation log
 * of the same records in full. The durable event logs of the sessions are others.
 */
export class UnifiedSessionLog {
  readonly logRoot: string;
  readonly enabled: boolean;
  readonly projection: "full" | "light";
  readonly mirrorRoot: string | undefined;
  readonly mirrorEnabled: boolean;
  readonly options: UnifiedSessionLogOptions;
  /** The open logs by their paths. */
  readonly logs = new Map<string, SessionEventLog>();
  readonly mirrorLogs = new Map<string, SessionEventLog>();
  /** The titles that new files are named after. */
  readonly sessionTitles = new Map<string, string>();
  /** Files of earlier runs: a session keeps its file, whatever its title has become. */
  readonly #earlierPaths = new Map<string, string>();
  warnedOnce = false;

  constructor(logRoot?: string, options: UnifiedSessionLogOptions = {}) {
    this.logRoot = logRoot ?? join(resolveLocalAppRoot(), "logs");
    this.enabled = options.enabled ?? true;
    this.projection = options.projection ?? "full";
    this.mirrorRoot = options.mirrorRoot && resolve(options.mirrorRoot);
    this.mirrorEnabled = Boolean(this.mirrorRoot && options.mirrorEnabled);
    this.options = options;
    for (const root of this.#writtenRoots()) ignoringFailure(() => mkdirSync(root, { recursive: true }));
  }

  getLogRoot(): string {
    return this.logRoot;
  }

  /** Makes the session's files, so that they can be opened before the first record. */
  ensureSession(sessionId: string, title?: string): string {
    const path = this.getSessionLogPath(sessionId, title);
    if (this.enabled) makeFile(this.#open(this.logs, path));
    if (this.mirrorEnabled) {
      makeFile(this.#open(this.mirrorLogs, this.getEvaluationSessionLogPath(sessionId, title)));
    }
    return path;
  }

  getSessionLogPath(sessionId: string, title?: string): string {
    if (!this.sessionTitles.has(sessionId)) {
      const earlier = this.#earlierPath(sessionId);
      if (earlier) return earlier;
      const label = logTitle(title ?? "");
      if (label) this.sessionTitles.set(sessionId, label);
    }
    return sessionLogPath(this.logRoot, logIdentifier(sessionId), this.sessionTitles.get(sessionId));
  }

  getEvaluationLogRoot(): string | undefined {
    return this.mirrorRoot;
  }

  getEvaluationSessionLogPath(sessionId: string, title?: string): string {
    if (!this.mirrorRoot) throw new Error("Evaluation log is not configured");
    return sessionLogPath(this.mirrorRoot, logIdentifier(sessionId), this.sessionTitles.get(sessionId) ?? title);
  }

  getSessionEventLog(sessionId: string, title?: string): SessionEventLog {
    return this.#open(this.logs, this.getSessionLogPath(sessionId, title));
  }

  /** Takes over an event of a durable log; it gets a number of its own here. */
  appendEvent(event: SessionEvent, title?: string): void {
    const { schemaVersion: _form, sequence: _number, ...input } = event;
    this.appendEventToSinks(input, title);
  }

  appendRecord(input: SessionEventInput, title?: string): void {
    this.appendEventToSinks(input, title);
  }

  appendDebug(record: DebugRecord, title?: string): void {
    this.appendLogEvent(record, title);
  }

  /** Never fails: whoever reports what it does must not stumble over the log. */
  appendLogEvent({ ts, kind, sessionId, payload }: DebugRecord, title?: string, logSessionId = sessionId): void {
    try {
      this.appendEventToSinks(
        {
          eventId: `debug-${randomUUID()}`,
          mutationId: `debug-${randomUUID()}`,
          sessionId: logSessionId,
          type: `debug.${kind}`,
          at: isTimestamp(ts) ? ts : nowIso(),
          ts,
          kind,
          source: "host",
          payload,
        },
        title,
      );
    } catch {
      if (!this.warnedOnce) console.warn("[session-log] write failed");
      this.warnedOnce = true;
    }
  }

  appendEventToSinks(input: SessionEventInput, title?: string): void {
    const { sessionId, type, payload } = input;
    if (this.enabled) {
      const shown = this.projection === "light" ? projectUserLogPayload(type, payload) : payload;
      if (shown) this.getSessionEventLog(sessionId, title).append({ ...input, payload: shown });
    }
    if (this.mirrorEnabled) {
      this.#open(this.mirrorLogs, this.getEvaluationSessionLogPath(sessionId, title)).append(input);
    }
  }

  /** Removes the session's files; its durable event log stays. */
  clearSession(sessionId: string, title?: string): void {
    const prefix = sessionLogPrefix(logIdentifier(sessionId));
    for (const root of this.#writtenRoots()) {
      for (const name of namesIn(root)) {
        const isOfSession = name.startsWith(`${prefix}.`) || name.startsWith(`${prefix}-`);
        if (isOfSession && /\.jsonl(\.\d+)?$/.test(name)) ignoringFailure(() => rmSync(join(root, name)));
      }
    }
    this.logs.delete(this.getSessionLogPath(sessionId, title));
    if (this.mirrorRoot) this.mirrorLogs.delete(this.getEvaluationSessionLogPath(sessionId, title));
    this.#earlierPaths.delete(sessionId);
    this.sessionTitles.delete(sessionId);
  }

  #writtenRoots(): string[] {
    return [this.enabled && this.logRoot, this.mirrorEnabled && this.mirrorRoot].filter(isText);
  }

  #earlierPath(sessionId: string): string | undefined {
    const known = this.#earlierPaths.get(sessionId);
    if (known || !this.enabled) return known;
    const prefix = sessionLogPrefix(logIdentifier(sessionId));
    const names = namesIn(this.logRoot);
    const name =
      names.find((entry) => entry.startsWith(`${prefix}-`) && entry.endsWith(".jsonl")) ??
      names.find((entry) => entry === `${prefix}.jsonl`);
    if (!name) return undefined;
    const path = join(this.logRoot, name);
    this.#earlierPaths.set(sessionId, path);
    return path;
  }

  #open(logs: Map<string, SessionEventLog>, path: string): SessionEventLog {
    const log = logs.get(path) ?? createSessionEventLog(path, this.options);
    logs.set(path, log);
    return log;
  }
}

function makeFile({ path }: SessionEventLog): void {
  ignoringFailure(() => {
    mkdirSync(dirname(path), { recursive: true });
    closeSync(openSync(path, "a"));
  });
}

function namesIn(folder: string): string[] {
  return ignoringFailure(() => readdirSync(folder)) ?? [];
}

/** What fails here shows when a record is written, which is when it matters. */
function ignoringFailure<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}
