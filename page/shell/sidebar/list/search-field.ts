import { el } from "../../elements.ts";
import { render, renderPlace } from "../../render.ts";
import { state } from "../../state.ts";
import { isSearching } from "../arrange/search.ts";
import { matchingThreadSessions, type SidebarSections } from "../arrange/sections.ts";
import { t } from "../texts.ts";
import { openThreadNow } from "./thread-opening.ts";

/** What the field showed when it was drawn or typed in last. */
let shownQuery = "";

export function listenToThreadSearch(): void {
  el.threadSearchButton.addEventListener("click", () => {
    if (state.threadSearchVisible) closeThreadSearch();
    else state.threadSearchVisible = true;
    render();
  });
  const field = el.threadSearchInput;
  const search = () => {
    shownQuery = field.value;
    state.threadSearchQuery = field.value;
    state.threadSearchFoundIds = [];
    renderPlace("sidebar");
    if (isSearching()) void searchMessages(field.value);
  };
  field.addEventListener("input", (event) => {
    // Half a word of an input method matches nothing; it would empty the list at every key.
    if (!(event as InputEvent).isComposing) search();
  });
  field.addEventListener("compositionend", search);
  field.addEventListener("keydown", (event) => {
    if (event.isComposing) return;
    if (event.key === "Enter") {
      event.preventDefault();
      const [first] = matchingThreadSessions();
      if (first) openThreadNow(first.id);
    } else if (event.key === "Escape") {
      event.preventDefault();
      closeThreadSearch();
      el.threadSearchButton.focus();
      render();
    }
  });
}

/** The list holds only titles; what was said in the threads lies with the host. */
async function searchMessages(query: string): Promise<void> {
  const foundIds = await corvantaApi.searchSessions(query);
  if (state.threadSearchQuery !== query) return;
  state.threadSearchFoundIds = foundIds;
  renderPlace("sidebar");
}

function closeThreadSearch(): void {
  state.threadSearchVisible = false;
  state.threadSearchQuery = "";
}

export function drawThreadSearch(sections: SidebarSections): void {
  const { threadSearchVisible, threadSearchQuery } = state;
  const opens = threadSearchVisible && el.threadSearchWrap.classList.contains("hidden");
  el.threadSearchWrap.classList.toggle("hidden", !threadSearchVisible);
  el.threadSearchButton.ariaExpanded = String(threadSearchVisible);
  // A word that is being composed stands in the field only, and must stay there.
  if (threadSearchQuery !== shownQuery) {
    shownQuery = threadSearchQuery;
    el.threadSearchInput.value = threadSearchQuery;
  }
  el.threadSearchInput.placeholder = isSearching()
    ? t("searchMatches", { count: matchingThreadSessions(sections).length })
    : t("searchPlaceholder");
  if (opens) el.threadSearchInput.focus();
}
