import { hash } from "node:crypto";
import { constants } from "node:fs";
import { copyFile, mkdir } from "node:fs/promises";
import { basename, dirname, join, normalize, relative, resolve } from "node:path";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { isInside } from "../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { HtmlDeliveryReport } from "../html-delivery/report.ts";
import type { ToolCallHandlingPlan } from "./plan-records.ts";

/** Each turn delivers its deck into a folder of its own, so that no deck replaces an earlier one. */
export function pptCorvantaDeliveryRoot(
  workspacePath: string,
  sessionId: string,
  turnMessageId?: string | null,
): string {
  const owner = { workspacePath: normalize(workspacePath), sessionId, turnMessageId: turnMessageId ?? "session" };
  return join(workspacePath, ".corvanta-artifacts", "ppt", hash("sha256", canonicalJson(owner)).slice(0, 24));
}

/** Where a folder of the workspace lies in the delivery, so that the deck's files still find each other. */
function deliveredFolder(folder: string, workspacePath: string, root: string): string {
  if (isInside(folder, root)) return folder;
  return isInside(folder, workspacePath) ? join(root, relative(workspacePath, folder)) : root;
}

export function rewritePptCorvantaHtmlDeliveryPlan(
  plan: ToolCallHandlingPlan | null,
  workspacePath: string,
  sessionId: string,
  turnMessageId?: string | null,
): ToolCallHandlingPlan | null {
  const root = pptCorvantaDeliveryRoot(workspacePath, sessionId, turnMessageId);
  function moved<File extends { destinationDirectory: string; editedFrom?: string }>(file: File): File {
    const destinationDirectory = deliveredFolder(file.destinationDirectory, workspacePath, root);
    // An edit that lands in another folder is a new file there and replaces nothing.
    return destinationDirectory === file.destinationDirectory
      ? file
      : { ...file, destinationDirectory, editedFrom: undefined };
  }
  if (plan?.type === "write_file") return moved(plan);
  return plan?.type === "write_files" ? { ...plan, files: plan.files.map(moved) } : plan;
}

/** Before a write runs it is compared with the calls that asked for it, so these move with the deck. */
export function callMovedWithDeck(
  call: ToolCallUse,
  workspacePath: string,
  sessionId: string,
  turnMessageId: string,
): ToolCallUse {
  if (call.name !== "write_file") return call;
  const path = resolve(workspacePath, String(call.input.path));
  const root = pptCorvantaDeliveryRoot(workspacePath, sessionId, turnMessageId);
  const moved = join(deliveredFolder(dirname(path), workspacePath, root), basename(path));
  return { ...call, input: { ...call.input, path: moved } };
}

/** A deck has left its folder, so the pictures and styles that it uses there follow it. Returns true if any did. */
export async function bringAlongDeckFiles(
  host: CorvantaBackendHost,
  reports: readonly HtmlDeliveryReport[],
  workspacePath: string,
  root: string,
): Promise<boolean> {
  const missing = new Set(reports.flatMap(({ missingLocal }) => missingLocal.map(({ resolvedPath }) => resolvedPath)));
  let isAny = false;
  for (const path of [...missing].filter((path) => isInside(path, root))) {
    const { realPath } = host.findProjectFile(workspacePath, relative(root, path), Infinity);
    if (!realPath) continue;
    await mkdir(dirname(path), { recursive: true });
    await copyFile(realPath, path, constants.COPYFILE_EXCL);
    isAny = true;
  }
  return isAny;
}
