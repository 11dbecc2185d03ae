/*
 * Takes the newest runs and keeps the two paths of each transfer that completed and whose moved or
 * copied artifact lies at the destination. A completed status without that artifact isn't enough.
 */
import { parseTransferCommand } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { pathIdentity } from "../../core/path-identity.ts";

/** Both ends of the latest transfers that demonstrably happened, so that "move it back" may name them. */
export function buildTrustedFilesystemPaths(records: readonly ExecutionRecord[], limit = 4): string[] {
  // The limit counts runs of every kind, not transfers: with 4, a transfer in fifth place is
  // ignored even if the first four were other commands. At most eight paths result.
  const paths = records.slice(0, limit).flatMap(({ status, command, artifacts }) => {
    const transfer = status === "completed" && parseTransferCommand(command);
    if (!transfer) return [];
    const destination = pathIdentity(transfer.destinationPath);
    const hasArrived = artifacts.some(
      ({ kind, path }) => (kind === "moved" || kind === "copied") && pathIdentity(path) === destination,
    );
    return hasArrived ? [transfer.sourcePath, transfer.destinationPath] : [];
  });
  return [...new Set(paths)];
}
