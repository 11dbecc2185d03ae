/*
 * Wires the sidebar to the page: it attaches the listeners of the thread tree, the search field,
 * the dialogs and a few buttons outside the tree, then registers one draw function under the name
 * "sidebar". The listeners change the shared `state` and ask for a drawing; the draw function
 * reads `state` and updates the list, the search field, the dialogs and the hover cards. A second
 * call of `startSidebar` would attach the listeners again and start another interval.
 */
import { el } from "../elements.ts";
import { joinRender, render, renderPlace } from "../render.ts";
import { findSessionSummary } from "../selectors.ts";
import { state } from "../state.ts";
import { openNewThreadModal } from "../threads/new-thread.ts";
import { sidebarSections } from "./arrange/sections.ts";
import { startHoverCards } from "./cards/sidebar-cards.ts";
import { listenToThreadTree } from "./list/clicks.ts";
import { listenToDragging } from "./list/drag-order.ts";
import { drawThreadSearch, listenToThreadSearch } from "./list/search-field.ts";
import { renderCollections } from "./list/thread-list.ts";
import { listenToTitleOverflow } from "./list/title-overflow.ts";
import { loadMarks } from "./marks-store.ts";
import { toggleThreadMenu } from "./menus/context-menus.ts";
import { drawSidebarDialogs, listenToSidebarDialogs } from "./menus/dialogs.ts";

const minute = 60_000;

/** The thread list with its menus, dialogs and hover cards: joins the page once, when it loads. */
export function startSidebar(): void {
  loadMarks();
  const updateHoverCards = startHoverCards(el.workspaceThreadTree);
  listenToThreadTree(el.workspaceThreadTree);
  listenToDragging(el.workspaceThreadTree);
  listenToTitleOverflow(el.workspaceThreadTree);
  listenToThreadSearch();
  el.topbarMenuButton.addEventListener("click", () => {
    if (state.activeSessionId) toggleThreadMenu(state.activeSessionId, el.topbarMenuButton);
  });
  listenToSidebarDialogs();
  el.sidebarNewThreadButton.addEventListener("click", () => openNewThreadModal());
  el.threadClearSearch.addEventListener("click", () => {
    // Only notes which thread is meant and draws; nothing is deleted here.
    state.threadDeleteTargetId = state.activeSessionId;
    render();
  });
  joinRender("sidebar", () => {
    // Worked out once for each drawing and shared, so the number of matches in the search field
    // agrees with the rows below it.
    const sections = sidebarSections();
    renderCollections(sections);
    drawThreadSearch(sections);
    drawSidebarDialogs();
    updateHoverCards();
    el.threadClearSearch.disabled = !findSessionSummary(state.activeSessionId);
  });
  // The times of the threads are told from now.
  setInterval(() => state.bootstrap && renderPlace("sidebar"), minute);
}
