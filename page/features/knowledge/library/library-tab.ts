/*
 * Draws the library tab: a head with import, search, filters and bulk actions, then the list and
 * the detail of a document. One draw derives a single view from the workspace and hands it to the
 * parts, so that counts, list and busy state agree with each other. The handlers for search and
 * filters write to `workspace.library` first and then call `draw`, which shows the new state.
 * While work is running, `view.busy` puts a progress line in the status line's place and disables
 * the filters and the file and folder imports.
 */
import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { progressLine } from "../../../controls/content/progress.ts";
import { toggleMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import { statusLine } from "../status-line.ts";
import { type StatusKey, statusText } from "../status-texts.ts";
import type { Workspace } from "../workspace.ts";
import { detailSheet } from "./detail-sheet.ts";
import { renderLlmWikiLibraryDetail } from "./document-detail.ts";
import {
  importLlmWikiSourceFolder,
  importLlmWikiSources,
  openLlmWikiSourcesFolder,
  requestLlmWikiFeishuImport,
} from "./import.ts";
import { libraryActions } from "./library-actions.ts";
import type { LibraryFilter } from "./library-documents.ts";
import { renderLlmWikiLibraryList } from "./library-list.ts";
import { type LibraryView, libraryView, setFilter } from "./library-state.ts";
import { sourceProgress } from "./source-progress.ts";
import { t } from "./texts.ts";
import "./library.css";

const filters: readonly LibraryFilter[] = ["all", "promotable", "needs-review", "promoted"];

/**
 * Gives the import button a text for the running step. A busy label without an entry leaves the
 * button as it is: `["chooseFolder"]` shows the text for "choosing", but `["staging", { count: 2
 * }]` finds nothing and falls back to "import".
 */
const importStages: Partial<Record<StatusKey, "choosing" | "normalizing">> = {
  chooseFiles: "choosing",
  chooseFolder: "choosing",
  normalizingFiles: "normalizing",
  normalizingFolder: "normalizing",
};

export function libraryTab(workspace: Workspace): TemplateResult {
  const view = libraryView(workspace);
  // Rendered once and placed twice, in the aside and in the sheet. A lit-html template is only a
  // description, so each place gets its own DOM.
  const detail = renderLlmWikiLibraryDetail(workspace, view);
  return html`<div class="knowledge-library-head">
      <div class="knowledge-row">
        <h3>${t("heading")}</h3>
        <button type="button" class="button quiet" @click=${() => openLlmWikiSourcesFolder(workspace)}>${t("openSources")}</button>
        ${importButton(workspace, view)}
      </div>
      ${view.busy ? progress(workspace, view.busy) : statusLine(workspace)}
      <div class="knowledge-row knowledge-toolbar">
        ${searchField(workspace)} ${filterButtons(workspace, view)}
        <span class="knowledge-note">${t("results", { count: view.visible.length })}</span>
        <div class="knowledge-row knowledge-actions">${libraryActions(workspace, view)}</div>
      </div>
    </div>
    ${renderLlmWikiLibraryList(workspace, view)}
    <aside aria-live="polite">${detail}</aside>
    ${detailSheet(workspace, detail)}`;
}

function importButton(workspace: Workspace, { busy }: LibraryView): TemplateResult {
  // Holds for files and folders only. The button itself and the Feishu entry stay usable during
  // other work.
  const disabled = busy !== null;
  const open = ({ currentTarget }: Event) =>
    toggleMenu(currentTarget as Element, [
      { label: t("files"), icon: "ti ti-file-plus", disabled, choose: () => importLlmWikiSources(workspace) },
      { label: t("folder"), icon: "ti ti-folder-plus", disabled, choose: () => importLlmWikiSourceFolder(workspace) },
      { label: t("feishu"), icon: "ti ti-feather", choose: () => requestLlmWikiFeishuImport(workspace) },
    ]);
  const stage = busy && importStages[busy.label[0]];
  return html`<button type="button" id="knowledge-import" class="button" aria-haspopup="menu" aria-expanded="false" @click=${open}>
    ${icon("plus")} ${t(stage ?? "import")}
  </button>`;
}

/** Takes the status line's place, so that the list below stays where it is. */
function progress(workspace: Workspace, { label, approval }: NonNullable<LibraryView["busy"]>): TemplateResult {
  const { page, library } = workspace;
  if (library.progress) return sourceProgress(workspace, library.progress);
  // An approval can be shown only from the session that it belongs to. Elsewhere the line has its
  // text but no button.
  const canAnswer = approval?.sessionId === page.viewedSessionId();
  return progressLine({
    text: `${t("working")} ${statusText(...label)}`,
    action: canAnswer ? { label: t("showApproval"), run: () => page.approvals.show(approval) } : undefined,
  });
}

function searchField({ library, draw }: Workspace): TemplateResult {
  function search({ target }: Event): void {
    library.query = (target as HTMLInputElement).value;
    draw();
  }
  // Typing changes the input without lit-html. `live` compares with the input's real value instead
  // of the last rendered one, so a query that code resets also replaces what was typed.
  return html`<input id="knowledge-search" class="input" autocomplete="off" aria-label=${t("search")} placeholder=${t("search")} .value=${live(library.query)} @input=${search} />`;
}

function filterButtons({ library, draw }: Workspace, { counts, busy }: LibraryView): TemplateResult {
  function choose(filter: LibraryFilter): void {
    setFilter(library, filter);
    draw();
  }
  return html`<div role="group" aria-label=${t("filters")}>
    ${filters.map(
      (filter) =>
        html`<button type="button" class="button quiet" aria-pressed=${filter === library.filter} ?disabled=${busy !== null} @click=${() => choose(filter)}>
          ${t("counted", { name: t(filter), count: counts[filter] })}
        </button>`,
    )}
  </div>`;
}
