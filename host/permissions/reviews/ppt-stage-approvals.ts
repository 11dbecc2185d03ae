// The three questions on the way to a slide deck: its outline, its visual style and its delivery route.
import type { ApprovalHistoryEntry, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { nowIso, timedId } from "../../core/clock.ts";

interface StageOwner {
  sessionId: string;
  turnMessageId: string | null;
}

/**
 * `editableText` is the text of the stage in question. `outlineText` is the outline approved
 * earlier, which a style carries along and an outline lacks.
 */
export interface StageDocument extends StageOwner {
  stage: "outline" | "style";
  editableText: string;
  outlineText?: string;
}

export interface ApprovedStages extends StageOwner {
  outlineText: string;
  styleText: string;
}

/**
 * The titles are more than labels: `approvedStageText` finds an earlier approval by its title.
 * Changing one means that approvals stored under the former title are no longer found.
 */
const stageTexts = {
  outline: {
    title: "确认 Deck 大纲",
    detail: "请审阅并可直接修改大纲。批准后将自动进入视觉风格锁定阶段。",
    permissionLabel: "PPT Corvanta 阶段 1/3",
    editLabel: "Deck 大纲（可修改）",
  },
  style: {
    title: "确认视觉风格",
    detail: "请审阅并可直接修改视觉风格。批准后将选择可编辑 HTML Deck 或生图交付方式。",
    permissionLabel: "PPT Corvanta 阶段 2/3",
    editLabel: "视觉风格锁定（可修改）",
  },
  delivery: {
    title: "选择 PPT Corvanta 交付方式",
    detail:
      "请选择下一步交付路径。选择后会直接继续：HTML Deck 可编辑，生图路线视觉效果更强。也可以继续讨论或退出制作。",
    permissionLabel: "PPT Corvanta 阶段 3/3",
    editLabel: "补充要求（可选）",
  },
};

export type PptStage = keyof typeof stageTexts;

/** The text of a stage as the user last approved it in the thread; the history keeps its title, but not the stage. */
export function approvedStageText(
  history: readonly ApprovalHistoryEntry[],
  sessionId: string,
  stage: PptStage,
): string | undefined {
  const { title } = stageTexts[stage];
  // `find` stops at the first match, so the result is the latest approval only while the history
  // keeps its newest entry first.
  const approved = history.find(
    (entry) =>
      entry.sessionId === sessionId &&
      entry.kind === "ppt_stage" &&
      entry.title === title &&
      entry.decision === "approved",
  );
  return approved?.reviewedText;
}

/**
 * `parseDeliveryChoice` compares the user's notes with the end of this text, so an untouched
 * question yields no wishes. It names no "Route:" line and therefore leads to `html`.
 */
export const defaultDeliveryNotes = [
  "默认选择：HTML Deck（可编辑）",
  "",
  "可补充交付要求，例如：",
  "- 更偏融资路演",
  "- 保留暗色科技风",
  "- 输出后准备进入 HTML Studio 微调",
].join("\n");

export function buildPptCorvantaStageApprovalRequest(document: StageDocument): ApprovalRequest {
  const { stage, editableText, outlineText = "" } = document;
  return { ...stageRequest(stage, document), editableText, pptCorvanta: { stage, outlineText } };
}

/**
 * Carries both approved texts, since the delivery prompt is built from this request. The preset
 * `html` agrees with the route that `parseDeliveryChoice` falls back to.
 */
export function buildPptCorvantaDeliveryChoiceApprovalRequest(approved: ApprovedStages): ApprovalRequest {
  return {
    ...stageRequest("delivery", approved),
    editableText: defaultDeliveryNotes,
    pptCorvanta: {
      stage: "delivery",
      outlineText: approved.outlineText,
      styleText: approved.styleText,
      deliveryChoice: "html",
      deliveryOptions: [
        {
          id: "html",
          label: "HTML Deck（可编辑）",
          description: "直接生成可编辑 HTML Deck，适合后续进入 HTML Studio 修改。",
        },
        {
          id: "image",
          label: "生图（不可编辑）",
          description: "先生成每页视觉图，再组装 HTML Deck，适合追求视觉效果。",
        },
      ],
    },
  };
}

/**
 * Adds what the three questions have in common: a new id, the stage's texts, the owner and the
 * time. The callers spread it first and then add their own text and stage.
 */
function stageRequest(stage: PptStage, { sessionId, turnMessageId }: StageOwner): ApprovalRequest {
  const id = timedId(`approval-ppt-${stage}`);
  return { id, kind: "ppt_stage", ...stageTexts[stage], sessionId, turnMessageId, createdAt: nowIso() };
}
