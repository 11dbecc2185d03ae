import { readFileSync, renameSync } from "node:fs";
import { z } from "zod";
import { isApprovalRecord, needsAttention } from "../../shared/attention/attention-rules.ts";
import {
  SCHEMA_VERSION,
  type TaskAttentionKind,
  type TaskAttentionRecord,
  type TaskAttentionRequest,
  type TaskAttentionSnapshot,
} from "../../shared/attention/records.ts";
import { sanitizeId, sanitizeRequest, sanitizeStoredRecord } from "../../shared/attention/validation.ts";
import { writeFileAtomicSync } from "../core/storage/atomic-file.ts";
import { reportDamaged } from "../core/storage/damaged-files.ts";

/** A record that was read stays this long, so that a repeated report of its outcome raises no new notice. */
export const TOMBSTONE_RETENTION_MS = 30 * 24 * 60 * 60 * 1000;

const StoredFile = z.object({ schemaVersion: z.literal(SCHEMA_VERSION), records: z.array(z.unknown()) });

const holds = { "zh-CN": "未读通知", "en-US": "Your unread notices" };

export interface TaskAttentionCenterOptions {
  filePath: string;
  now?(): number;
  reportError?(error: Error): void;
}

/** Holds the attention records and mirrors them in one file. Everything that it returns is a copy. */
export class TaskAttentionCenter {
  readonly #options: Required<TaskAttentionCenterOptions>;
  readonly #records: Map<string, TaskAttentionRecord>;

  constructor(options: TaskAttentionCenterOptions) {
    this.#options = { now: Date.now, reportError() {}, ...options };
    this.#records = new Map(this.#restore().map((record) => [record.id, record]));
    this.prune();
  }

  get(id: string): TaskAttentionRecord | undefined {
    return structuredClone(this.#records.get(id));
  }

  snapshot(): TaskAttentionSnapshot {
    const records = structuredClone(this.#ordered());
    const waiting = records.filter(needsAttention);
    const count = (...kinds: TaskAttentionKind[]) => waiting.filter(({ kind }) => kinds.includes(kind)).length;
    return {
      schemaVersion: SCHEMA_VERSION,
      records,
      unreadCount: waiting.length,
      imageUnreadCount: count("prompt-image-terminal", "image-to-ui-terminal"),
      videoUnreadCount: count("prompt-video-terminal"),
      dramaUnreadCount: count("prompt-drama-terminal"),
      approvalUnreadCount: count("thread-approval-required"),
    };
  }

  /** A repeated report renews the words of its record, and never makes it unread again. */
  upsert(given: TaskAttentionRequest) {
    const request = sanitizeRequest(given);
    const now = this.#options.now();
    const known = this.#records.get(request.id);
    const { status = request.status, target = request.target } = known ?? {};
    const { createdAtMs = now, unread = true, resolvedAtMs = null } = known ?? {};
    const record = { ...request, status, target, createdAtMs, updatedAtMs: now, unread, resolvedAtMs };
    this.#put(record);
    return { created: !known, record: structuredClone(record), snapshot: this.snapshot() };
  }

  /** Leaves approvals alone: they need attention until they are resolved. */
  markViewed(id: string): TaskAttentionSnapshot {
    const record = this.#records.get(sanitizeId(id));
    if (record?.unread && !isApprovalRecord(record)) {
      this.#put({ ...record, unread: false, updatedAtMs: this.#options.now() });
    }
    return this.snapshot();
  }

  resolve(id: string): TaskAttentionSnapshot {
    const record = this.#records.get(sanitizeId(id));
    if (record?.resolvedAtMs === null && isApprovalRecord(record)) {
      const now = this.#options.now();
      this.#put({ ...record, status: "resolved", unread: false, updatedAtMs: now, resolvedAtMs: now });
    }
    return this.snapshot();
  }

  /** For an approval that waits once more. Returns null unless its record was resolved. */
  reopen(id: string): TaskAttentionRecord | null {
    const record = this.#records.get(id);
    if (!record || record.resolvedAtMs === null) return null;
    const status = "approval-required";
    this.#put({ ...record, status, unread: true, updatedAtMs: this.#options.now(), resolvedAtMs: null });
    return this.get(id) ?? null;
  }

  prune(nowMs = this.#options.now()): TaskAttentionSnapshot {
    const expired = [...this.#records.values()].filter(
      (record) =>
        !needsAttention(record) && nowMs - (record.resolvedAtMs ?? record.updatedAtMs) > TOMBSTONE_RETENTION_MS,
    );
    for (const { id } of expired) this.#records.delete(id);
    if (expired.length > 0) this.#write();
    return this.snapshot();
  }

  #ordered(): TaskAttentionRecord[] {
    return [...this.#records.values()].sort((a, b) => a.createdAtMs - b.createdAtMs || a.id.localeCompare(b.id));
  }

  #put(record: TaskAttentionRecord): void {
    this.#records.set(record.id, record);
    this.#write();
  }

  #write(): void {
    const { filePath, reportError } = this.#options;
    try {
      writeFileAtomicSync(filePath, JSON.stringify({ schemaVersion: SCHEMA_VERSION, records: this.#ordered() }));
    } catch (cause) {
      reportError(new Error("Task attention state could not be persisted", { cause }));
    }
  }

  #restore(): TaskAttentionRecord[] {
    let text: string | undefined;
    try {
      text = readFileSync(this.#options.filePath, "utf8");
      return StoredFile.parse(JSON.parse(text)).records.map(sanitizeStoredRecord);
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code === "ENOENT") return [];
      if (text !== undefined) this.#moveAside();
      this.#options.reportError(new Error("Task attention state could not be restored", { cause }));
      return [];
    }
  }

  #moveAside(): void {
    const { filePath, now } = this.#options;
    const keptAt = `${filePath}.corrupt-${now()}`;
    try {
      renameSync(filePath, keptAt);
      reportDamaged({ holds, keptAt, restored: "nothing" });
    } catch {
      // The next write replaces it.
    }
  }
}
