/*
 * Draws one group of the thread list as a lit template, either a workspace with its folder row or
 * the recent threads with their heading, followed by the thread rows unless the group is folded.
 * Folds and expansions are read from the shared `state` on each draw and are not changed here. The
 * buttons carry no listeners of their own: they name their purpose in `data-control` and pass
 * paths or keys along in other data attributes. A change therefore shows only after another
 * render.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { classMap } from "lit-html/directives/class-map.js";
import { repeat } from "lit-html/directives/repeat.js";
import { displayNameForPath, sameWorkspacePath } from "../../../../shared/paths.ts";
import { awaitsUser } from "../../../../shared/session/progress/runtime-summary.ts";
import type { RecentSessionSummary } from "../../../../shared/session/recent-session.ts";
import { folderName } from "../../../controls/content/folder-name.ts";
import { viewedWorkspacePath } from "../../chrome/names.ts";
import { state } from "../../state.ts";
import { isSearching } from "../arrange/search.ts";
import { recentSectionKey, type WorkspaceGroup } from "../arrange/sections.ts";
import { t } from "../texts.ts";
import { groupIndicator, indicatorMark } from "./indicators.ts";
import { markedThreadId } from "./thread-opening.ts";
import { createSidebarThreadButton } from "./thread-row.ts";

/**
 * Rows that a group gets until it is expanded. With six threads, five are drawn and the button for
 * more stands below them.
 */
const firstThreads = 5;

/** A workspace with its first threads. The recent threads stand under a heading in place of a folder. */
export function workspaceGroup(group: WorkspaceGroup, room = roomFor(group)): TemplateResult {
  const folded = isFolded(group);
  return html`<section class=${group.isRecent ? "workspace-group recent" : "workspace-group"}>
    ${group.isRecent ? recentHeading(group, folded) : workspaceRow(group, folded)} ${folded ? null : threadList(group, room)}
  </section>`;
}

/**
 * A search opens both kinds of group without touching the stored folds, so they hold again once it
 * ends. The two kinds are stored the other way round: the recent group has a flag for being open,
 * while a workspace is open unless its path is in the set of collapsed ones.
 */
function isFolded({ project, isRecent }: WorkspaceGroup): boolean {
  if (isSearching()) return false;
  return isRecent ? !state.recentGroupExpanded : state.collapsedWorkspacePaths.has(project.path);
}

function workspaceRow(group: WorkspaceGroup, folded: boolean): TemplateResult {
  const { name, path } = group.project;
  // Compared as paths and not as strings, because one folder can be spelled in more than one way,
  // for example with a slash at its end.
  const active = sameWorkspacePath(path, viewedWorkspacePath());
  return html`<div class=${classMap({ "workspace-row": true, active })} draggable="true" data-project-path=${path}>
    <button type="button" class="row-main" data-control="fold-workspace" aria-expanded=${!folded}>
      <i class=${folded ? "ti ti-folder" : "ti ti-folder-open"} aria-hidden="true"></i>
      ${folderName(name, "row-title")}
      ${groupSummary(group, folded)}
    </button>
    ${rowTool("new-thread-in-workspace", "plus", t("sidebar.newThreadIn", { name }))}
  </div>`;
}

function recentHeading(group: WorkspaceGroup, folded: boolean): TemplateResult {
  const { path } = group.project;
  // Without a folder of its own, the group lends the button the name of the section.
  const name = path ? displayNameForPath(path) : t("sidebar.recent");
  return html`<div class="section-heading recent-workspace">
    <button
      type="button"
      class="row-main"
      data-control="fold-recent"
      data-tooltip=${t("sidebar.recentFolder")}
      aria-expanded=${!folded}
    >
      <span class="row-title">${t("sidebar.recent")}</span>
      <i class="ti ti-chevron-right" aria-hidden="true"></i>
      ${folded ? groupSummary(group, folded) : null}
    </button>
    ${rowTool("new-recent-thread", "plus", t("sidebar.newThreadIn", { name }))}
  </div>`;
}

/** Folded away, the threads still say what waits for the user. */
function groupSummary(group: WorkspaceGroup, folded: boolean): TemplateResult {
  // An open group shows its count, as its rows carry their own marks. A folded one shows the count
  // only if no thread has anything to tell. The count covers all sessions, also those without a
  // row.
  const indicator = folded ? groupIndicator(group) : null;
  return indicator ? indicatorMark(indicator) : html`<span class="count aside">${group.sessions.length}</span>`;
}

/** A small button at the end of a row. The click handler of the list finds it by its `data-control`. */
export const rowTool = (control: string, icon: string, label: string): TemplateResult =>
  html`<button type="button" class="row-tool" data-control=${control} aria-label=${label} data-tooltip=${label}>
    <i class="ti ti-${icon}" aria-hidden="true"></i>
  </button>`;

/**
 * The button for more hands this key out and `roomFor` looks it up, so both have to take it from
 * here. Otherwise a press would expand nothing.
 */
const expansionKey = ({ project, isRecent }: WorkspaceGroup): string => (isRecent ? recentSectionKey() : project.path);

const roomFor = (group: WorkspaceGroup): number =>
  state.expandedSidebarWorkspacePaths.has(expansionKey(group)) ? group.sessions.length : firstThreads;

/** The thread that is being read, and one that waits for the user. */
export const alwaysHasRow = ({ id, lifecycleState }: RecentSessionSummary): boolean =>
  id === markedThreadId() || awaitsUser(lifecycleState);

/**
 * Rows are keyed by thread id, so lit moves the element of a thread along when the order changes.
 * A recent thread is opened in its own workspace if it has one, else in that of the group.
 */
function threadList(group: WorkspaceGroup, room: number): TemplateResult {
  const { project, sessions, isRecent } = group;
  // Filtering by position keeps the order. With room for five and a seventh thread that waits for
  // the user, positions 0 to 4 and 6 are shown. One thread is still hidden then, which is why the
  // button for more compares with `shown` and not with `room`.
  const shown = sessions.filter((session, position) => position < room || alwaysHasRow(session));
  return html`<div class="thread-list">
    ${repeat(
      shown,
      ({ id }) => id,
      (session) => createSidebarThreadButton(session, (isRecent && session.workspacePath) || project.path, isRecent),
    )}
    ${
      sessions.length > shown.length && !isSearching()
        ? html`<button type="button" class="list-row quiet-row" data-control="show-more" data-group-key=${expansionKey(group)}>
          ${t("sidebar.showMore")}
        </button>`
        : nothing
    }
    ${sessions.length === 0 ? emptyGroup(project.path, isRecent) : nothing}
  </div>`;
}

/**
 * An empty workspace can still be selected by its path, so its line is a button. The recent group
 * offers plain text.
 */
function emptyGroup(path: string, isRecent: boolean): TemplateResult {
  if (isRecent) return html`<p class="list-row quiet-row">${t("sidebar.noChats")}</p>`;
  return html`<button type="button" class="list-row quiet-row" data-control="select-project" data-project-path=${path}>
    ${t("sidebar.noChats")}
  </button>`;
}
