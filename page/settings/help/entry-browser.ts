/*
 * Draws a searchable list of entries next to the details of one of them. It keeps nothing itself:
 * query and selection come in with the browser object, and typing or clicking only calls back, so
 * the caller must store the new value and draw again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type HelpEntry, matchesQuery } from "./help-entry.ts";

/**
 * What a caller supplies: the entries, the current query and selection, its wording, and the
 * callbacks that change them.
 */
export interface EntryBrowser {
  entries: readonly HelpEntry[];
  /** Without a match the first entry is shown. */
  selectedId: string | null;
  query: string;
  searchLabel: string;
  noMatch: string;
  /** The two lines of an entry's row. */
  lines(entry: HelpEntry): [string, string];
  /** What stands between an entry's summary and its steps, and what follows them. */
  example?(entry: HelpEntry): TemplateResult;
  actions(entry: HelpEntry): unknown;
  search(query: string): void;
  select(id: string): void;
}

/** A searchable list beside the one entry that is explained, which the search leaves alone. */
export function entryBrowser(browser: EntryBrowser): TemplateResult {
  const { entries, query } = browser;
  // Looked up among all entries, not the matches, so typing a query never swaps the text being
  // read. With no entries at all this is undefined and the article stays empty.
  const shown = entries.find(({ id }) => id === browser.selectedId) ?? entries[0];
  const matches = entries.filter((entry) => matchesQuery(entry, query));

  function row(entry: HelpEntry, index: number): TemplateResult {
    const [name, note] = browser.lines(entry);
    // A heading appears where the group differs from that of the match before: groups A, A, B give
    // headings above the first and third rows. Entries of a group must therefore stand together,
    // or its heading repeats. The first row has no predecessor and so gets one.
    return html`${entry.group === matches[index - 1]?.group ? nothing : html`<h3>${entry.group}</h3>`}
      <button type="button" class="list-row" aria-current=${entry === shown ? "true" : nothing} @click=${() => browser.select(entry.id)}>
        <i class=${entry.iconClass} aria-hidden="true"></i>
        <span>${name}<small>${note}</small></span>
      </button>`;
  }

  // The query is bound to the input's `value` property, because the attribute would only set its
  // initial value and not follow later changes.
  return html`<nav class="surface-list help-list">
      <input
        type="search"
        class="input"
        aria-label=${browser.searchLabel}
        placeholder=${browser.searchLabel}
        .value=${query}
        @input=${(event: Event) => browser.search((event.target as HTMLInputElement).value)}
      />
      ${matches.length > 0 ? matches.map(row) : html`<p class="empty">${browser.noMatch}</p>`}
    </nav>
    <article class="help-page" role="tabpanel">${shown && detail(shown, browser)}</article>`;
}

/**
 * The example is optional; without it the call gives undefined, which lit-html draws as nothing.
 */
function detail(entry: HelpEntry, { example, actions }: EntryBrowser): TemplateResult {
  return html`<header class="section-head">
      <h3><i class=${entry.iconClass} aria-hidden="true"></i>${entry.title}</h3>
      <p class="hint">${entry.summary}</p>
    </header>
    ${example?.(entry)}
    <ol class="help-steps">
      ${entry.steps.map((step) => html`<li>${step}</li>`)}
    </ol>
    <div class="controls">${actions(entry)}</div>`;
}
