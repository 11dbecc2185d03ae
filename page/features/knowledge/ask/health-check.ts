/*
 * Runs the health check of the knowledge base and draws its outcome. The two halves meet in
 * ask.health: the run moves it from "checking" to a report or "failed", and healthSection turns
 * whichever value it finds into a card. Progress, failure and report share one card frame, and a
 * failure is drawn with the same entry as a reported issue.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import type { KnowledgeHealthIssue, KnowledgeHealthReport } from "../../../../shared/knowledge/articles.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { articleTitle } from "../article-title.ts";
import { shortTime } from "../dates.ts";
import type { Workspace } from "../workspace.ts";
import type { AskState } from "./ask-state.ts";
import { healthText as t } from "./texts.ts";

export async function runLlmWikiHealthCheck(workspace: Workspace): Promise<void> {
  const { ask, page } = workspace;
  // The button stands above both tabs, the report in this one.
  workspace.tab = "ask";
  ask.health = "checking";
  workspace.say("checkingHealth");
  try {
    const report = await page.api.healthCheckLlmWiki();
    const count = report.issues.length;
    ask.health = report;
    // A check that finds issues has still succeeded; only a call that throws ends in "failed".
    workspace.succeed(count > 0 ? "healthIssues" : "healthy", { count });
  } catch (error) {
    ask.health = "failed";
    workspace.fail("healthFailed", error);
  }
  // Runs after success and failure alike. With "nearest" the page doesn't move if the section is
  // already in full view, and the optional call covers a section that isn't in the document.
  workspace.root.querySelector(".knowledge-health")?.scrollIntoView({ block: "nearest" });
}

/**
 * The guard rebuilds the card only for another health value or another language. A report is
 * compared by identity, so changing one in place would not show; assign a new object instead.
 */
export function healthSection(health: AskState["health"]) {
  if (health === null) return nothing;
  return html`<section class="knowledge-health">
    <p class="knowledge-eyebrow">${t("sectionEyebrow")}</p>
    <h3>${t("sectionTitle")}</h3>
    ${guard([health, currentLanguage()], () => {
      if (health === "checking") return card("pending", t("check"), t("checking"));
      return health === "failed" ? renderLlmWikiHealthFailure() : renderLlmWikiHealthReport(health);
    })}
  </section>`;
}

/**
 * The time and body may be left out, since lit-html renders undefined as nothing.
 */
function card(
  tone: "pending" | "healthy" | "issues",
  eyebrow: string,
  heading: string,
  time?: string,
  body?: TemplateResult,
) {
  return html`<article class="knowledge-card" data-tone=${tone}>
    <div>
      <p class="knowledge-eyebrow">${eyebrow}</p>
      <div class="knowledge-row"><strong>${heading}</strong><span class="knowledge-note">${time}</span></div>
    </div>
    ${body}
  </article>`;
}

function renderLlmWikiHealthFailure(): TemplateResult {
  const entry = issueEntry("warning", t("failedHeadline"), t("failedAction"), html`<p>${t("failedText")}</p>`);
  return card("issues", t("check"), t("failed"), undefined, entry);
}

function renderLlmWikiHealthReport({ articleCount, availableChunkCount, generatedAt, issues }: KnowledgeHealthReport) {
  const isHealthy = issues.length === 0;
  const heading = isHealthy ? t("healthy") : t("issues", { count: issues.length });
  // Each pair is a figure and its caption. With three issues the last one reads "3 Things to look
  // at" in English; with none, its caption repeats the heading's sentence.
  const figures = [
    [articleCount, t("articles", { count: articleCount })],
    [availableChunkCount, t("chunks", { count: availableChunkCount })],
    [issues.length, isHealthy ? heading : t("issuesFigure", { count: issues.length })],
  ];
  const body = html`<div class="knowledge-figures">
      ${figures.map(([figure, caption]) => html`<p><strong>${figure}</strong> <span class="knowledge-note">${caption}</span></p>`)}
    </div>
    ${issues.map(reportedIssue)}`;
  const time = formatHealthReportTime(generatedAt);
  return isHealthy
    ? card("healthy", t("healthyEyebrow"), heading, time, body)
    : card("issues", t("check"), heading, time, body);
}

function reportedIssue(issue: KnowledgeHealthIssue): TemplateResult {
  const { kind, severity, title, target = "" } = issue;
  // Trimmed here so that an id of blanks counts as missing and the fallbacks below take over.
  const articleId = issue.articleId?.trim();
  // The name falls back from title to id to "untitled": a blank title with the id "notes" shows
  // "notes". The last line shows the id or, without one, the local library, and adds the target
  // only if it isn't blank.
  const body = html`<p>${articleTitle({ title: title?.trim() ?? "" }) || articleId || t("untitled")}</p>
    <p class="knowledge-note">${issueExplanation(issue)}</p>
    <p class="knowledge-note">${articleId || t("localVault")}${target.trim() && ` · ${t("target", { target })}`}</p>`;
  // The kind doubles as a text key, so a new kind needs an entry in healthText under its own name,
  // one ending in ".action" and one ending in ".text".
  return issueEntry(severity, t(kind), t(`${kind}.action`), body);
}

function issueEntry(
  severity: KnowledgeHealthIssue["severity"],
  headline: string,
  nextAction: string,
  body: TemplateResult,
) {
  return html`<div class="knowledge-issue" data-severity=${severity}>
    <div class="knowledge-row"><strong>${headline}</strong>${statusBadge(nextAction, severity === "warning" ? "warning" : "neutral")}</div>
    ${body}
  </div>`;
}

function issueExplanation({ kind, target = "" }: KnowledgeHealthIssue): string {
  // The usual text would print an empty [[]] here, so a link without a target has its own wording.
  if (kind === "broken-link" && target.trim() === "") return t("broken-link.unnamed");
  return t(`${kind}.text`, { target: target.trim() });
}

/**
 * If shortTime gives an empty result, the card says "Just checked" instead of leaving a gap in the
 * sentence.
 */
function formatHealthReportTime(value: string): string {
  const time = shortTime(value);
  return time ? t("checkedAt", { time }) : t("justChecked");
}
