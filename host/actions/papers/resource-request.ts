// A paper's open resources, and the suggestion that carries them to the download.
import { join } from "node:path";
import { z } from "zod";
import { type CommandSuggestion, HOST_NATIVE_EXECUTABLE } from "../../../shared/agent/command-suggestion.ts";
import { actionCommand } from "../../../shared/agent/display-commands.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { isNativePaperResourceCommandSuggestion } from "../local/command-kinds.ts";

/**
 * The schema and its type share a name. It exists at run time because candidates travel as JSON
 * within a suggestion and have to be checked when they come back.
 */
export const PaperResourceCandidate = z.object({
  label: z.string(),
  url: z.string(),
  kind: z.enum(["github", "dataset", "web"]),
  source: z.enum(["paper", "github-search"]),
  evidence: z.enum(["paper-url", "search-strong", "search-weak"]),
  verified: z.boolean(),
});
export type PaperResourceCandidate = z.infer<typeof PaperResourceCandidate>;

/**
 * The resources may be an empty list, but one entry that breaks the candidate schema makes the
 * whole request fail.
 */
export const PaperResourceDownloadRequest = z.object({
  /** Names the paper. */
  sourceLabel: z.string(),
  destinationRoot: z.string(),
  resources: z.array(PaperResourceCandidate),
});
export type PaperResourceDownloadRequest = z.infer<typeof PaperResourceDownloadRequest>;

export const paperResourceRoot = (workspacePath: string): string => join(workspacePath, "paper-resources");

/**
 * Datasets and web links are left out. The approval text relies on this for its second number:
 * five candidates with two repositories give two to clone and three links to record.
 */
export const countRepositories = (candidates: readonly PaperResourceCandidate[]): number =>
  candidates.filter(({ kind }) => kind === "github").length;

/**
 * The request travels twice. The command shows the destination, from which the result message
 * later reads it, while the second argument holds the whole request as JSON for the download. Both
 * must name the same root.
 */
export function buildPaperResourceDownloadSuggestion(
  workspacePath: string,
  resources: PaperResourceCandidate[],
  sourceLabel: string,
): CommandSuggestion {
  const destinationRoot = paperResourceRoot(workspacePath);
  return {
    id: timedId("paper-resources"),
    label: "下载论文资源",
    command: actionCommand("Download-Paper-Resources", destinationRoot),
    executable: HOST_NATIVE_EXECUTABLE,
    args: ["paper-resource-download", JSON.stringify({ sourceLabel, destinationRoot, resources })],
    reason: `克隆论文中检测到的 GitHub 仓库，并在 ${destinationRoot} 写入该任务要求的资源清单。`,
    permissionLevel: "approval_required",
  };
}

export function buildPaperResourceDownloadApprovalV3(
  sessionId: string,
  turnMessageId: string | null,
  workspacePath: string,
  candidates: PaperResourceCandidate[],
  sourceLabel: string,
): { suggestion: CommandSuggestion; approval: ApprovalRequest } {
  const root = paperResourceRoot(workspacePath);
  const repositories = countRepositories(candidates);
  // The new reason has to follow the spread to replace the general one. The suggestion is built
  // once, because the approval's commandId and directSuggestion and the returned suggestion must
  // agree on the id.
  const suggestion = {
    ...buildPaperResourceDownloadSuggestion(workspacePath, candidates, sourceLabel),
    reason: `克隆论文中检测到的 GitHub 仓库，并在 ${root} 写入本次任务要求的资源清单。`,
  };
  const approval: ApprovalRequest = {
    id: timedId("approval"),
    kind: "command",
    title: suggestion.label,
    detail: `批准后将在 ${root} 准备论文资源：如果本机可用 git，会克隆 ${repositories} 个 GitHub 仓库，并按本次任务要求在 resources.md 记录 ${candidates.length - repositories} 个额外资源链接。`,
    permissionLabel: "本地文件系统操作审批",
    sessionId,
    turnMessageId,
    commandId: suggestion.id,
    directSuggestion: suggestion,
    createdAt: nowIso(),
  };
  return { suggestion, approval };
}

/** Null for any other suggestion, and for a payload with even one bad entry. */
export function paperResourceDownloadRequestFromSuggestion(
  suggestion: CommandSuggestion,
): PaperResourceDownloadRequest | null {
  if (!isNativePaperResourceCommandSuggestion(suggestion)) return null;
  try {
    // A missing argument is read as null, which the schema rejects, so it ends in the same null as
    // broken JSON.
    return PaperResourceDownloadRequest.parse(JSON.parse(suggestion.args[1] ?? "null"));
  } catch {
    // The caller reports it, whatever is wrong with it.
    return null;
  }
}
