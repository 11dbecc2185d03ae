// What an order has paid for stays until its page is stored, so that the next try of the same order doesn't pay again.
import { createHash } from "node:crypto";
import { mkdir, readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";
import type { ImageToUiMedium } from "../run-request.ts";
import type { GenerationOrder } from "./generation-order.ts";

const MOST_KEPT = 20;

/** The folder of the order, and the way to empty it. The same order has the same folder, also after a restart. */
export async function openUnfinishedOrder(
  root: string,
  { generation, parent, assetBudget }: GenerationOrder,
  media: readonly ImageToUiMedium[],
) {
  const pictures = await Promise.all(media.map(({ path }) => hashFile(path)));
  const digests = pictures.map(({ sha256 }) => sha256);
  const text = canonicalJson([generation.prompt.trim(), digests, parent?.documentId ?? null]);
  const orders = join(root, "unfinished");
  const folder = join(orders, createHash("sha256").update(text).digest("hex"));
  checkImageToUiPath(root, folder);
  await mkdir(folder, { recursive: true });
  await forgetOldest(orders, folder);

  /** For a page that can't be used: the same answers of the model would only lead to it again. */
  async function forgetAnswers(): Promise<void> {
    const names = (await readdir(folder)).filter((name) => name.startsWith("answer-"));
    await Promise.all(names.map((name) => rm(join(folder, name), { force: true })));
  }

  return {
    folder,
    forgetAnswers,
    /** The pictures of an earlier try still wait if this one was to have none. */
    finish: () => (assetBudget > 0 ? rm(folder, { recursive: true, force: true }) : forgetAnswers()),
  };
}

async function forgetOldest(orders: string, current: string): Promise<void> {
  const folders = (await readdir(orders)).map((name) => join(orders, name)).filter((folder) => folder !== current);
  if (folders.length < MOST_KEPT) return;
  const aged = await Promise.all(folders.map(async (folder) => ({ folder, at: (await stat(folder)).mtimeMs })));
  const oldest = aged.toSorted((one, other) => other.at - one.at).slice(MOST_KEPT - 1);
  await Promise.all(oldest.map(({ folder }) => rm(folder, { recursive: true, force: true })));
}
