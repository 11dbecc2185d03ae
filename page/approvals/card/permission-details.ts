// The card's "Scope and policy": exactly what an approval covers, and why it is asked for.
import { html, nothing, type TemplateResult } from "lit-html";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest, FileAccessOperation } from "../../../shared/approvals/approval-request.ts";
import type { PermissionResource } from "../../../shared/approvals/permission-access.ts";
import { byPlace, growingRows } from "../../controls/content/growing-rows.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { localizeApprovalDetail } from "../approval-texts.ts";
import { longText } from "./long-text.ts";
import { allowsCommandSession } from "./permission-actions.ts";
import { approvedCalls } from "./permission-content.ts";

/**
 * The keys read and write_generated are looked up by permissionResourceLabel with a resource's
 * access value, so they have to match those values exactly, and a new access value needs an entry
 * here.
 */
const t = defineTexts({
  fileLead: {
    "zh-CN": "这些文件操作需要你确认。一次批准仅用于下列操作和路径，文件与安全设置变化后会重新询问。",
    "en-US":
      "These file actions require confirmation. Approval applies only to the listed operations and paths; changed targets or security settings require review again.",
  },
  uncheckedLead: {
    "zh-CN": "目录检查未能完成；请按下列整个目录树及链接目标的范围确认本次操作。",
    "en-US":
      "The bounded directory check could not finish. Review the entire listed tree and link-target scope for this action.",
  },
  resolved: { "zh-CN": "实际目标", "en-US": "Resolved target" },
  wholeTree: {
    "zh-CN": "本次批准涵盖整个目录树（包含所有子目录），以及所列路径的受保护链接目标。",
    "en-US":
      "This approval covers the entire directory tree, including all descendants and protected link targets of the listed paths.",
  },
  content: { "zh-CN": "查看内容/差异", "en-US": "View content / changes" },
  action: { "zh-CN": "操作说明", "en-US": "Action details" },

  why: { "zh-CN": "为何询问", "en-US": "Why confirmation is needed" },
  workspace: { "zh-CN": "工作区", "en-US": "Workspace" },
  rules: { "zh-CN": "查看规则依据", "en-US": "View rule details" },
  matchedRule: { "zh-CN": "命中规则", "en-US": "Matched rule" },
  builtIn: { "zh-CN": "内置判断", "en-US": "Built-in policy" },
  sessionNote: {
    "zh-CN": "会话允许仅适用于本次会话中相同命令、参数和目录，不会写入永久白名单。",
    "en-US":
      "Session approval covers the same command, arguments and directory in this session only. It does not change the permanent allow list.",
  },

  read: { "zh-CN": "读取", "en-US": "Read" },
  write_generated: { "zh-CN": "创建/更新本任务产物", "en-US": "Create / update task outputs" },
  workingDirectory: { "zh-CN": "工作目录", "en-US": "Working directory" },
});

/**
 * Keyed by the action that operationSection settles on. English needs no such table, since its
 * heading is the key with spaces for underscores; a key that is absent here gets the general
 * Chinese heading for a file action.
 */
const chineseActions = new Map([
  ["read_file", "读取文件"],
  ["view_image", "查看图片"],
  ["write_file", "写入文件"],
  ["edit_file", "编辑文件"],
  ["glob_search", "查找文件"],
  ["grep_search", "搜索文件内容"],
  ["copy_file", "复制文件"],
  ["move_file", "移动文件"],
  ["copy_directory", "复制目录"],
  ["move_directory", "移动目录"],
]);

/**
 * The whole English sentence is the key, full stop included. If the wording of a reason changes
 * where it is produced, the lookup misses and Chinese users see the English sentence.
 */
const chineseReasons = new Map([
  ["Command matches a deny rule.", "命中黑名单，此命令不允许运行。"],
  ["Command syntax cannot be determined safely.", "无法确认此命令的执行形式，需要你确认。"],
  ["Command matches an ask rule.", "命中询问名单，需要你确认后继续。"],
  ["Full access mode permits this command.", "当前工作区的完全访问模式允许此命令。"],
  ["All commands match allow rules.", "命令已命中白名单。"],
  ["No complete rule match; using the existing command approval policy.", "未完整命中自定义规则，按内置判断询问你。"],
]);

const isChinese = () => currentLanguage() === "zh-CN";

/**
 * The tabindex lets the keyboard focus the block, so that long text can be scrolled without a
 * mouse.
 */
const codeBlock = (text: string) => html`<pre tabindex="0">${longText(text)}</pre>`;

/**
 * Starts closed, as no open attribute is set.
 */
const disclosure = (summary: string, content: TemplateResult) =>
  html`<details class="permission-disclosure"><summary>${summary}</summary>${content}</details>`;

/**
 * Returns null for an approval without a file permission. The lead comes first, then the request's
 * own detail and text if no model call carries them, then a section for each operation.
 */
export function renderFilePermissionDetails(approval: ApprovalRequest): TemplateResult | null {
  const { filePermission, providerContinuation, detail, editableText } = approval;
  if (!filePermission) return null;
  // Holds approved calls only. An operation whose id belongs to none of them gets undefined, and
  // its section then shows just the heading and the paths.
  const calls = new Map(approvedCalls(approval).map((call) => [call.id, call]));
  const section = (operation: FileAccessOperation) => operationSection(operation, calls.get(operation.toolCallId));
  // The detail is tested as it arrived, before localization, so the pattern has both English and
  // Chinese words. A match swaps the lead for the one that asks the user to look over the whole
  // tree.
  const isUnchecked = /preflight|entire.*tree|bounded|预算|未能完成/i.test(detail);
  return html`<p>${t(isUnchecked ? "uncheckedLead" : "fileLead")}</p>
    ${!providerContinuation && detail ? disclosure(t("action"), codeBlock(localizeApprovalDetail(detail))) : nothing}
    ${!providerContinuation && editableText ? disclosure(t("content"), codeBlock(editableText)) : nothing}
    ${growingRows(filePermission.operations, byPlace, section)}`;
}

/**
 * A run_command call can name a finer operation in its input, and that name wins over the
 * operation's own. With copy_file there, the English heading reads "copy file". The input is the
 * model's, hence the check that it is a string.
 */
function operationSection({ operation, targets }: FileAccessOperation, call: ToolCallUse | undefined) {
  const named = call?.name === "run_command" ? call.input.operation : undefined;
  const action = typeof named === "string" ? named : operation;
  // The input of these calls holds what the paths can't tell, such as the new text or the command.
  // For other calls the heading and targets have to do.
  const showsInput = call && ["write_file", "edit_file", "run_command"].includes(call.name);
  return html`<section>
    <h3>${isChinese() ? (chineseActions.get(action) ?? "文件操作") : action.replaceAll("_", " ")}</h3>
    ${targets.map(
      ({ path, canonicalPath, recursive }) =>
        html`<p class="permission-target">
          <code>${path}</code>
          ${canonicalPath === path ? nothing : html`<span>${t("resolved")} · <code>${canonicalPath}</code></span>`}
          ${recursive ? html`<strong>${t("wholeTree")}</strong>` : nothing}
        </p>`,
    )}
    ${showsInput ? disclosure(t("content"), codeBlock(JSON.stringify(call.input, null, 2))) : nothing}
  </section>`;
}

/**
 * Returns null without a command permission. A missing reason becomes an empty string, which
 * matches no translation and leaves the line blank after its label.
 */
export function renderCommandPermissionDetails(approval: ApprovalRequest): TemplateResult | null {
  if (!approval.commandPermission) return null;
  const { command, reason = "", workspacePath, matchedRule } = approval.commandPermission;
  // An empty matchedRule counts as none, so the built-in policy is named. The session note follows
  // the same check as the offer it explains, allowsCommandSession.
  return html`${codeBlock(command)}
    <p><strong>${t("why")}</strong> · ${(isChinese() && chineseReasons.get(reason)) || reason}</p>
    <p>${t("workspace")} · ${workspacePath}</p>
    ${disclosure(t("rules"), html`<p>${t("matchedRule")} · ${matchedRule || t("builtIn")}</p>`)}
    ${allowsCommandSession(approval) ? html`<p class="permission-note">${t("sessionNote")}</p>` : nothing}`;
}

/**
 * One line for a resource. A command is told apart by its directory too; a file that resolves
 * elsewhere shows both paths, so /w/a leading to /data/a gives "/w/a → /data/a · Read".
 */
export function permissionResourceLabel(resource: PermissionResource): string {
  if (resource.kind === "command") return `${resource.command} · ${t("workingDirectory")} ${resource.workingDirectory}`;
  const { path, canonicalPath, access } = resource;
  return `${canonicalPath === path ? path : `${path} → ${canonicalPath}`} · ${t(access)}`;
}
