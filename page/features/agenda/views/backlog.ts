/*
 * Renders the backlog: a head with search and source filter, the groups of cards that have
 * something to show, and an empty state. Cards run from the snapshot through `backlogGroups` and
 * `filterCards` into `group`, which cuts long groups short and picks the kind of row. No state is
 * held here: the filter and the expanded groups come in as arguments, filter changes go out
 * through `setFilter`, and the buttons name their action in data attributes instead of handling
 * clicks.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { AgendaCard, AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { selectControl } from "../../../controls/choice.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import {
  type BacklogFilter,
  type BacklogGroup,
  backlogGroups,
  filterCards,
  historyStatus,
  isFilterActive,
} from "../model/backlog-filter.ts";
import { cardSourceLabel, sourceLabel } from "../model/entries.ts";
import { detailLine, syncLabel, whenLabel } from "./labels.ts";
import {
  checkButton,
  doneMark,
  editButton,
  emptyView,
  groupHead,
  isDone,
  rowAction,
  rowText,
  viewHead,
} from "./rows.ts";
import { t } from "./texts.ts";
import { wecomTasksOf } from "./wecom-tasks.ts";

/**
 * A group of five is shown whole; with six, one card is hidden behind the toggle.
 */
const collapsedRows = 5;
const sources = ["local", "feishu-task", "wecom-todo"] as const;

export function renderBacklog(
  snapshot: AgendaSnapshot,
  filter: BacklogFilter,
  expanded: readonly BacklogGroup[],
  setFilter: (changes: Partial<BacklogFilter>) => void,
): TemplateResult {
  // `Object.entries` widens the keys to `string`, hence the cast. The order of the groups on the
  // page is the order of the keys in the object that `backlogGroups` returns.
  const groups = Object.entries(backlogGroups(snapshot)).map(([key, cards]) => ({
    key: key as BacklogGroup,
    cards: filterCards(cards, filter),
  }));
  // WeCom to-dos are not drawn by this function, yet they count here: without them the empty view
  // would claim that nothing matches while such a to-do still passes the filter.
  const isEmpty =
    groups.every(({ cards }) => cards.length === 0) && wecomTasksOf(snapshot, "backlog", filter).length === 0;
  return html`${viewHead(t("backlog"), t("backlogHint"), filterTools(filter, setFilter))}
    ${groups.map(({ key, cards }) => (cards.length > 0 ? group(key, cards, filter, expanded.includes(key)) : nothing))}
    ${isEmpty ? emptyView("checks", t(isFilterActive(filter) ? "noMatch" : "emptyBacklog")) : nothing}`;
}

function filterTools(filter: BacklogFilter, setFilter: (changes: Partial<BacklogFilter>) => void): TemplateResult {
  // The search reports at every edit, not when the field is left. Each control passes just the
  // field it changes, so the receiver has to merge it into the rest of the filter.
  return html`<input type="search" class="input" placeholder=${t("search")} aria-label=${t("search")} value=${filter.search}
      @input=${(event: Event) => setFilter({ search: (event.target as HTMLInputElement).value })} />
    ${selectControl({
      label: t("filter"),
      value: filter.source,
      options: [
        { value: "all", label: t("allSources") },
        ...sources.map((value) => ({ value, label: sourceLabel(value) })),
      ],
      choose: (source) => setFilter({ source: source as BacklogFilter["source"] }),
    })}`;
}

function group(key: BacklogGroup, cards: AgendaCard[], filter: BacklogFilter, isExpanded: boolean): TemplateResult {
  // An active filter shows every match, since a hit behind the toggle would look like no hit. With
  // 8 cards in `history` and no filter, 5 rows and a toggle appear; with a filter that leaves
  // those 8, all of them appear without one.
  const isCollapsible = key !== "scheduled" && cards.length > collapsedRows && !isFilterActive(filter);
  const shown = isCollapsible && !isExpanded ? cards.slice(0, collapsedRows) : cards;
  // Here `data-agenda-id` carries the key of the group, not the id of a card.
  const toggle = html`<button type="button" class="button quiet small" data-agenda-action="backlog-group-toggle"
    data-agenda-id=${key} aria-expanded=${isExpanded}>${t(isExpanded ? "collapse" : "expand")}</button>`;
  const row = key === "history" ? renderCompletedRow : renderBacklogRow;
  // The count is that of all matching cards, even while fewer rows are shown. `keyed` compares the
  // filter by identity, so a new filter object builds the list afresh; a filter changed in place
  // would keep the old list.
  return html`<section class="agenda-group" data-agenda-backlog-group=${key} aria-label=${t(key)}>
    ${groupHead(t(key), cards.length, isCollapsible ? toggle : nothing)}
    ${keyed(filter, html`<ul class="agenda-rows">${growingRows(shown, (card) => card.id, row)}</ul>`)}
  </section>`;
}

function renderBacklogRow(card: AgendaCard): TemplateResult {
  const resolve = html`<button type="button" class="button quiet small agenda-warning" data-agenda-action="conflict"
    data-agenda-active-conflict-id=${card.activeConflictId}>${t("resolve")}</button>`;
  // An open conflict takes the place of the pencil, but the title stays an edit button.
  return html`<li class="agenda-row" data-agenda-item=${card.id} ?data-done=${isDone(card)}>
    ${checkButton(card)}${editButton(card, detailLine(cardSourceLabel(card), whenLabel(card), syncLabel(card)))}
    ${card.activeConflictId ? resolve : rowAction(card, "edit", "pencil")}
  </li>`;
}

function renderCompletedRow(card: AgendaCard): TemplateResult {
  return html`<li class="agenda-row agenda-history-row" data-agenda-item=${card.id}>
    ${doneMark}
    <div class="agenda-row-main">${rowText(card.title, detailLine(cardSourceLabel(card), historyStatus(card)))}</div>
    <button type="button" class="button quiet small" data-agenda-action="reopen" data-agenda-id=${card.id}>${t("reopen")}</button>
  </li>`;
}
