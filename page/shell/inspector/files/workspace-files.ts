/*
 * Renders the inspector's file list from the shown workspace context together with the query and
 * sort order held in state.repositoryFiles. Typing in the field or pressing a toggle replaces that
 * state object and draws the inspector again, so the list is worked out afresh from state on each
 * render. A null query means that the search field is closed, while an empty string means that it
 * is open and matches everything.
 */
import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { el } from "../../elements.ts";
import { renderPlace } from "../../render.ts";
import { shownWorkspaceContext } from "../../selectors.ts";
import { state } from "../../state.ts";
import { type Badge, section, simpleList } from "../parts.ts";
import { t } from "../texts.ts";

const SHOWN_FILES = 10;

/** The changed files, or a sample of the workspace when there are none. */
export function renderWorkspaceFiles() {
  const context = shownWorkspaceContext();
  const { repositoryFiles } = state;
  const { query, sorted } = repositoryFiles;
  const changed = context?.git.changedFiles ?? [];
  const all = changed.length > 0 ? changed : (context?.sampleFiles ?? []).map(({ path }) => path);
  const badge: Badge =
    changed.length > 0 ? { text: t("changedFile"), tone: "pending" } : { text: t("workspaceFile"), tone: "plain" };

  // filter returns a new array, which the in-place sort below relies on: `all` may be the very
  // changedFiles array of the context. A null query counts as an empty one, so every path passes.
  const paths = all.filter((path) => path.toLowerCase().includes(query?.trim().toLowerCase() ?? ""));
  if (sorted) paths.sort((a, b) => a.localeCompare(b, "zh-CN"));
  const rows = paths.slice(0, SHOWN_FILES).map((title) => ({ title, badge }));
  const emptyText = !context ? "noWorkspaceFiles" : all.length === 0 ? "noFileSample" : "noMatch";

  return section(
    t("workspaceFiles"),
    html`${query === null ? nothing : searchField(query)}${simpleList(rows, t(emptyText))}`,
    html`${toggle(t("filter"), "filter", query !== null, toggleSearch)}
    ${toggle(t("sort"), "sort-ascending-letters", sorted, () => change({ sorted: !sorted }))}`,
  );
}

const searchField = (query: string) =>
  html`<input
    type="search"
    class="input"
    aria-label=${t("filter")}
    placeholder=${t("searchFiles")}
    .value=${live(query)}
    @input=${({ target }: InputEvent) => change({ query: (target as HTMLInputElement).value })}
  />`;

const toggle = (label: string, icon: string, isOn: boolean, run: () => void) =>
  html`<button type="button" class="icon-button small" aria-label=${label} data-tooltip=${label} aria-pressed=${isOn} @click=${run}>
    <i class="ti ti-${icon}" aria-hidden="true"></i>
  </button>`;

function toggleSearch(): void {
  change({ query: state.repositoryFiles.query === null ? "" : null });
  // The field is in the page only once change has rendered it, so focus comes last. After closing,
  // nothing is found and nothing is focused.
  el.viewRepository.querySelector<HTMLElement>("[type=search]")?.focus();
}

function change(changes: Partial<typeof state.repositoryFiles>): void {
  state.repositoryFiles = { ...state.repositoryFiles, ...changes };
  renderPlace("inspector");
}
