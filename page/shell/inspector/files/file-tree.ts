/*
 * Draws the workspace's files as a tree in the side panel and handles its clicks, keys and context
 * menu. The entries and the set of open folders live outside, in the shared state and the loading
 * module; a click changes them there and draws the panel again. Where the loaded tree is empty,
 * recent artifacts take its place as a flat list. Keyboard moves work on the drawn rows
 * themselves, so they need no second model of what is visible.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { ENTRIES_PER_FOLDER, type WorkspaceTreeEntry } from "../../../../shared/workspace/workspace-tree.ts";
import { receiveComposerAttachments } from "../../../composer/attachments/attachment-list.ts";
import { resolveComposerAttachmentsByPaths } from "../../../composer/attachments/attachment-records.ts";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { openMenu } from "../../../controls/floating/menu.ts";
import { inViewedWorkspace } from "../../../conversation/artifacts/open-artifact.ts";
import { recentArtifactPaths } from "../../chrome/rail/command-output.ts";
import { el } from "../../elements.ts";
import { state } from "../../state.ts";
import { revealFolder } from "../../system.ts";
import { t } from "../texts.ts";
import { fileTreeRootPath, isTreeExpanded, refreshWorkspaceTree, setTreeExpanded } from "./tree-loading.ts";

/**
 * Deeper rows stop moving to the right but keep their true depth for assistive technology: level 8
 * is indented as 6 and announced as aria-level 9.
 */
const MAX_INDENT = 6;
const SHOWN_ARTIFACTS = 12;

export function renderWorkspaceTree(): void {
  // The state may still hold the tree of another root. Rows are drawn only when the two roots
  // match; until then the panel shows just its header.
  const root = fileTreeRootPath();
  draw(
    html`<header>
        <span class="inspector-eyebrow">${t("filesEyebrow")}</span>
        <h2>${displayNameForPath(root) || t("workspaceFilesTitle")}</h2>
      </header>
      ${state.workspaceTreeRoot === root ? loadedTree() : nothing}`,
    el.fileTreePanel,
  );
}

function loadedTree() {
  // The guard below compares this array and the expanded paths by identity. A change has to arrive
  // as a new object, since one made in place would leave the old rows standing.
  const entries = state.workspaceTree.length > 0 ? state.workspaceTree : artifactEntries();
  if (entries.length === 0) return emptyState("ti ti-folders", t("noFilesForTask"));
  // A running turn renders at every frame, and the tree may have a thousand rows.
  const rows = guard([entries, state.expandedWorkspaceTreePaths], () => renderWorkspaceTreeNodes(entries, 0));
  return html`<div class="file-tree" role="tree" aria-label=${t("workspaceFilesTitle")} @keydown=${walkTree}>${rows}</div>`;
}

function artifactEntries(): WorkspaceTreeEntry[] {
  // Duplicates are dropped after the paths are mapped into the viewed workspace, so two spellings
  // that lead to the same path give one row.
  const paths = new Set(recentArtifactPaths().map(inViewedWorkspace));
  return [...paths].slice(0, SHOWN_ARTIFACTS).map((path) => ({ name: displayNameForPath(path), path, kind: "file" }));
}

function renderWorkspaceTreeNodes(entries: readonly WorkspaceTreeEntry[], level: number): unknown {
  // Keyed by path, so that a row keeps its element, and with it the focus, when others appear or
  // vanish before it. An open folder's children follow directly after its row, which makes the
  // page order the visible order.
  const rows = repeat(
    entries,
    ({ path }) => path,
    (entry, index) =>
      html`${treeRow(entry, level, level === 0 && index === 0)}
      ${entry.children && isTreeExpanded(entry.path) ? renderWorkspaceTreeNodes(entry.children, level + 1) : nothing}`,
  );
  // A list that reaches the limit counts as cut off and gets a hint at its end, at every level of
  // the tree.
  if (entries.length < ENTRIES_PER_FOLDER) return rows;
  return html`${rows}<p class="hint" .style=${`--level: ${Math.min(level, MAX_INDENT)}`}>${t("firstEntriesOnly", { count: ENTRIES_PER_FOLDER })}</p>`;
}

function treeRow(entry: WorkspaceTreeEntry, level: number, isTabStop: boolean): TemplateResult {
  // A file gets no aria-expanded at all, and a folder gets "true" or "false". The arrow keys rely
  // on these three cases to tell rows apart.
  const isFolder = entry.kind === "directory";
  const isOpen = isTreeExpanded(entry.path);
  const icon = !isFolder ? "file" : isOpen ? "chevron-down" : "chevron-right";
  // Just the first row at the top level is a tab stop. The others take focus from a click or from
  // the arrow keys.
  return html`<button
    type="button"
    class="list-row"
    role="treeitem"
    tabindex=${isTabStop ? 0 : -1}
    aria-level=${level + 1}
    aria-expanded=${isFolder ? isOpen : nothing}
    .style=${`--level: ${Math.min(level, MAX_INDENT)}`}
    @click=${() => (isFolder ? toggleFolder(entry) : revealFolder(entry.path))}
    @contextmenu=${(event: MouseEvent) => openEntryMenu(event, entry)}
  >
    <i class="ti ti-${icon}" aria-hidden="true"></i><span>${entry.name}</span>
  </button>`;
}

function toggleFolder({ path, children }: WorkspaceTreeEntry): void {
  setTreeExpanded(path, !isTreeExpanded(path));
  // Asked after the toggle, so this loads only on opening, and only where children are absent. An
  // empty list of children counts as loaded. The redraw below doesn't wait for the loading.
  if (!children && isTreeExpanded(path)) void refreshWorkspaceTree();
  renderWorkspaceTree();
}

/** Up, down, Home and End walk the rows; right and left open and fold, or lead to child and parent. */
function walkTree(event: KeyboardEvent): void {
  // Read afresh at each key press, in page order, so folded children aren't among the rows.
  const rows = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>("[role=treeitem]")];
  const row = event.target as HTMLElement;
  const index = rows.indexOf(row);
  // The nearest earlier row with a smaller level. With levels 1, 2, 3, 2 the last row's parent is
  // the first row, as the two between aren't smaller than 2.
  const parent = () => rows.slice(0, index).findLast(({ ariaLevel }) => Number(ariaLevel) < Number(row.ariaLevel));
  const act = {
    ArrowDown: () => rows[index + 1]?.focus(),
    // At the first row the index becomes -1, which finds nothing, so the focus stays. The same
    // holds past the last row.
    ArrowUp: () => rows[index - 1]?.focus(),
    Home: () => rows[0]?.focus(),
    End: () => rows.at(-1)?.focus(),
    // A closed folder is opened by its own click handler, an open one passes the focus to the next
    // row, and a file does nothing.
    ArrowRight: () => (row.ariaExpanded === "false" ? row.click() : row.ariaExpanded && rows[index + 1]?.focus()),
    // An open folder folds. A file or a closed folder leads to its parent, and at the top level
    // there is none, so the focus stays.
    ArrowLeft: () => (row.ariaExpanded === "true" ? row.click() : parent()?.focus()),
  }[event.key];
  // Comes before preventDefault, so that Tab, Enter and other keys without an action here keep
  // their usual effect.
  if (!act || event.isComposing) return;
  event.preventDefault();
  act();
}

function openEntryMenu(event: MouseEvent, { name, path }: WorkspaceTreeEntry): void {
  // Keeps the browser's own context menu from opening as well.
  event.preventDefault();
  // The path is resolved inside a callback, so nothing is read for the attachment until the user
  // chooses the menu entry.
  const addToChat = () =>
    receiveComposerAttachments(() => resolveComposerAttachmentsByPaths([path], "file-tree"), name);
  openMenu({ x: event.clientX, y: event.clientY }, [
    { label: t("addToChat"), icon: "ti ti-message-plus", choose: addToChat },
    { label: t("reveal"), icon: "ti ti-folder-open", choose: () => revealFolder(path) },
  ]);
}
