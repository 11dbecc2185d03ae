/*
 * Draws the card for one reply of the knowledge base as a lit-html template. The wording comes
 * from answer-notes.ts, so the card itself only decides which parts appear: the warning, the
 * sources, the gaps and the button to the library are each left out when they don't apply. The
 * answer is rendered as Markdown into an element, while citation titles and snippets go in as
 * plain text, which lit-html escapes.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import type { KnowledgeCitation, LlmWikiAnswerResponse } from "../../../../shared/knowledge/questions.ts";
import { icon } from "../../../controls/icon.ts";
import { renderMarkdownInto } from "../../../conversation/text/markdown/render-markdown.ts";
import { articleTitle } from "../article-title.ts";
import { answerTexts, warningOf } from "./answer-notes.ts";
import { t } from "./texts.ts";

export function renderLlmWikiAnswerCard(response: LlmWikiAnswerResponse, showLibrary: () => void): TemplateResult {
  const { citations, mode } = response;
  const { answer, gaps } = answerTexts(response);
  const warning = warningOf(response);
  return html`<article data-mode=${mode}>
    <p class="knowledge-eyebrow">${t("answer")}</p>
    ${guard([answer], () => markdown(answer))}
    ${warning ? html`<p class="knowledge-gap">${warning}</p>` : nothing}
    ${citations.length > 0 ? sources(citations) : nothing}
    ${gaps ? html`<p class="knowledge-gap"><strong>${t("gaps")}</strong> ${gaps}</p>` : nothing}
    ${mode === "insufficient" ? html`<button type="button" class="button small" @click=${showLibrary}>${t("showLibrary")}</button>` : nothing}
  </article>`;
}

/**
 * lit-html takes a DOM node as a value, which is how the rendered Markdown gets into the card.
 * Each call builds a new element, so the caller wraps it in guard: while the answer string is
 * unchanged, a redraw keeps the old element, and with it any text the user has selected.
 */
function markdown(text: string): HTMLElement {
  const body = document.createElement("div");
  body.className = "rich";
  renderMarkdownInto(body, text);
  return body;
}

/**
 * The count is of citations, not of snippets: two citations with three snippets each read "Sources
 * (2)".
 */
function sources(citations: KnowledgeCitation[]): TemplateResult {
  return html`<details class="disclosure">
    <summary>${icon("chevron-right")} ${t("citations", { count: citations.length })}</summary>
    <ol class="knowledge-citations">
      ${citations.map(
        ({ title, articleId, snippets }) =>
          html`<li>
            <strong>${articleTitle({ title })}</strong>
            <span class="knowledge-note">${articleId}</span>
            ${snippets.map((snippet) => html`<p>${snippet}</p>`)}
          </li>`,
      )}
    </ol>
  </details>`;
}
