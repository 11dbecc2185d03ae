// What can be done with many documents at once: with the ticked ones in batch mode, else with all that are listed.
import { html, nothing } from "lit-html";
import type { Workspace } from "../workspace.ts";
import { clearInactiveLlmWikiSources } from "./import.ts";
import { type LibraryView, sourceIdsOf } from "./library-state.ts";
import { promoteLlmWikiSources } from "./promotion.ts";
import { t } from "./texts.ts";

/**
 * Takes the length out of the id list: three ids give the name with the count 3, none give the
 * bare name.
 */
const counted = (name: string, { length: count }: string[]) => (count > 0 ? t("counted", { name, count }) : name);

export function libraryActions(workspace: Workspace, { visible, selectedSourceIds, counts, busy }: LibraryView) {
  const { library } = workspace;
  if (library.filter === "all") return nothing;
  // Ticked sources count even when a search hides them, because the view checks them against all
  // promotable ids. Outside batch mode the search does narrow the choice, and articles without a
  // source drop out.
  const sourceIds = library.batch ? selectedSourceIds : sourceIdsOf(visible);
  const isDisabled = busy !== null || sourceIds.length === 0;
  const clear = html`<button
    type="button"
    class="button quiet"
    data-tooltip=${t("clearHint")}
    ?disabled=${isDisabled}
    @click=${() => clearInactiveLlmWikiSources(workspace, sourceIds)}
  >
    ${counted(t("clear"), sourceIds)}
  </button>`;
  const promote = (name: string, ids: string[]) =>
    html`<button type="button" class="button primary" ?disabled=${busy !== null || ids.length === 0} @click=${() => promoteLlmWikiSources(workspace, ids)}>
      ${counted(name, ids)}
    </button>`;
  if (library.filter === "promoted") {
    // Looks through the whole snapshot rather than the visible documents, so a search doesn't
    // limit which sources get tags.
    const untagged = workspace.sourceSnapshot?.sources.filter(({ isUntagged }) => isUntagged) ?? [];
    const ids = untagged.map(({ sourceId }) => sourceId);
    return html`${clear} ${ids.length > 0 ? promote(t("addTags"), ids) : nothing}`;
  }
  if (library.filter !== "promotable") return clear;

  function toggleBatch(): void {
    // Batch mode starts with an empty set, which leaves clearing and promoting disabled until
    // something is ticked. Leaving it discards the ticks.
    library.batch = library.batch ? null : new Set();
    workspace.draw();
  }
  // Batch mode can be left at any time, but entered only when nothing is busy and something is
  // promotable.
  return html`${library.batch ? html`<span>${t("selected", { count: sourceIds.length })}</span>` : nothing} ${clear}
    <button type="button" class="button" ?disabled=${!library.batch && (busy !== null || counts.promotable === 0)} @click=${toggleBatch}>
      ${t(library.batch ? "leaveBatch" : "batch")}
    </button>
    ${promote(t(library.batch ? "promoteSelected" : "promoteAll"), sourceIds)}`;
}
