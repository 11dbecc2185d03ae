/*
 * Turns the execution outline, plan, activity and checkpoints in the shared state into inspector
 * sections. Texts written by the host pass through hostText on the way, while paths, commands and
 * diff previews are shown unchanged. Two kinds of rows can act: a suggested command runs in the
 * thread and may lead to a staged approval, and a saved checkpoint can be restored.
 */
import { html } from "lit-html";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { SessionCheckpoint } from "../../../shared/session/session.ts";
import { state } from "../state.ts";
import { handleRestoreCheckpoint, handleRunSuggestedCommand } from "../turns/requests/workspace-actions.ts";
import { hostText } from "./host-texts.ts";
import { emptyList, listRow, rowContent, section, simpleList, statusBadge, toneOf } from "./parts.ts";
import { showStagedApproval } from "./staged-approval.ts";
import { localTime, statusWord, t } from "./texts.ts";

export const runbookMode = (): string => t("mode", { mode: t(`mode.${state.executionOutline?.mode ?? "none"}`) });

/**
 * Falls back only when the objective is null or undefined; an empty one is kept.
 */
export const objective = (): string => hostText(state.executionOutline?.objective ?? t("defaultObjective"));

export function renderSuggestedCommands() {
  const commands = state.executionOutline?.suggestedCommands ?? [];
  return section(
    runbookMode(),
    html`<p class="inspector-note">${objective()}</p>
      ${
        commands.length === 0
          ? emptyList(t("noSuggestedCommands"))
          : html`<ul class="inspector-list">${commands.map(commandButton)}</ul>`
      }`,
  );
}

function commandButton({ id, label, command, reason, permissionLevel }: CommandSuggestion) {
  // Only the exact level "approval_required" counts as asking; every other level gets the second
  // badge.
  const asks = permissionLevel === "approval_required";
  const badge = asks
    ? { text: t("approvalRequired"), tone: toneOf("pending") }
    : { text: t("safeAction"), tone: toneOf("safe") };
  // One running command disables all the buttons, but only its own is marked busy. They are also
  // disabled during a submission and while there is no active session. showStagedApproval is
  // called only once the run's promise has fulfilled, not when it rejects.
  return html`<li>
    <button
      type="button"
      class="list-row inspector-row"
      aria-busy=${state.runningCommandId === id}
      ?disabled=${state.submitting || state.runningCommandId !== null || state.activeSessionId === null}
      @click=${() => handleRunSuggestedCommand(id).then(showStagedApproval)}
    >
      ${rowContent({ title: hostText(label), detail: hostText(reason), badge })}<code>${command}</code>
    </button>
  </li>`;
}

export function renderPlan() {
  const rows = state.planPhases.map(({ name, status }) => ({ title: hostText(name), badge: statusBadge(status) }));
  return section(t("plan"), simpleList(rows, t("noPlan")));
}

export function renderActivity() {
  const rows = state.activity.map(({ title, detail, status }) => ({
    title: hostText(title),
    detail: hostText(detail),
    badge: statusBadge(status),
  }));
  return section(t("activity"), simpleList(rows, t("noActivity")));
}

export function renderTargetFiles() {
  const rows = (state.executionOutline?.targetFiles ?? []).map(({ path, reason, category }) => ({
    title: path,
    detail: hostText(reason),
    badge: statusBadge(category),
  }));
  return section(t("targets"), simpleList(rows, t("noTargetFiles")));
}

/** What the outline asks to check, then the states that the thread can go back to. */
export function renderCheckpoints() {
  const planned = (state.executionOutline?.checkpoints ?? []).map(({ title, detail }) =>
    listRow({ title: hostText(title), detail: hostText(detail) }),
  );
  // Only the saved checkpoints are limited, and the first six of them are kept: 3 planned checks
  // and 9 saved checkpoints give 9 rows. The planned rows are plain, whereas the saved ones carry
  // a restore button.
  const rows = [...planned, ...(state.session?.checkpoints ?? []).slice(0, 6).map(savedCheckpoint)];
  return section(
    t("checks"),
    rows.length === 0 ? emptyList(t("noCheckpoints")) : html`<ul class="inspector-list">${rows}</ul>`,
  );
}

/**
 * The restore button is marked busy while its id is in restoringCheckpoints, but it isn't
 * disabled. A repeated press therefore still reaches handleRestoreCheckpoint, which has to ignore
 * it. An empty diff preview joins to "", so the fallback text appears instead.
 */
function savedCheckpoint({ id, label, summary, createdAt, verificationStatus, diffPreview }: SessionCheckpoint) {
  const badge = { text: statusWord(verificationStatus), tone: toneOf(verificationStatus, "pending") };
  return html`<li class="list-row inspector-row inspector-checkpoint">
    ${rowContent({ title: hostText(label), detail: hostText(summary), badge })}
    <code>${diffPreview.join(" | ") || t("noPreviewAvailable")}</code>
    <footer>
      <small>${t("checkpointSavedAt", { time: localTime(createdAt) })}</small>
      <button
        type="button"
        class="button small"
        aria-busy=${state.restoringCheckpoints.includes(id)}
        @click=${() => handleRestoreCheckpoint(id)}
      >
        ${t("restoreCheckpoint")}
      </button>
    </footer>
  </li>`;
}
