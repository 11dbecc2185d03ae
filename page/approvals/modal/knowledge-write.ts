/*
 * Builds the lit-html pieces in which an approval shows a pending write to the knowledge base: a
 * heading, a summary of the articles it touches, and details with their texts. A write of several
 * sources carries a batch, which names each article; a plain write shows its single article with
 * the diff. The functions that take a request give null if it has no knowledge base payload. They
 * share one piece of state, the meeting date draft: the date field stores it and asks for a
 * redraw, after which the heading names the first article by the typed date.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { KnowledgeWriteItem, LostText } from "../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import {
  MEETING_ARTICLE_ID_DATE_PATTERN,
  rebuildMeetingArticleIdWithDate,
} from "../../../shared/knowledge/meeting-article-id.ts";
import { articleListOf } from "../../../shared/knowledge/write-report.ts";
import { articleListText, whyAskedAgain } from "../../conversation/messages/knowledge-write-report.ts";
import { defineTexts } from "../../texts/texts.ts";
import { longText } from "../card/long-text.ts";
import { linesLabel, summaryView, type Target } from "../card/summary.ts";
import { lineCount } from "../card/visible-text.ts";

const t = defineTexts({
  create: { "zh-CN": "新建", "en-US": "Create" },
  update: { "zh-CN": "更新", "en-US": "Update" },
  promotion: { "zh-CN": "整理 {count} 份资料并入库", "en-US": "Add documents to your knowledge base ({count})" },
  "create.detail": {
    "zh-CN": "批准后将创建我的知识库条目：{articles}。",
    "en-US": "Once you approve, these articles are created: {articles}.",
  },
  "update.detail": {
    "zh-CN": "批准后将更新我的知识库条目：{articles}。",
    "en-US": "Once you approve, these articles are created or replaced: {articles}.",
  },
  meetingDate: { "zh-CN": "会议日期", "en-US": "Meeting date" },
  replace: { "zh-CN": "替换现有条目", "en-US": "Replaces the article" },
  untagged: {
    "zh-CN": "模型没有给出其中 {count} 篇的标签和摘要（{reason}），入库后可以补充。",
    "en-US": "The model gave no tags or summary for {count} of them ({reason}). They can be added later.",
  },
  lostLines: { "zh-CN": "将丢失 {count} 行", "en-US": "Loses lines: {count}" },
  lost: { "zh-CN": "现有条目中的这些内容将被替换：", "en-US": "These parts of the present article are replaced:" },
  next: { "zh-CN": "新的内容：", "en-US": "The new text:" },
  untranscribed: { "zh-CN": "部分录音没有转写", "en-US": "Lacks what wasn't transcribed" },
  newer_transcript: { "zh-CN": "转写文本之后有更新", "en-US": "Older than its transcript" },
  diff: { "zh-CN": "文本差异", "en-US": "Text diff" },
  noDiff: { "zh-CN": "没有文本差异。", "en-US": "No text diff." },
});

/** The meeting date that the user typed, with the approval that it is for. */
export let approvalKbDateDraft: { approvalId: string; value: string } | null = null;

/**
 * Splits a meeting article's id by the shared pattern. Digits such as 20250314 come back as
 * 2025-03-14, the form a date input takes. An id that doesn't match leaves the digits undefined
 * through the empty array, and so gives null.
 */
export function parseMeetingArticleIdDate(articleId: string): { date: string; rest: string } | null {
  const [, digits, rest = ""] = MEETING_ARTICLE_ID_DATE_PATTERN.exec(articleId) ?? [];
  return digits ? { date: digits.replace(/(.{4})(..)(..)/, "$1-$2-$3"), rest } : null;
}

/** The card's title and sentence in the user's language; null for an approval that is no promotion. */
export function promotionHeading({ id, knowledgeBase }: ApprovalRequest): { title: string; detail: string } | null {
  // Only a write with a batch has this heading, so the caller needs its own for a null.
  if (!knowledgeBase?.batch) return null;
  const { batch, changeKind, isAskedAgain, sourcePromotion } = knowledgeBase;
  // A meeting date that the user typed is for the first article.
  const date = approvalKbDateDraft?.approvalId === id ? approvalKbDateDraft.value : "";
  // The items are copies, so the request keeps the ids that the host sent. When the rebuilding
  // yields nothing for the first item, its id stays as it was.
  const items = batch.map((item, index) => ({
    ...item,
    articleId: (index === 0 && rebuildMeetingArticleIdWithDate(item.articleId, date)) || item.articleId,
  }));
  const detail = t(`${changeKind}.detail`, { articles: articleListText(articleListOf(items)) });
  // An item without a preview isn't counted as untagged.
  const count = batch.filter(({ preview }) => preview?.isUntagged).length;
  const reason = sourcePromotion?.taggingFailure ?? "";
  // Conditions that don't hold leave false or undefined here, and the filter drops them before
  // joining. With three sources, one of them untagged, and no repeated request, the detail is
  // followed by the untagged sentence with a count of 1.
  const sentences = [isAskedAgain && whyAskedAgain(), detail, count > 0 && t("untagged", { count, reason })];
  return { title: t("promotion", { count: batch.length }), detail: sentences.filter(Boolean).join(" ") };
}

/** Every article that the write touches, for above the part of the card that scrolls. */
export function renderKnowledgeBaseApprovalSummary({ knowledgeBase }: ApprovalRequest): TemplateResult | null {
  if (!knowledgeBase) return null;
  const { batch, articleId, changeKind, diffText } = knowledgeBase;
  // The length is checked too, so an empty batch falls through to the single article below.
  if (batch?.length) return summaryView({ targets: batch.map(articleTarget) });
  const target: Target = { action: changeKind === "create" ? "create" : "edit", name: articleId };
  return summaryView({ targets: [target], extent: `${t("diff")} · ${linesLabel(lineCount(diffText))}` });
}

/**
 * Without a preview it isn't known here whether the article exists, so the action is the neutral
 * "write" under the article's id. A preview settles that and supplies the source's name instead.
 */
function articleTarget({ articleId, preview }: KnowledgeWriteItem): Target {
  if (!preview) return { action: "write", name: articleId };
  return { action: preview.isNew ? "create" : "replace", name: preview.sourceName };
}

/**
 * Draws one of two layouts. If each item of the batch has a preview, the sources come first and
 * the diff is folded away; otherwise the article's id, path and open diff are shown. The date
 * field appears in both, but only for an article id that holds a meeting date.
 */
export function renderKnowledgeBaseApprovalDetails(
  { id, knowledgeBase }: ApprovalRequest,
  redraw: () => void,
): TemplateResult | null {
  if (!knowledgeBase) return null;
  const { changeKind, articleId, targetPath, diffText, batch } = knowledgeBase;
  const meeting = parseMeetingArticleIdDate(articleId);
  const date = meeting ? dateField(id, meeting.date, redraw) : nothing;
  const diff = diffText ? html`<pre tabindex="0">${longText(diffText)}</pre>` : html`<p>${t("noDiff")}</p>`;
  // This check is what lets promotedSource assert its preview. A single item without one sends the
  // whole batch to the plain layout below.
  if (batch?.every(({ preview }) => preview)) {
    // What can be changed stands above what may have to scroll.
    return html`${meeting ? html`<div class="approval-kb-meta">${date}</div>` : nothing} ${replacementsFirst(batch).map(promotedSource)}
      <details class="permission-details"><summary>${t("diff")}</summary>${diff}</details>`;
  }
  return html`<div class="approval-kb-meta">
      <span>${t(changeKind === "create" ? "create" : "update")}</span>
      <strong>${articleId}</strong>
      <small>${targetPath}</small>
      ${date}
    </div>
    ${diff}`;
}

/**
 * False counts as 0 and true as 1, so replacements precede new articles: new, replaced, new
 * becomes replaced, new, new. The sort is stable and works on a copy. The copy matters because
 * promotionHeading applies the typed date to the first item of the batch in its original order.
 */
const replacementsFirst = (batch: readonly KnowledgeWriteItem[]) =>
  batch.toSorted((one, other) => Number(one.preview?.isNew) - Number(other.preview?.isNew));

const note = (text: string) => html`<div class="approval-kb-meta"><small>${text}</small></div>`;

/** What goes, above what comes. */
export const replacedText = (lost: LostText): TemplateResult =>
  html`${note(t("lost"))}<pre tabindex="0">${longText(lost.text)}</pre>${note(t("next"))}`;

/**
 * Call it only for an item that has a preview; the assertion below does not check.
 */
function promotedSource({ preview }: KnowledgeWriteItem): TemplateResult {
  const { sourceName, isNew, tags, text, lost, lack } = preview!;
  // Facts that don't apply are dropped, so no stray separators appear. A replacement that loses 3
  // lines and has the tag "a" reads "Replaces the article · Loses lines: 3 · a" in English.
  const facts = [
    t(isNew ? "create" : "replace"),
    lack && t(lack),
    lost && t("lostLines", { count: lost.lines }),
    ...tags,
  ].filter(Boolean);
  return html`<details class="permission-disclosure">
    <summary class="approval-kb-meta">
      <strong>${sourceName}</strong>
      <span>${facts.join(" · ")}</span>
    </summary>
    ${lost ? replacedText(lost) : nothing}
    <pre tabindex="0">${longText(text)}</pre>
  </details>`;
}

/**
 * The parsed date is only the starting value; a draft for this approval takes its place on later
 * draws.
 */
function dateField(approvalId: string, parsedDate: string, redraw: () => void): TemplateResult {
  const keep = ({ target }: Event) => {
    // The draft must be stored before the redraw, which reads it. There is one slot, so typing for
    // another approval overwrites it, and the id kept beside the value stops one approval from
    // showing another's date.
    approvalKbDateDraft = { approvalId, value: (target as HTMLInputElement).value };
    redraw();
  };
  // The test is on the id and not on the value, so a field that the user cleared stays empty
  // instead of jumping back to the parsed date.
  const date = approvalKbDateDraft?.approvalId === approvalId ? approvalKbDateDraft.value : parsedDate;
  return html`<label>${t("meetingDate")}<input type="date" class="input" value=${date} @change=${keep} /></label>`;
}
