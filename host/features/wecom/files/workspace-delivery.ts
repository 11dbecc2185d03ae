// Copies downloads into the workspace of the turn that asked for them, each into a folder of its own.
import { randomUUID } from "node:crypto";
import { mkdir, rm, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import type { ToolActionResult } from "../../../../shared/agent/tool-action-result.ts";
import { isNameEverywhere } from "../../../../shared/paths.ts";
import { executeFilesystemAction } from "../../../actions/files/execute-plan.ts";
import type { WecomDownloadOwner } from "../../../agent/informational/connected/services.ts";
import { isInside } from "../../../core/path-identity.ts";
import { ensure } from "../errors.ts";
import { digestOf } from "../json.ts";
import {
  assertUnchanged,
  receiptOf,
  UNSAFE,
  type WecomDownloadReceipt,
  type WecomDownloadSource,
  wecomDownloadPath,
} from "./read-download.ts";

// Whoever discards a file has a failure of their own to report.
const remove = (path: string) => rm(path, { force: true }).catch(() => {});

/**
 * Fixes the workspace's real path once and compares with it later. The returned methods share
 * `delivered`: `persistDownload` adds to it, `verifiedActions` checks its files again and
 * `discard` empties it.
 */
export async function createWecomDownloadDelivery(owner: WecomDownloadOwner) {
  const { workspacePath, sessionId, turnMessageId, operationId, bindingFingerprint } = owner;
  await owner.assertOwner();
  const workspace = await wecomDownloadPath(workspacePath);
  ensure((await stat(workspace)).isDirectory(), UNSAFE);
  const delivered: { receipt: WecomDownloadReceipt; action: ToolActionResult }[] = [];

  async function assertWorkspace(): Promise<void> {
    await owner.assertOwner();
    // Fails if the path now leads through a link or resolves to another place than at the start.
    ensure((await wecomDownloadPath(workspacePath)) === workspace, UNSAFE);
  }

  /** One level at a time, since a project may have a link under any of these names. */
  async function createFolder(): Promise<string> {
    let folder = workspace;
    // The digest keeps bindings and sessions apart, and the random name lets two downloads with
    // the same filename coexist.
    for (const name of ["downloads", "wecom", digestOf(`${bindingFingerprint}:${sessionId}`), randomUUID()]) {
      // With `recursive`, a folder left by an earlier download is no error. The path check comes
      // after, as it needs an existing folder, and before the next level is created inside it.
      await mkdir(join(folder, name), { recursive: true, mode: 0o700 });
      folder = await wecomDownloadPath(join(folder, name));
      ensure(isInside(folder, workspace), UNSAFE);
    }
    return folder;
  }

  return {
    async persistDownload(source: WecomDownloadSource): Promise<WecomDownloadReceipt> {
      const { path: sourcePath, filename, stagingRoot } = source;
      await assertWorkspace();
      // A source from another binding is refused before anything is created or copied.
      const isOwn = source.bindingFingerprint === bindingFingerprint;
      ensure(isOwn && isNameEverywhere(filename) && basename(sourcePath) === filename, UNSAFE);
      await assertUnchanged(source, stagingRoot);
      const folder = await createFolder();
      const destinationPath = join(folder, filename);
      const copied = await owner.withLease(destinationPath, async () => {
        // Owner and workspace are checked again under the lease, since several awaits have passed
        // since the first check.
        await assertWorkspace();
        await wecomDownloadPath(folder);
        const plan = { kind: "copy_file", sourcePath, destinationPath } as const;
        return executeFilesystemAction(plan, { taskId: sessionId, turnMessageId });
      });
      // Takes size and digest from the source, so the check below compares the copy with what was
      // originally hashed.
      const receipt = receiptOf(source, destinationPath, "task_workspace");
      try {
        ensure(copied.status === "succeeded", "WECOM_DOWNLOAD_COPY_FAILED");
        await assertUnchanged(receipt, workspace);
        // A source that has changed in the meantime fails the delivery even if the copy matches.
        await assertUnchanged(source, stagingRoot);
      } catch (error) {
        // The copy is not in `delivered` yet, so `discard` would not find it.
        await remove(destinationPath);
        throw error;
      }
      const wecomDownload = { ...receipt, sessionId, workspacePath, operationId, bindingFingerprint };
      const summary = `Downloaded ${filename} to ${destinationPath}.`;
      // Registered only after all checks, so a failed copy never appears among the actions.
      delivered.push({ receipt, action: { ...copied, actionKind: "download", summary, metadata: { wecomDownload } } });
      return receipt;
    },

    // One changed or missing file rejects the whole call, so no partial list is returned.
    async verifiedActions(): Promise<ToolActionResult[]> {
      for (const { receipt } of delivered) await assertUnchanged(receipt, workspace);
      await assertWorkspace();
      return delivered.map(({ action }) => action);
    },

    async discard(): Promise<void> {
      // `splice` empties the list before the first removal is awaited, so a second call doesn't
      // remove the same files again. `remove` swallows its errors, so one failure doesn't hide the
      // others' outcome.
      await Promise.all(delivered.splice(0).map(({ receipt }) => remove(receipt.path)));
    },
  };
}
