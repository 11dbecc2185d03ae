/*
 * Draws the details of the document that the library view has chosen, and runs the one action that
 * fits its status. The view supplies both the document and the busy state; the button's handler
 * closes the narrow window's sheet first and then promotes, reveals or opens the folder. Only
 * promoting is blocked while other work runs, since the remaining actions just open something.
 */
import { html, type TemplateResult } from "lit-html";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { formatLlmWikiDisplayDate } from "../dates.ts";
import { tagChips } from "../tag-chips.ts";
import type { Workspace } from "../workspace.ts";
import { closeLlmWikiMobileDetail } from "./detail-sheet.ts";
import { documentBadge } from "./document-badge.ts";
import { openLlmWikiSourcesFolder } from "./import.ts";
import type { LlmWikiLibraryDocument } from "./library-documents.ts";
import type { LibraryView } from "./library-state.ts";
import { promoteLlmWikiSources } from "./promotion.ts";
import { t } from "./texts.ts";

export function renderLlmWikiLibraryDetail(workspace: Workspace, { shown, busy }: LibraryView): TemplateResult {
  // The view falls back to the first visible document, so nothing is shown only when the list
  // itself is empty.
  if (!shown) return emptyState("ti ti-file-description", t("noneShown"));
  const { typeLabel, title, summary, warnings, status, locationLabel, updated, tags } = shown;
  return html`<article class="knowledge-detail" data-status=${status}>
    <div>
      <p class="knowledge-eyebrow">${typeLabel}</p>
      <h3>${title}</h3>
    </div>
    <div>
      <p>${summary}</p>
      <p class="knowledge-note">${t("noPreview")}</p>
    </div>
    ${warnings.map((warning) => html`<p class="knowledge-gap">${warning}</p>`)}
    <dl class="knowledge-facts">
      <dt>${t("status")}</dt>
      <dd>${documentBadge(t(status), status)}</dd>
      <dt>${t("location")}</dt>
      <dd>${locationLabel}</dd>
      <dt>${t("updated")}</dt>
      <dd>${formatLlmWikiDisplayDate(updated)}</dd>
    </dl>
    ${tagChips(tags)}
    <button
      type="button"
      class="button ${workspace.library.filter === "promotable" ? "" : "primary"}"
      ?disabled=${busy !== null && status === "promotable"}
      @click=${() => runLlmWikiLibraryPrimaryAction(workspace, shown)}
    >
      ${t(`${status}.action`)}
    </button>
  </article>`;
}

function runLlmWikiLibraryPrimaryAction(
  workspace: Workspace,
  { status, sourceId, openPath }: LlmWikiLibraryDocument,
): void {
  // The sheet would cover the status line and the approval.
  closeLlmWikiMobileDetail(workspace);
  // This stands apart from the chain below: a document that needs review gets the hint and then
  // also has its original revealed.
  if (status === "needs-review") workspace.say("checkOriginal");
  // A promotable document without a source id can't be promoted and falls through to its path. The
  // import folder is the last resort, for a document to review that has no path.
  if (status === "promotable" && sourceId) void promoteLlmWikiSources(workspace, [sourceId]);
  else if (openPath) workspace.page.reveal(openPath);
  else if (status === "needs-review") void openLlmWikiSourcesFolder(workspace);
}
