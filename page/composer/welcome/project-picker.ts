// Below the composer of a new thread: the folder in which its first prompt will work.
import { render as draw, html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { sameWorkspacePath } from "../../../shared/paths.ts";
import { folderName } from "../../controls/content/folder-name.ts";
import { walkMenu } from "../../controls/floating/menu.ts";
import { el } from "../../shell/elements.ts";
import { render } from "../../shell/render.ts";
import { projectName, sidebarProjects } from "../../shell/sidebar/arrange/projects.ts";
import { state } from "../../shell/state.ts";
import { handleWelcomeProjectBrowse, handleWelcomeProjectSelection } from "../../shell/threads/workspaces.ts";
import { t } from "./texts.ts";

/** The list stays still under an input method's candidates. */
let isComposing = false;

/**
 * Draws the trigger and, when open, the menu from the shared state. While the picker is hidden or
 * a word is being composed, the old content is left as it is.
 */
export function renderWelcomeProjectPicker(): void {
  const isShown = state.welcomeThreadPending && !state.submitting && state.activeView === "workbench";
  el.welcomeProjectPicker.hidden = !isShown;
  // Hiding the picker also closes its menu, so it does not come back open later.
  state.welcomeProjectPickerOpen &&= isShown;
  // A composition ends with its menu. Otherwise a flag left standing would block every later draw.
  isComposing &&= state.welcomeProjectPickerOpen;
  if (!isShown || isComposing) return;
  const chosen = state.welcomeProjectSelectionPath ?? "";
  draw(
    html`<button
        id="welcome-project-picker-trigger"
        type="button"
        class="button quiet small"
        aria-haspopup="dialog"
        aria-expanded=${state.welcomeProjectPickerOpen}
        data-tooltip=${chosen || nothing}
        @click=${toggle}
      >
        <i class="ti ti-folder" aria-hidden="true"></i>
        <span id="welcome-project-picker-label">${chosen ? folderName(projectName(chosen)) : t("chooseProject")}</span>
        <i class="ti ti-chevron-down" aria-hidden="true"></i>
      </button>
      ${state.welcomeProjectPickerOpen ? menu(chosen) : nothing}`,
    el.welcomeProjectPicker,
  );
}

function toggle(): void {
  state.welcomeProjectPickerOpen = !state.welcomeProjectPickerOpen;
  // The search box exists only in the open menu, so the draw comes before the lookup. On closing
  // there is no box, and the optional call does nothing.
  render();
  el.welcomeProjectPicker.querySelector("input")?.focus();
}

function menu(chosen: string) {
  // The typed case is kept for the exact match, while the filter below uses the lowered form.
  const typed = state.welcomeProjectPickerQuery.trim();
  // An empty query passes every project. The sort is stable: with "Site" typed, a folder of
  // exactly that name moves up, and the others keep their order among themselves.
  const query = typed.toLocaleLowerCase();
  // Enter takes the first one: "Site" and "site" can be two folders.
  const projects = sidebarProjects(true)
    .filter(({ name, path }) => `${name} ${path}`.toLocaleLowerCase().includes(query))
    .sort((left, right) => Number(right.name === typed) - Number(left.name === typed));
  // The live directive compares the query with what the box holds now, not with the value last
  // drawn, so the text is rewritten only where the two differ.
  return html`<div id="welcome-project-picker-menu" class="menu" role="dialog" aria-label=${t("chooseProject")} @keydown=${handleKey}>
    <input
      type="search"
      placeholder=${t("searchProjects")}
      aria-label=${t("searchProjects")}
      .value=${live(state.welcomeProjectPickerQuery)}
      @input=${search}
      @compositionstart=${search}
      @compositionend=${search}
    />
    ${query !== "" && projects.length === 0 ? html`<p role="status">${t("noMatch")}</p>` : nothing}
    <div role="menu" aria-label=${t("chooseProject")}>
      <div role="group">${projects.map(({ name, path }) => option("folder", name, path, chosen))}</div>
      <div role="separator"></div>
      ${option("folder-off", t("noProject"), "", chosen)}
      <button type="button" role="menuitem" @click=${() => choose(handleWelcomeProjectBrowse)}>
        <i class="ti ti-folder-plus" aria-hidden="true"></i><span>${t("newProject")}</span>
      </button>
    </div>
  </div>`;
}

/**
 * An empty path is the choice to work without a project. It gets no title, and its name is shown
 * as plain text instead of going through folderName.
 */
function option(icon: string, name: string, path: string, chosen: string) {
  return html`<button
    type="button"
    role="menuitemradio"
    aria-checked=${sameWorkspacePath(path, chosen)}
    title=${path || nothing}
    @click=${() => choose(() => handleWelcomeProjectSelection(path))}
  >
    <i class="ti ti-${icon}" aria-hidden="true"></i>${icon === "folder" ? folderName(name) : html`<span>${name}</span>`}<i class="ti ti-check" aria-hidden="true"></i>
  </button>`;
}

/** The prompt is what comes next. */
async function choose(choice: () => unknown): Promise<void> {
  // The choice may or may not return a promise; await takes both, and the focus moves only after
  // it is done.
  await choice();
  el.composer.focus();
}

function search(event: Event): void {
  // A plain input event leaves the flag alone, since such events also come during a composition.
  // The end event clears it, so the draw below shows the matches for the finished word.
  if (event.type !== "input") isComposing = event.type === "compositionstart";
  state.welcomeProjectPickerQuery = (event.target as HTMLInputElement).value;
  renderWelcomeProjectPicker();
}

/**
 * In the search box only the arrow keys go on to walkMenu, so other keys still edit the text. On
 * the menu's buttons, everything but Escape goes there.
 */
function handleKey(event: KeyboardEvent): void {
  // During a composition, Enter and the arrows belong to the input method and must not choose or
  // move.
  if (event.isComposing) return;
  const isInSearch = event.target instanceof HTMLInputElement;
  // The page's Escape closes the menu.
  if (event.key === "Escape") el.welcomeProjectPicker.querySelector("button")?.focus();
  else if (isInSearch && event.key === "Enter") {
    event.preventDefault();
    // Only projects stand in the group, so Enter cannot hit the entries for no project or a new
    // one. Without a match nothing happens.
    el.welcomeProjectPicker.querySelector<HTMLElement>("[role=group] > button")?.click();
  } else if (!isInSearch || event.key.startsWith("Arrow")) walkMenu(event);
}
