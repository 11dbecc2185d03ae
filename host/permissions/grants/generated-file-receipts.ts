/*
 * Keeps size and SHA-256 digest of the files that tasks generated, in memory only, and decides by
 * them whether a task may write to a path. A receipt is stored only if the file on disk holds the
 * expected content, and the file is compared with it again before each answer. Receipts belong to
 * a session, task and path, and last until `forget` drops them.
 */
import { hash } from "node:crypto";
import { existsSync, readFileSync, statSync } from "node:fs";
import type { PermissionOwner } from "../../../shared/approvals/permission-access.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";

interface GeneratedFileReceipt {
  sessionId: string;
  taskId: string;
  canonicalPath: string;
  size: number;
  digest: string;
}

/** Remembers what each task wrote, so that it may replace its own files and nobody else's. */
export class GeneratedFileReceipts {
  readonly #receipts = new Map<string, GeneratedFileReceipt>();

  record(owner: PermissionOwner, path: string, expectedContent: Uint8Array | string): void {
    const written = { size: Buffer.byteLength(expectedContent), digest: hash("sha256", expectedContent) };
    // On a mismatch an earlier receipt for the path stays, which does no harm as it is compared
    // with the disk again.
    if (!fileHas(path, written)) return;
    const { sessionId, taskId } = owner;
    this.#receipts.set(keyOf(owner, path), {
      sessionId,
      taskId,
      canonicalPath: canonicalSecurityPath(path),
      ...written,
    });
  }

  isSafeToWrite(owner: PermissionOwner, path: string): boolean {
    if (!existsSync(path)) return true;
    const receipt = this.#receipts.get(keyOf(owner, path));
    // Without a receipt, undefined is compared with a path, so an existing file is refused. The
    // resolved path has to agree too, because a link on the way may lead elsewhere by now.
    return receipt?.canonicalPath === canonicalSecurityPath(path) && fileHas(path, receipt);
  }

  forget(hasEnded: (owner: Pick<PermissionOwner, "sessionId" | "taskId">) => boolean): void {
    for (const [key, receipt] of this.#receipts) if (hasEnded(receipt)) this.#receipts.delete(key);
  }
}

/**
 * JSON keeps the parts apart; joined plainly, "a" with "bc" and "ab" with "c" would give one key.
 */
const keyOf = ({ sessionId, taskId }: PermissionOwner, path: string) => JSON.stringify([sessionId, taskId, path]);

function fileHas(path: string, { size, digest }: Pick<GeneratedFileReceipt, "size" | "digest">): boolean {
  try {
    // The size comes first and spares reading and hashing a file of another length.
    return statSync(path).size === size && hash("sha256", readFileSync(path)) === digest;
  } catch {
    // A file that cannot be read is not known to be ours.
    return false;
  }
}
