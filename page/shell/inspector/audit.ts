/*
 * Turns the thread's executed commands and its approvals into rows of one common shape and draws
 * them as a list with the selected row's output below. The rows are built anew from the shared
 * state at every render, and the state keeps just the key of the selected one. A click stores that
 * key and asks for the inspector to be drawn again, which finds the row by its key.
 */
import { html } from "lit-html";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ApprovalHistoryEntry } from "../../../shared/approvals/approval-request.ts";
import {
  localizeApprovalDetail,
  localizeApprovalPolicy,
  localizeApprovalTitle,
} from "../../approvals/approval-texts.ts";
import { renderPlace } from "../render.ts";
import { state } from "../state.ts";
import { hostText } from "./host-texts.ts";
import { type Badge, emptyList, rowContent, section, toneOf } from "./parts.ts";
import { localTime, statusWord, t } from "./texts.ts";

export interface AuditEntry {
  key: string;
  title: string;
  detail: string;
  badge: Badge;
  output: string;
}

/**
 * Leaves out undefined and empty pieces, so no separator is left dangling: "a", undefined and "b"
 * joined by " | " give "a | b".
 */
const joined = (separator: string, ...pieces: (string | undefined)[]) => pieces.filter(Boolean).join(separator);

export function buildAuditEntries(
  commands: readonly ExecutionRecord[],
  approvals: readonly ApprovalHistoryEntry[],
): AuditEntry[] {
  // At most ten entries, with commands ahead of approvals whatever their times. The slices take
  // the front of each list, so the order in which the lists arrive decides what is shown: of eight
  // commands the last two are dropped.
  return [...commands.slice(0, 6).map(commandEntry), ...approvals.slice(0, 4).map(approvalEntry)];
}

function commandEntry(record: ExecutionRecord): AuditEntry {
  // An empty stdout or stderr drops its heading as well. A heading's own line break adds to the
  // separator and sets a blank line before it.
  const { summary, stdout, stderr } = record;
  return {
    key: `command-${record.executionId}`,
    title: hostText(record.label),
    detail: `${statusWord(record.status)} | ${record.command}`,
    badge: { text: localTime(record.finishedAt), tone: "plain" },
    output: joined("\n", hostText(summary), stdout && `\nSTDOUT\n${stdout}`, stderr && `\nSTDERR\n${stderr}`),
  };
}

function approvalEntry(entry: ApprovalHistoryEntry): AuditEntry {
  // The scope may be absent and is then left out of both the detail and the output. An approval
  // without resolvedAt shows its creation time in the row and the word for "pending" in the
  // output.
  const { createdAt, resolvedAt, commandApprovalScope } = entry;
  const title = localizeApprovalTitle(entry.title);
  const decision = statusWord(entry.decision);
  const policy = localizeApprovalPolicy(entry.permissionLabel);
  const scope = commandApprovalScope && t(`scope.${commandApprovalScope}`);
  return {
    key: `approval-${entry.id}`,
    title,
    detail: joined(" | ", decision, policy, scope, localTime(resolvedAt ?? createdAt)),
    badge: { text: statusWord(entry.kind), tone: toneOf(entry.decision, "pending") },
    output: joined(
      "\n",
      title,
      t("decisionLine", { value: decision }),
      scope && t("scopeLine", { value: scope }),
      t("policyLine", { value: policy }),
      t("detailLine", { value: localizeApprovalDetail(entry.detail) }),
      t("createdLine", { value: localTime(createdAt) }),
      t("resolvedLine", { value: resolvedAt ? localTime(resolvedAt) : statusWord("pending") }),
    ),
  };
}

/** The thread's commands and approvals, with the output of the selected one. */
export function renderExecutionAudit() {
  const entries = buildAuditEntries(state.executionHistory, state.approvalHistory);
  // Falls back to the first entry when nothing was selected or the selected one is no longer among
  // those shown. With no entries at all it is undefined, and the texts for an empty list take
  // over.
  const selected = entries.find(({ key }) => key === state.selectedAuditKey) ?? entries[0];
  // Comparing by identity works because the selected entry comes from the same array as the rows.
  const row = (entry: AuditEntry) =>
    html`<li>
      <button type="button" class="list-row inspector-row" aria-pressed=${entry === selected} @click=${() => select(entry)}>
        ${rowContent(entry)}
      </button>
    </li>`;
  return section(
    t("records"),
    html`${selected ? html`<ul class="inspector-list">${entries.map(row)}</ul>` : emptyList(t("noAuditEvents"))}
      <figure class="inspector-output">
        <figcaption>${t("output")} · ${selected?.title ?? t("noCommandRunYet")}</figcaption>
        <pre tabindex="0">${selected?.output ?? t("commandHintInspectWorkspace")}</pre>
      </figure>`,
  );
}

function select({ key }: AuditEntry): void {
  // The key outlives a render, whereas the entry object doesn't. Its prefix, "command-" or
  // "approval-", keeps a command and an approval with equal ids apart.
  state.selectedAuditKey = key;
  renderPlace("inspector");
}
