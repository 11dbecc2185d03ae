// Above a text for the knowledge base: which article it is for, and what becomes of the one that is there.
import { html, nothing, type TemplateResult } from "lit-html";
import {
  type ArticlePlacement,
  articlePlacements,
  type KnowledgeBaseWriteApproval,
} from "../../../shared/approvals/approval-payloads.ts";
import { segmentedChoice } from "../../controls/choice.ts";
import { defineTexts } from "../../texts/texts.ts";
import { replacedText } from "../modal/knowledge-write.ts";

/**
 * Some keys are looked up by value: each placement by its name, the kind of change by create or
 * update, and the effect as the placement's name plus ".effect". A further placement needs a label
 * here and, as only replace goes without one, an effect too.
 */
const t = defineTexts({
  create: { "zh-CN": "新建条目", "en-US": "New article" },
  update: { "zh-CN": "更新条目，原有内容都保留", "en-US": "Updates the article and keeps all of its text" },
  exists: { "zh-CN": "这个条目已经存在", "en-US": "This article exists already" },
  placement: { "zh-CN": "怎样处理现有条目", "en-US": "What to do with the article" },
  replace: { "zh-CN": "替换", "en-US": "Replace it" },
  append: { "zh-CN": "补充到条目", "en-US": "Add to it" },
  separate: { "zh-CN": "另存为新条目", "en-US": "Keep both" },
  "append.effect": {
    "zh-CN": "现有内容不变，下面的文字会加进去。",
    "en-US": "Its text stays, and the text below is added to it.",
  },
  "separate.effect": {
    "zh-CN": "现有条目不变，下面的文字会成为一个新条目。",
    "en-US": "It stays as it is, and the text below becomes an article of its own.",
  },
});

/**
 * Whether text would be lost decides the form. With lost text, the article is said to exist and
 * the user can choose a placement; without it, only the kind of change is named. The replaced text
 * shows just while replace is chosen, and the other placements show their effect instead.
 */
export function articlePlacement(
  { articleId, changeKind, lost }: KnowledgeBaseWriteApproval,
  value: ArticlePlacement,
  isBusy: boolean,
  choose: (placement: ArticlePlacement) => void,
): TemplateResult {
  const options = articlePlacements.map((placement) => ({ value: placement, label: t(placement) }));
  // Inert while busy, so the placement can't change under a decision being sent.
  return html`<div class="article-placement" ?inert=${isBusy}>
    <div class="approval-kb-meta"><code>${articleId}</code><span>${t(lost ? "exists" : changeKind)}</span></div>
    ${lost ? segmentedChoice({ label: t("placement"), value, options, choose }) : nothing}
    ${lost && value === "replace" ? replacedText(lost) : nothing}
    ${value === "replace" ? nothing : html`<p>${t(`${value}.effect`)}</p>`}
  </div>`;
}
