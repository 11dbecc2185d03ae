// What the permission card shows as the action that waits.

import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest, FilePermission } from "../../../shared/approvals/approval-request.ts";
import type { SkillFrozenInstall } from "../../../shared/skills/skill-install.ts";
import { currentLanguage } from "../../texts/texts.ts";
import { wecomText } from "../../texts/wecom-texts.ts";
import { localizeApprovalDetail, localizeApprovalTitle } from "../approval-texts.ts";
import { type EditedFile, editedFiles, isEdit } from "./edited-files.ts";
import { t } from "./texts.ts";
import { lineCount, visibleName } from "./visible-text.ts";

const longestPurpose = 300;

export interface PermissionContent {
  /** As they were written, apart from the edits. Without either there is nothing to show, and so nothing to allow. */
  operations: readonly string[];
  edits: readonly EditedFile[];
  /** Where it acts: a folder, an address or a service. */
  meta: string;
  /** Of all operations, blank ones included. */
  lines: number;
  characters: number;
}

/** The model's tool calls that the approval lets run. */
export function approvedCalls({ providerContinuation, filePermission }: ApprovalRequest): ToolCallUse[] {
  const ids = new Set(
    providerContinuation?.approvedToolCallIds ?? filePermission?.operations.map(({ toolCallId }) => toolCallId),
  );
  return providerContinuation?.previousToolCalls.filter(({ id }) => ids.has(id)) ?? [];
}

/** What a command is for: the model's own words, or the command for which the host installs something. */
export function statedPurpose(approval: ApprovalRequest): string {
  const { directSuggestion, retrySuggestion: next } = approval;
  if (directSuggestion && next) {
    const isMissing = directSuggestion.id.startsWith("dependency-install");
    const command = next.command.replace(/\s+/g, " ");
    return t(isMissing ? "missedBy" : "next", { command: shortened(visibleName(command)) });
  }
  const [call] = approval.commandId?.startsWith("tool-run-command") ? approvedCalls(approval) : [];
  const { command, description } = call?.input ?? {};
  const purpose = typeof description === "string" ? description.trim() : "";
  return purpose === "" || purpose === command ? "" : t("purpose", { purpose: shortened(visibleName(purpose)) });
}

const shortened = (text: string) => (text.length > longestPurpose ? `${text.slice(0, longestPurpose)}…` : text);

export function permissionApprovalContent(approval: ApprovalRequest): PermissionContent {
  const { commandPermission, directSuggestion, filePermission, wecomOperation } = approval;
  const directory = directSuggestion?.workingDirectory || commandPermission?.workspacePath || "";
  const shown = (operations: string[], meta?: string, edits: EditedFile[] = []) => {
    const text = [...edits.map(({ diff }) => diff), ...operations].join("\n\n");
    const isBlank = text.trim() === "";
    return {
      operations: isBlank ? [] : operations,
      edits,
      meta: visibleName(meta || directory),
      lines: lineCount(text),
      characters: text.length,
    };
  };
  // The plan of a copy or move is the host's own record of the same two paths.
  const linkedTargets = linkedTargetsOf(filePermission);
  const approved = approvedCalls(approval);
  const edits = editedFiles(approved, approval, linkedTargets);
  const others = approved.filter((call) => !isEdit(call));
  const calls = others.map(({ id, name, input: { action_plan: _plan, ...input } }) =>
    formatOperation(name, withResolvedPath(input, linkedTargets(id, ...Object.values(input)))),
  );
  const command = commandPermission?.command || directSuggestion?.command;

  if (filePermission) {
    return shown(approved.length > 0 ? calls : fileOperations(approval, filePermission), undefined, edits);
  }
  if (command) return shown([command]);
  if (approval.kind.startsWith("wecom_")) {
    // The detail names the targets; the request, which follows it, has only their ids.
    const request = wecomOperation?.request;
    const exact = request ? [formatOperation(request.operation, request.parameters)] : [];
    return shown([wecomText(approval.detail), ...exact], currentLanguage() === "en-US" ? "WeCom" : "企业微信");
  }
  if (approved.length > 0 && !approval.feishuDocumentCreate) return shown(calls, undefined, edits);
  return shown(...featureOperations(approval));
}

/**
 * Finds the targets to which a link leads, by the call or by their path: the operations of a planned write have ids of their
 * own.
 */
function linkedTargetsOf(permission: FilePermission | undefined): (...keys: unknown[]) => string[] {
  const found = new Map<unknown, Set<string>>();
  for (const { toolCallId, targets } of permission?.operations ?? []) {
    for (const { path, canonicalPath } of targets) {
      // On Windows a canonical path is in lower case.
      if (canonicalPath === path || canonicalPath === path.toLowerCase()) continue;
      for (const key of [toolCallId, path]) found.set(key, (found.get(key) ?? new Set()).add(canonicalPath));
    }
  }
  return (...keys) => [...new Set(keys.flatMap((key) => [...(found.get(key) ?? [])]))];
}

/** A link can give any file a harmless name, so what it leads to comes first, whatever the model's input says. */
function withResolvedPath(input: object, linkedTargets: readonly string[]): object {
  const resolved = { resolvedPath: linkedTargets.join("\n") || undefined };
  return { ...resolved, ...input, ...resolved };
}

function fileOperations({ providerContinuation, editableText }: ApprovalRequest, { operations }: FilePermission) {
  return operations.map(({ operation, targets }) =>
    formatOperation(operation, {
      targets: targets.map(({ path, canonicalPath, recursive }) => ({
        path,
        resolvedPath: canonicalPath === path ? undefined : canonicalPath,
        recursive: recursive || undefined,
      })),
      content: providerContinuation ? undefined : editableText,
    }),
  );
}

function featureOperations(approval: ApprovalRequest): [operations: string[], meta?: string] {
  const { skillInstall, feishuDocumentCreate, mayBeDouble } = approval;
  const { nodeProject, websiteClonerEvidence, gameLiveDemo, knowledgeBase } = approval;
  if (skillInstall) return [skillInstall.previews.map(skillInstallOperation)];
  if (feishuDocumentCreate) {
    const warning = mayBeDouble ? [t("mayBeDouble")] : [];
    return [[...warning, formatOperation("feishu_doc_create", feishuDocumentCreate)], t("feishuLibrary")];
  }
  // A project's fields alone don't tell the user what will happen, and its prompt to the model holds a whole skill.
  const explained = (name: string, fields: object) => [
    `${localizeApprovalTitle(approval.title)}\n${localizeApprovalDetail(approval.detail)}`,
    formatOperation(name, fields),
  ];
  if (nodeProject) {
    const { projectLabel, projectDirectory, expectedFileCount, requiredFiles, prompt } = nodeProject;
    const project = { projectLabel, projectDirectory, expectedFileCount, requiredFiles, prompt };
    return [explained("node_project", project), projectDirectory];
  }
  if (websiteClonerEvidence) {
    const { prompt, displayPrompt = prompt, ...evidence } = websiteClonerEvidence;
    return [explained("website_cloner_evidence", { prompt: displayPrompt, ...evidence }), evidence.targetUrl];
  }
  if (gameLiveDemo) return [explained("game_live_demo", { prompt: gameLiveDemo.displayPrompt ?? gameLiveDemo.prompt })];
  if (knowledgeBase) {
    const { articleId, title, targetPath, changeKind, diffText: diff, sourcePromotion, batch } = knowledgeBase;
    const write = { articleId, title, targetPath, changeKind, diff, sources: sourcePromotion?.sourceIds, batch };
    return [[formatOperation("kb_write", write)], targetPath];
  }
  return [approval.kind === "commit" ? [commitOperation(approval)] : []];
}

function commitOperation({ commitMessage: message, commit }: ApprovalRequest): string {
  const { branch, changed = [], files = [], fileCount = 0, programs = [] } = commit ?? {};
  const others = fileCount > files.length ? [t("commit.others", { count: fileCount - files.length })] : [];
  const lines = (items: string[]) => (items.length > 0 ? items.join("\n") : undefined);
  return formatOperation("commit", {
    message,
    branch,
    changed: lines(changed),
    // They matter more than the files, of which there can be many.
    programs: lines(programs.map(({ name }) => name)),
    files: lines([...files, ...others]),
  });
}

function skillInstallOperation(preview: SkillFrozenInstall): string {
  const { identity, operation, targetPath: path, scope, needsEnable, runtimeRequirements } = preview;
  const needs = runtimeRequirements.map(({ kind, modules }) => [kind, ...modules].join(" ")).join("; ");
  const lines = [
    t(`skill.${operation}`, { name: identity.packageId, version: identity.version }),
    t(`skill.${scope}`, { path }),
    needsEnable && t("skill.enable"),
    needs && t("skill.needs", { needs }),
    t("skill.then"),
  ];
  return lines.filter(Boolean).join("\n");
}

/** The name, then a line for each input. The lines of a longer text are indented, so none can pass for an input. */
function formatOperation(name: string, input: object): string {
  const lines = Object.entries(input)
    .filter(([, value]) => value !== undefined)
    .map(([key, value]) => {
      const text = typeof value === "string" ? value : JSON.stringify(value);
      return text.includes("\n") ? `${key}:\n${text.replace(/^(?!(?<=\r)\n)/gm, "  ")}` : `${key}: ${text}`;
    });
  return [name, ...lines].join("\n");
}
