import { existsSync, readFileSync } from "node:fs";
import { z } from "zod";
import { writeFileAtomicSync } from "../../../../core/storage/atomic-file.ts";
import { recoverFile } from "../../../../core/storage/damaged-files.ts";
import { isReminderOffset } from "../../items/item-rules.ts";
import { acquireReminderDedupFileLock } from "./owned-folder-lock.ts";

export const StoredSnooze = z
  .object({
    offsetMinutes: z.number().refine(isReminderOffset),
    dueAt: z.int(),
    expiresAt: z.int(),
    triggerId: z.string().min(1),
  })
  .refine(({ dueAt, expiresAt }) => dueAt < expiresAt);
export type StoredSnooze = z.infer<typeof StoredSnooze>;

const expiries = z.record(z.string(), z.int());

const ReminderDedupFile = z.object({
  version: z.literal(1),
  claims: expiries,
  dismissals: expiries.default({}),
  snoozes: z.record(z.string(), StoredSnooze).default({}),
});

export interface DedupEntries {
  /** Expiries, by reminder key. */
  claims: Map<string, number>;
  /** Expiries, by occurrence id. */
  dismissals: Map<string, number>;
  snoozes: Map<string, StoredSnooze>;
}

const holds = {
  "zh-CN": "日程提醒的记录（有些提醒可能会再响一次）",
  "en-US": "The record of given reminders (some may come once more)",
};

/**
 * While the file can't be read or written, every operation gives its fallback: no reminder is better than one twice. Each
 * reads it anew, so that a disk that was full for a moment doesn't silence the reminders that follow.
 */
export class FileReminderDedupPersistence {
  readonly #filePath: string;

  constructor(filePath: string) {
    this.#filePath = filePath;
    // A file that is no JSON would silence the reminders for good.
    if (existsSync(filePath)) recoverFile<unknown>(filePath, { parse: JSON.parse, holds });
  }

  /** Reads the file under its lock, and writes what `work` has changed. Any failure gives the fallback. */
  withFileLock<Result>(fallback: Result, work: (entries: DedupEntries) => Result): Result {
    const lock = acquireReminderDedupFileLock(this.#filePath);
    if (!lock) return fallback;
    try {
      const entries = this.#read();
      const before = textOf(entries);
      const result = work(entries);
      const after = textOf(entries);
      if (after !== before) writeFileAtomicSync(this.#filePath, after);
      return result;
    } catch {
      return fallback;
    } finally {
      lock.release();
    }
  }

  status(): "ready" | "corrupt" {
    try {
      this.#read();
      return "ready";
    } catch {
      return "corrupt";
    }
  }

  #read(): DedupEntries {
    const stored = existsSync(this.#filePath)
      ? JSON.parse(readFileSync(this.#filePath, "utf8"))
      : { version: 1, claims: {} };
    const { claims, dismissals, snoozes } = ReminderDedupFile.parse(stored);
    return {
      claims: new Map(Object.entries(claims)),
      dismissals: new Map(Object.entries(dismissals)),
      snoozes: new Map(Object.entries(snoozes)),
    };
  }
}

function textOf({ claims, dismissals, snoozes }: DedupEntries): string {
  const sorted = (entries: Map<string, unknown>) =>
    Object.fromEntries([...entries].sort(([one], [other]) => one.localeCompare(other)));
  const unlessEmpty = (entries: Map<string, unknown>) => (entries.size > 0 ? sorted(entries) : undefined);
  return `${JSON.stringify({ version: 1, claims: sorted(claims), dismissals: unlessEmpty(dismissals), snoozes: unlessEmpty(snoozes) })}\n`;
}
