import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import type { KnowledgeCitation, LlmWikiAnswerResponse } from "../../../../shared/knowledge/questions.ts";
import { icon } from "../../../controls/icon.ts";
import { renderMarkdownInto } from "../../../conversation/text/markdown/render-markdown.ts";
import { inReadersLanguage } from "../host-sentences.ts";
import { t } from "./texts.ts";

export function renderLlmWikiAnswerCard(response: LlmWikiAnswerResponse, showLibrary: () => void): TemplateResult {
  const { citations, gaps, mode } = response;
  const answer = mode === "insufficient" ? inReadersLanguage(response.answer) : response.answer;
  const warning = warningOf(response);
  return html`<article data-mode=${mode}>
    <p class="knowledge-eyebrow">${t("answer")}</p>
    ${guard([answer], () => markdown(answer))}
    ${warning ? html`<p class="knowledge-gap">${warning}</p>` : nothing}
    ${citations.length > 0 ? sources(citations) : nothing}
    ${gaps ? html`<p class="knowledge-gap"><strong>${t("gaps")}</strong> ${inReadersLanguage(gaps)}</p>` : nothing}
    ${mode === "insufficient" ? html`<button type="button" class="button small" @click=${showLibrary}>${t("showLibrary")}</button>` : nothing}
  </article>`;
}

/** Semantic search that was never set up is no failure, so it gets a calmer sentence than the host's. */
export function warningOf({ mode, warning, retrieval }: LlmWikiAnswerResponse): string {
  if (retrieval?.reason !== "configuration") return inReadersLanguage(warning ?? "");
  return t(mode === "extractive" ? "excerptsByWords" : "foundByWords");
}

function markdown(text: string): HTMLElement {
  const body = document.createElement("div");
  body.className = "rich";
  renderMarkdownInto(body, text);
  return body;
}

function sources(citations: KnowledgeCitation[]): TemplateResult {
  return html`<details class="disclosure">
    <summary>${icon("chevron-right")} ${t("citations", { count: citations.length })}</summary>
    <ol class="knowledge-citations">
      ${citations.map(
        ({ title, articleId, snippets }) =>
          html`<li>
            <strong>${title}</strong>
            <span class="knowledge-note">${articleId}</span>
            ${snippets.map((snippet) => html`<p>${snippet}</p>`)}
          </li>`,
      )}
    </ol>
  </details>`;
}
