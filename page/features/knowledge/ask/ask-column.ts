/*
 * Lays out the column where a question is typed and its answer read. Everything is drawn from the
 * workspace and its ask state; the handlers write to that state or call the search function handed
 * in, and a redraw shows the result. Below the answer stand the template guide, the health report
 * and the recent writes, each of which decides for itself what to show.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { progressBar } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { keepText } from "../../../controls/kept-edits.ts";
import { statusLine } from "../status-line.ts";
import { setLlmWikiWorkspaceTab } from "../tabs.ts";
import type { Workspace } from "../workspace.ts";
import { renderLlmWikiAnswerCard } from "./answer-card.ts";
import { healthSection } from "./health-check.ts";
import { recentWrites } from "./recent-writes.ts";
import { templateGuide } from "./starter-templates.ts";
import { t } from "./texts.ts";
import "./ask.css";

/**
 * These are keys into the texts, not the questions themselves. The const assertion keeps them
 * literal, so each is checked against the keys that t knows.
 */
const suggestedQuestions = ["aboutMe", "nextEvent", "recentDecisions"] as const;

export function askColumn(workspace: Workspace, search: () => void): TemplateResult {
  return html`<section class="knowledge-column" aria-label=${t("column")}>
    <div class="knowledge-asking">
      ${questionRow(workspace, search)}
      <div class="knowledge-row">
        ${statusLine(workspace)}
        <i class="ti ti-info-circle knowledge-note" role="img" tabindex="0" aria-label=${t("hint")} data-tooltip=${t("hint")}></i>
      </div>
      ${suggestions(workspace)}
    </div>
    <div class="knowledge-results">
      <section class="knowledge-answer" aria-label=${t("answerArea")} @click=${workspace.page.followMarkdownClick}>
        ${answer(workspace)}
      </section>
      ${templateGuide(workspace)} ${healthSection(workspace.ask.health)} ${recentWrites(workspace)}
    </div>
  </section>`;
}

function questionRow({ ask }: Workspace, search: () => void): TemplateResult {
  const { question, isAsking, indexProgress } = ask;
  function submit(event: Event): void {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault();
    search();
  }
  // Typing needs no redraw, since the field already shows the text. The key passed to keepText
  // must match the one createAskState reads, or the kept question is not found again.
  function keep({ target }: Event): void {
    ask.question = (target as HTMLInputElement).value;
    keepText("knowledge-question", ask.question);
  }
  // live compares with what the field really holds, not with the value last rendered. If "" was
  // rendered, the user typed "x" without a redraw and the question is then set back to "", a plain
  // binding would see no change and leave "x" standing.
  return html`<form class="knowledge-row" @submit=${submit}>
    <input id="knowledge-question" class="input" autocomplete="off" aria-label=${t("question")} placeholder=${t("placeholder")} .value=${live(question)} @input=${keep} />
    <button class="button primary" ?disabled=${isAsking}>${t("search")}</button>
    ${isAsking ? progressBar(t("search"), indexProgress && { done: indexProgress.indexed, total: indexProgress.total }) : nothing}
  </form>`;
}

function suggestions(workspace: Workspace): TemplateResult {
  // Only fills the field, in the language shown; the user can still edit the question before
  // sending it. The focus comes after the redraw.
  function take(question: string): void {
    workspace.ask.question = question;
    workspace.draw();
    workspace.focus("#knowledge-question");
  }
  return html`<details class="disclosure">
    <summary>${icon("chevron-right")} ${t("suggestions")}</summary>
    <div class="knowledge-suggestions">
      ${suggestedQuestions.map((key) => html`<button type="button" class="button small" @click=${() => take(t(key))}>${t(key)}</button>`)}
    </div>
  </details>`;
}

function answer(workspace: Workspace) {
  const { answer } = workspace.ask;
  // Null means nothing has been asked yet, so the area stays blank. Ruling out null and
  // "no-question" first leaves a real response for the card.
  if (answer === null) return nothing;
  if (answer === "no-question") return emptyState("ti ti-message-question", t("noQuestion"));
  return renderLlmWikiAnswerCard(answer, () => setLlmWikiWorkspaceTab(workspace, "library"));
}
