/*
 * Draws the diff summary and the commit form, and sends the commit. The message comes from the
 * user's draft for the thread or, without one, from the helper's suggestion, which is held still
 * while the field has focus. Sending stamps the draft with a time, and a completed commit in the
 * execution history from that time on marks the draft as used. From then on the suggestion shows
 * again, and the draft can be deleted.
 */
import { html } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { renderPlace } from "../render.ts";
import { shownWorkspaceContext } from "../selectors.ts";
import type { CommitDraft } from "../state/inspector.ts";
import { state } from "../state.ts";
import { handleCreateCommit } from "../turns/requests/workspace-actions.ts";
import { hostText } from "./host-texts.ts";
import { badge, emptyList, section } from "./parts.ts";
import { showStagedApproval } from "./staged-approval.ts";
import { t } from "./texts.ts";

export function renderCommitHelper() {
  const helper = state.commitHelper;
  // Also part of the text keys below: "Ready" leads to "commitReady" for the badge and to
  // "commitReadySummary" where no last summary exists.
  const standing = !helper ? "Inactive" : helper.canCommit ? "Ready" : "Waiting";
  const diffSummary = (helper && shownWorkspaceContext()?.git.diffSummary) || [];
  const message = commitMessage();
  // Needs the helper's consent, a message that isn't blank, and an active session.
  const canCommit = helper?.canCommit === true && message.trim() !== "" && state.activeSessionId !== null;
  return section(
    t("diffAndCommit"),
    html`<p class="inspector-note">${hostText(helper?.lastCommitSummary ?? t(`commit${standing}Summary`))}</p>
      ${
        diffSummary.length === 0
          ? emptyList(t("noDiff"))
          : html`<figure class="inspector-output">
              <figcaption>git diff --stat</figcaption>
              <pre class="inspector-diff" tabindex="0">${diffSummary.map(diffLine)}</pre>
            </figure>`
      }
      <form class="inspector-commit" @submit=${commit}>
        <label class="field">
          <span class="hint">${t("commitMessage")}</span>
          <input id="commit-message" class="input" autocomplete="off" spellcheck="false" .value=${live(message)} @input=${edit} />
        </label>
        <button class="button primary" ?disabled=${!canCommit} aria-busy=${state.commitRequestPending}>${t("createCommit")}</button>
      </form>`,
    badge({ text: t(`commit${standing}`), tone: standing === "Ready" ? "done" : "plain" }),
  );
}

/** Sets a line such as "README.md | 3 ++-" in columns, which git's own padding misses for Chinese names. */
function diffLine(line: string) {
  // "README.md | 3 ++-" gives the path "README.md", the count "3", "++" and "-". The first group
  // is greedy, so a path that itself has a bar is split at the last one. For a binary file the
  // whole "Bin 0 -> 12 bytes" lands in the count.
  const [, path, count, added, removed] = /^(.*)\|\s+(.*?)\s*(\+*)(-*)$/.exec(line) ?? [];
  // A line without a bar, such as the closing total, isn't a file and is shown as it is.
  if (path === undefined) return html`<div>${line.trim()}</div>`;
  return html`<span>${path.trim()}</span><data>${count}</data><span><ins>${added}</ins><del>${removed}</del></span>`;
}

/** What the user has typed in this thread, until it is committed; else the suggestion. */
function commitMessage(): string {
  if (!state.commitHelper) return "";
  const draft = state.commitDrafts[draftKey()];
  // The draft is an object, so one with empty text still counts: a user who clears the field keeps
  // it empty and doesn't get the suggestion back.
  return draft && !isCommitted(draft) ? draft.text : steadySuggestion(state.commitHelper.suggestedMessage);
}

let shownSuggestion = { thread: "", text: "" };

/** A running turn changes the suggestion, which must not move the caret or selection of a user who is in the field. */
function steadySuggestion(latest: string): string {
  // Focus alone isn't enough. After a change of thread the held text belongs to another thread, so
  // the latest suggestion replaces it even while the field has focus.
  const isInUse = document.activeElement?.id === "commit-message" && shownSuggestion.thread === draftKey();
  if (!isInUse) shownSuggestion = { thread: draftKey(), text: latest };
  return shownSuggestion.text;
}

/**
 * Without a session, drafts share the empty key.
 */
const draftKey = () => state.session?.id ?? "";

function isCommitted({ sentAt }: CommitDraft): boolean {
  // Null means typed but not sent, so no commit in the history can use this text up.
  if (sentAt === null) return false;
  return state.executionHistory.some(
    ({ commandId, status, finishedAt }) =>
      commandId === "commit-create" && status === "completed" && finishedAt >= sentAt,
  );
}

/** Forgets a message once it is committed, before its record drops out of the history. */
export function forgetCommittedDraft(): void {
  const draft = state.commitDrafts[draftKey()];
  if (draft && isCommitted(draft)) delete state.commitDrafts[draftKey()];
}

function edit({ target }: InputEvent): void {
  // A fresh draft without a sending time: whoever types on while a commit runs keeps the new text
  // when that commit completes.
  state.commitDrafts[draftKey()] = { text: (target as HTMLInputElement).value, sentAt: null };
  renderPlace("inspector");
}

async function commit(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  // While a request is pending the button is marked busy but not disabled, so a second submit does
  // arrive here and has to be turned away.
  if (state.commitRequestPending) return;
  const text = commitMessage();
  const draft = state.commitDrafts[draftKey()];
  // Stamped before the request starts, so that the commit's finish can't precede it. A suggestion
  // sent unedited has no draft and needs no stamp.
  if (draft) draft.sentAt = new Date().toISOString();
  state.commitRequestPending = true;
  renderPlace("inspector");
  await handleCreateCommit(text);
  state.commitRequestPending = false;
  renderPlace("inspector");
  showStagedApproval();
}
