/*
 * Renders the panel beside the deck and the labels it shows about the current article.
 * `memoryReader` keeps no state: it takes the article and the known sources, asks the label
 * functions for source and location, and passes the article's path to `reveal` when the button is
 * pressed. Without an article the same panel shows placeholder texts and a disabled button.
 */
import { html, type TemplateResult } from "lit-html";
import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import type { LlmWikiSourceEntry } from "../../../../shared/knowledge/sources.ts";
import { displayNameForPath } from "../../../../shared/paths.ts";
import { icon } from "../../../controls/icon.ts";
import { articleTitle } from "../article-title.ts";
import { formatLlmWikiDisplayDate } from "../dates.ts";
import { tagChips } from "../tag-chips.ts";
import { linkedSources } from "./card-markers.ts";
import { t } from "./texts.ts";

type Sources = readonly LlmWikiSourceEntry[];

/** What stands beside the deck about its current card. */
export function memoryReader(
  article: KnowledgeArticleRef | undefined,
  sources: Sources,
  reveal: (path: string) => void,
): TemplateResult {
  // Both cases share one template, so lit-html changes the parts in place and the live region
  // stays in the page, which screen readers rely on to announce a change.
  return html`<section id="doz-ariz-memory-reader" aria-live="polite">
    <div class="knowledge-row">
      <h3 id="doz-ariz-popular-title">${article ? articleTitle(article) : t("noArticle")}</h3>
      <button
        type="button"
        id="doz-ariz-popular-open-original"
        class="button small"
        ?disabled=${!article}
        @click=${() => article && reveal(article.path)}
      >
        ${icon("external-link")} ${t("openOriginal")}
      </button>
    </div>
    <p id="doz-ariz-popular-updated" class="knowledge-note">
      ${article && t("updated", { date: formatLlmWikiDisplayDate(article.updated) })}
    </p>
    <p id="doz-ariz-popular-summary">${article ? llmWikiPopularSummary(article) : t("importFirst")}</p>
    <dl class="knowledge-facts">
      <dt>${t("source")}</dt>
      <dd id="doz-ariz-popular-source">${article ? llmWikiPopularSourceLabel(article, sources) : t("localVault")}</dd>
      <dt>${t("location")}</dt>
      <dd id="doz-ariz-popular-location">${article ? llmWikiPopularLocationLabel(article) : t("nothingChosen")}</dd>
    </dl>
    ${article && tagChips(article.tags.length > 0 ? article.tags : [t("untagged")])}
  </section>`;
}

/**
 * A fixed sentence with the title filled in; nothing is taken from the article's own text.
 */
const llmWikiPopularSummary = (article: KnowledgeArticleRef) => t("summary", { title: articleTitle(article) });

export function llmWikiPopularSourceLabel({ articleId, path }: KnowledgeArticleRef, sources: Sources): string {
  // The set counts distinct names, not entries: "a.pdf", " a.pdf " and "b.pdf" make two, so the
  // label reads "2 sources, among them a.pdf".
  const names = new Set(linkedSources(articleId, sources).map(({ originalName }) => originalName.trim()));
  names.delete("");
  const [first] = names;
  if (first === undefined) return displayNameForPath(path) || t("localVault");
  return names.size === 1 ? first : t("severalSources", { first, count: names.size });
}

/** The article's folder, without the number that orders it. */
export function llmWikiPopularLocationLabel({ articleId }: KnowledgeArticleRef): string {
  // In "wiki/03_team-notes/plan.md" the last part but one is "03_team-notes", which ends up as
  // "team notes". Both kinds of slash split the id.
  const folder = articleId.split(/[\\/]/).filter(Boolean).at(-2) ?? "";
  const name = folder
    .replace(/^\d+[_-]?/, "")
    .replace(/[_-]+/g, " ")
    .trim();
  return name ? `${t("localVault")} / ${name}` : t("localVault");
}
