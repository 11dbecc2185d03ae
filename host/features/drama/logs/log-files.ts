import { createHash } from "node:crypto";
import { existsSync, readdirSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { nowIso } from "../../../core/clock.ts";
import { type BoundedJsonlLog, createBoundedJsonlLog } from "../../../core/storage/bounded-jsonl-log.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

type LogKind = "authoring" | "generation";

/** The diagnostic log of one piece of work. Its name is made from the id alone, which may hold any character. */
export function dramaLogPath(host: CorvantaBackendHost, kind: LogKind, id: string): string {
  const { storageRoot, options } = host;
  const logs = options.storageLayout?.userLogRoot() ?? join(storageRoot, "logs");
  const name = /^[A-Za-z0-9_-][A-Za-z0-9._-]{0,199}$/.test(id) ? id : createHash("sha256").update(id).digest("hex");
  return join(logs, "drama", kind, `${name}.jsonl`);
}

export const hasDramaLog = (host: CorvantaBackendHost, kind: LogKind, id: string): boolean =>
  existsSync(dramaLogPath(host, kind, id));

/** As `hasDramaLog`, for long lists: the folder is read once. */
export function existingDramaLogs(host: CorvantaBackendHost, kind: LogKind): (id: string) => boolean {
  let names: Set<string>;
  try {
    names = new Set(readdirSync(dirname(dramaLogPath(host, kind, ""))));
  } catch {
    // Nothing was logged yet.
    names = new Set();
  }
  return (id) => names.has(basename(dramaLogPath(host, kind, id)));
}

/** A log that can't be written never fails the work that it tells of. */
export function openDramaLog(
  host: CorvantaBackendHost,
  kind: LogKind,
  id: string,
): (event: string, payload: Record<string, unknown>) => void {
  let log: BoundedJsonlLog | undefined;
  return (event, payload) => {
    try {
      log ??= createBoundedJsonlLog(dramaLogPath(host, kind, id));
      log.append(JSON.stringify({ ts: nowIso(), kind: event, payload }));
    } catch {
      // The work goes on without its log.
    }
  };
}
