/*
 * Draws the card beside a thread's row: the title where the row doesn't show it in full, the last
 * prompt, the folder and the time. The folder button has no handler here; the card's click
 * listener finds it by its data-workspace-path.
 */
import { html, type TemplateResult } from "lit-html";
import { folderName } from "../../../controls/content/folder-name.ts";
import { formatSessionTime } from "../../../texts/session-time.ts";
import { findSessionSummary } from "../../selectors.ts";
import { projectName } from "../arrange/projects.ts";
import { compactThreadTitle, formatFullSessionTime, threadTitle } from "../arrange/thread-labels.ts";
import { titleWidth } from "../list/title-overflow.ts";
import { t } from "../texts.ts";

const MAX_PROMPT = 1_000;

export function threadCard(row: HTMLElement): TemplateResult | null {
  // Looked up at each drawing, so a thread that is gone gives null and the card hides.
  const thread = findSessionSummary(row.dataset.threadId);
  if (!thread) return null;
  const { workspacePath, updatedAt } = thread;
  const title = threadTitle(thread);
  // The card shows a few lines, and a prompt may hold a whole log.
  const prompt = thread.lastPrompt.trim().slice(0, MAX_PROMPT);
  // The row tells the whole title if it is neither cut off by its width nor shortened in words.
  const isWhole = !isClipped(row.querySelector(".row-title")) && compactThreadTitle(title) === title;
  // The heading is also left out if the prompt begins with the same words.
  return html`${isWhole || prompt.startsWith(title) ? null : html`<h3>${title}</h3>`}
    <p class="prompt">${prompt || t("sidebar.noPrompt")}</p>
    <footer>
      <button
        type="button"
        class="fact"
        data-tooltip=${t("sidebar.locate")}
        data-workspace-path=${workspacePath}
      >
        <i class="ti ti-folder" aria-hidden="true"></i>
        ${folderName(projectName(workspacePath))}
      </button>
      <time datetime=${updatedAt} data-tooltip=${formatFullSessionTime(updatedAt)}>${formatSessionTime(updatedAt)}</time>
    </footer>`;
}

/**
 * A row without a title element counts as not clipped.
 */
const isClipped = (title: Element | null): boolean => title !== null && titleWidth(title) > title.clientWidth;
