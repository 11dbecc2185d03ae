/*
 * Draws the library's visible documents as rows, or an empty state that offers a way on. Clicks
 * and ticks change the library state that all panels share and then redraw, so the rows keep no
 * state of their own. The view passed in has already applied filter and search and has settled
 * which document is shown.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { live } from "lit-html/directives/live.js";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import { artifactFileVisualForPath } from "../../../conversation/text/markdown/file-visual.ts";
import { narrowWindow } from "../narrow-window.ts";
import type { Workspace } from "../workspace.ts";
import { openDetailSheet } from "./detail-sheet.ts";
import { documentBadge } from "./document-badge.ts";
import { importLlmWikiSources } from "./import.ts";
import type { LlmWikiLibraryDocument } from "./library-documents.ts";
import { type LibraryView, setFilter } from "./library-state.ts";
import { t } from "./texts.ts";

export function renderLlmWikiLibraryList(workspace: Workspace, view: LibraryView): TemplateResult {
  const { library } = workspace;
  if (view.visible.length === 0) return emptyList(workspace, view);

  const rows = growingRows(
    view.visible,
    ({ id }) => id,
    (listed) =>
      html`<li data-status=${listed.status}>${checkbox(workspace, listed)} ${row(workspace, listed, view)}</li>`,
  );
  // Keyed by the filter, the rows are built anew when it changes instead of being carried over
  // from the previous list.
  return html`<ul class="knowledge-list" aria-label=${t("title")}>${keyed(library.filter, rows)}</ul>`;
}

function emptyList(workspace: Workspace, { counts, busy }: LibraryView): TemplateResult {
  // Tells an empty library from a filter or search without matches. The first offers an import,
  // unless something is busy; the second offers to reset both.
  if (counts.all === 0) {
    const chooseFiles = { label: t("files"), run: () => importLlmWikiSources(workspace) };
    return emptyState("ti ti-file-import", t("nothingYet"), busy ? undefined : chooseFiles);
  }
  function run(): void {
    workspace.library.query = "";
    setFilter(workspace.library, "all");
    // Drawing comes before the focus, so the focus is set in the page as it looks after the reset.
    workspace.draw();
    workspace.focus("#knowledge-search");
  }
  return emptyState("ti ti-search", t("noMatch"), { label: t("resetFilters"), run });
}

function checkbox({ library: { batch }, draw }: Workspace, { sourceId, title }: LlmWikiLibraryDocument) {
  // Articles without a source can't be ticked, since bulk actions work on source ids.
  if (!batch || !sourceId) return nothing;
  const toggle = () => {
    // A set's delete tells whether the id was there, so this removes a tick or else adds it. The
    // set is the library's own, changed in place.
    if (!batch.delete(sourceId)) batch.add(sourceId);
    draw();
  };
  // A click changes the box in the browser without lit knowing. With live, the value is compared
  // with the actual box rather than with the last one drawn.
  return html`<input type="checkbox" aria-label=${t("select", { title })} .checked=${live(batch.has(sourceId))} @change=${toggle} />`;
}

function row(workspace: Workspace, listed: LlmWikiLibraryDocument, { shown }: LibraryView): TemplateResult {
  const { id, title, typeLabel, status, locationLabel, openPath } = listed;
  function show(): void {
    workspace.library.selectedDocumentId = id;
    // The sheet shows what was drawn last, so the draw must come before it opens.
    workspace.draw();
    if (narrowWindow.matches) openDetailSheet(workspace);
  }
  // Comparing by identity works because the view takes the shown document out of the same visible
  // list.
  return html`<button type="button" class="list-row" aria-current=${listed === shown} @click=${show}>
    <i class=${artifactFileVisualForPath(openPath).iconClass} aria-hidden="true"></i>
    <strong>${title}</strong>
    ${documentBadge(`${typeLabel} · ${t(status)}`, status)}
    <span class="knowledge-note">${locationLabel}</span>
  </button>`;
}
