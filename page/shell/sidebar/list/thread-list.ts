/*
 * Draws the tree with lit-html, either as pinned workspaces, projects and recent threads, or as
 * the results of a search. What is folded or lengthened is read from `state`; the buttons carry a
 * `data-control` name that the tree's click listener looks up. A long search result is drawn in
 * two steps, and `drawnQuery` remembers between drawings which query has had its first step.
 */
import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { icon } from "../../../controls/icon.ts";
import { el } from "../../elements.ts";
import { renderPlace } from "../../render.ts";
import { state } from "../../state.ts";
import { openNewThreadModal } from "../../threads/new-thread.ts";
import { isSearching } from "../arrange/search.ts";
import {
  matchingThreadSessions,
  type SidebarSections,
  sidebarSections,
  type WorkspaceGroup,
} from "../arrange/sections.ts";
import { t } from "../texts.ts";
import { alwaysHasRow, rowTool, workspaceGroup } from "./workspace-group.ts";

const firstProjects = 8;
const resultsAtOnce = 80;

let drawnQuery = "";

/** Draws the threads by workspace. */
export function renderCollections(sections = sidebarSections()): void {
  draw(isSearching() ? searchResults(sections) : allThreads(sections), el.workspaceThreadTree);
}

function allThreads({ pinned, projects, recent }: SidebarSections): TemplateResult {
  return html`
    ${
      pinned.length > 0
        ? html`${heading("fold-pinned", t("sidebar.pinned"), state.pinnedGroupExpanded)}
          ${state.pinnedGroupExpanded ? groups(pinned) : nothing}`
        : nothing
    }
    ${heading("fold-projects", t("sidebar.projects"), state.workspaceGroupExpanded, projectTools())}
    ${state.workspaceGroupExpanded ? projectList(projects) : nothing} ${workspaceGroup(recent)}
  `;
}

function searchResults(sections: SidebarSections): TemplateResult {
  const count = matchingThreadSessions(sections).length;
  if (count === 0) {
    const newThread = { label: t("newThread"), run: () => openNewThreadModal() };
    return emptyState("ti ti-search", t("sidebar.noMatches"), newThread);
  }
  const { pinned, projects, recent } = sections;
  // Workspaces without sessions are dropped here, so no bare row stands among the results.
  const found = [...pinned, ...projects, recent].filter(({ sessions }) => sessions.length > 0);
  // Runs down while the groups are drawn in order. With 120 matches and room for 80, groups of 50,
  // 40 and 30 are given 80, 30 and 0.
  let room = roomForResults(count);
  return html`<p class="section-heading" role="status">${t("searchMatches", { count })}</p>
    ${groups(found, (group) => {
      const drawn = workspaceGroup(group, room);
      room = Math.max(0, room - group.sessions.length);
      return drawn;
    })}`;
}

/** Out of sight, the rest of a long result can wait for the next frame, so that typing stays fluent. */
function roomForResults(count: number): number {
  const isNew = drawnQuery !== state.threadSearchQuery;
  // Noted before the next frame is asked for. Otherwise that drawing would find the query new
  // again, stop at 80 and ask for another frame without end.
  drawnQuery = state.threadSearchQuery;
  // With 200 matches, the first drawing of a query gets 80 and the next one, whatever causes it,
  // all 200.
  if (!isNew || count <= resultsAtOnce) return count;
  requestAnimationFrame(() => renderPlace("sidebar"));
  return resultsAtOnce;
}

function projectList(projects: readonly WorkspaceGroup[]): TemplateResult {
  if (projects.length === 0) {
    return html`<div class="workspace-row">
      <button type="button" class="row-main" data-control="open-folder">
        ${icon("folder-plus")}<span class="row-title">${t("openWorkspace")}</span>
      </button>
    </div>`;
  }
  // A project past the eighth still shows if one of its threads must have a row. Of twelve
  // projects, where only the tenth has such a thread, nine are shown and three hidden.
  const first = projects.filter(({ sessions }, index) => index < firstProjects || sessions.some(alwaysHasRow));
  // Counted against the short list even when all are shown, so the button stays to shorten the
  // list again.
  const hidden = projects.length - first.length;
  return html`${groups(state.projectsExpanded ? projects : first)}
  ${
    hidden > 0
      ? html`<button type="button" class="list-row quiet-row" data-control="more-projects" aria-expanded=${state.projectsExpanded}>
        ${state.projectsExpanded ? t("sidebar.fewerProjects") : t("sidebar.moreProjects", { count: hidden })}
      </button>`
      : nothing
  }`;
}

/**
 * `repeat` also passes the index to its callback. The default takes the group alone, so that
 * `workspaceGroup` doesn't mistake the index for its room. The path as key keeps a row's elements
 * with its workspace when the order changes.
 */
const groups = (list: readonly WorkspaceGroup[], drawGroup = (group: WorkspaceGroup) => workspaceGroup(group)) =>
  repeat(list, ({ project }) => project.path, drawGroup);

function heading(control: string, title: string, expanded: boolean, tools: TemplateResult | typeof nothing = nothing) {
  return html`<div class="section-heading">
    <button type="button" class="row-main" data-control=${control} aria-expanded=${expanded}>
      <span class="row-title">${title}</span>${icon("chevron-right")}
    </button>
    ${tools}
  </div>`;
}

/**
 * As a function, it asks for its texts at each drawing.
 */
const projectTools = () => html`${rowTool("more", "dots", t("more"))} ${rowTool("new-thread", "plus", t("newThread"))}`;
