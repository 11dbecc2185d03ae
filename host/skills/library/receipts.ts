import { dirname, resolve } from "node:path";
import { isSuccessfulReceipt } from "../../../shared/skills/receipt-status.ts";
import { isSamePackage } from "../../../shared/skills/skill-package.ts";
import {
  isSkillInstallReceipt,
  isSkillRemoveReceipt,
  isSkillRequestId,
  type SkillReceipt,
} from "../../../shared/skills/skill-receipts.ts";
import { exists, safeRoot } from "../packages/package-paths.ts";
import { ensureLibraryFolder, libraryPath, publishOnce, readLibraryJson, readLibraryText } from "./library-files.ts";
import { readManifest } from "./manifest.ts";

export function assertRequestId(requestId: unknown): void {
  if (!isSkillRequestId(requestId)) throw new Error("SKILL_REQUEST_ID_INVALID");
}

export function receiptPath(root: string, requestId: string): string {
  assertRequestId(requestId);
  return libraryPath(root, "receipts", `${requestId}.json`);
}

export const isSkillReceipt = (value: unknown): value is SkillReceipt =>
  isSkillInstallReceipt(value) || isSkillRemoveReceipt(value);

/** A receipt that the request id holds already stays. */
export async function writeSkillReceipt(root: string, requestId: string, receipt: SkillReceipt): Promise<void> {
  const path = receiptPath(root, requestId);
  await ensureLibraryFolder(await safeRoot(root), "receipts");
  await publishOnce(path, receipt);
}

/** Publishes the receipt, and throws if the request id holds another one. */
export async function committedReceipt(root: string, requestId: string, receipt: SkillReceipt): Promise<void> {
  await writeSkillReceipt(root, requestId, receipt);
  const stored = await readLibraryText(root, receiptPath(root, requestId));
  if (stored !== JSON.stringify(receipt)) throw new Error("SKILL_REQUEST_ID_CONFLICT");
}

/** The stored outcome of a request. A success must still be true of the disk. */
export async function readSkillReceipt(root: string, requestId: string): Promise<SkillReceipt | null> {
  const path = receiptPath(root, requestId);
  if (!(await exists(path))) return null;
  const receipt = await readLibraryJson(root, path);
  const isOwn =
    isSkillReceipt(receipt) &&
    receipt.requestId === requestId &&
    dirname(resolve(receipt.targetPath)) === resolve(root);
  if (!isOwn) throw new Error("SKILL_RECEIPT_INVALID");
  if (isSuccessfulReceipt(receipt) && !(await matchesDisk(receipt))) throw new Error("SKILL_RECEIPT_STALE");
  return receipt;
}

/** Returns true if the installed package is the receipt's, or a removed one is still gone. */
export async function matchesDisk(receipt: SkillReceipt): Promise<boolean> {
  if (!("identity" in receipt)) return !(await exists(receipt.targetPath));
  return isSamePackage((await readManifest(receipt.targetPath)).identity, receipt.identity);
}
