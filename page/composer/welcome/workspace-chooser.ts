// The dialog in which an empty thread is started anew in another folder.

import { render as draw, html } from "lit-html";
import type { ProjectSummary } from "../../../shared/workspace/workspace-context.ts";
import { showModalWhile } from "../../controls/floating/modal.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { handleBrowseWorkspaceForNewThread, handleChooseWorkspace } from "../../shell/threads/workspaces.ts";
import { t } from "./texts.ts";

/**
 * Sets the flag and redraws the page. The dialog itself is opened or closed when
 * renderThreadWorkspaceOptions reads that flag.
 */
export function setWorkspaceChooserOpen(open: boolean): void {
  state.threadWorkspaceModalOpen = open;
  render();
}

export function renderThreadWorkspaceOptions(): void {
  // Filled before it is shown, so the dialog does not open with an outdated list. A closed one
  // keeps its last content.
  if (state.threadWorkspaceModalOpen) draw(chooser(), el.threadWorkspaceModal);
  showModalWhile(el.threadWorkspaceModal, state.threadWorkspaceModalOpen);
}

function chooser() {
  // Projects with a blank path are left out, as there is no folder to open. Before the bootstrap
  // data arrive the list is empty, and the hint takes its place.
  const projects = state.bootstrap?.recentProjects.filter(({ path }) => path.trim() !== "") ?? [];
  return html`<h2>${t("chooseWorkspace")}</h2>
    <div id="thread-workspace-options">${projects.length > 0 ? projects.map(option) : html`<p>${t("noWorkspaces")}</p>`}</div>
    <div class="actions">
      <button type="button" class="button" data-dismiss>${t("cancel")}</button>
      <button type="button" class="button primary" @click=${closingFor(handleBrowseWorkspaceForNewThread)}>
        ${t("browse")}
      </button>
    </div>`;
}

function option({ name, path }: ProjectSummary) {
  return html`<button type="button" class="list-row" @click=${closingFor(() => handleChooseWorkspace(path))}>
    <strong>${name}</strong><small>${path}</small>
  </button>`;
}

/**
 * Returns a listener, so the choice runs on the click and not while drawing. The dialog closes
 * first and does not wait for the choice, which means it stays closed however that ends.
 */
const closingFor = (choice: () => Promise<void>) => () => {
  setWorkspaceChooserOpen(false);
  void choice();
};
