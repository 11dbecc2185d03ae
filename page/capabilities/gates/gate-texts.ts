/*
 * Holds the texts of the gate cards in both languages and chooses the ones that fit a request. A
 * table maps each source to text keys, and contextualCapabilityGateCopy turns them into words when
 * a card is drawn. The types tie the parts together: a new source doesn't compile without a row,
 * nor a row with a key that has no text.
 */
import { defineTexts } from "../../texts/texts.ts";
import type { GateRequest, GateSource } from "./capability-truth.ts";

/**
 * Left without a type annotation, so that the key names stay known to the compiler; Key is derived
 * from them.
 */
const texts = {
  kicker: { "zh-CN": "按需设置", "en-US": "Set up when needed" },
  later: { "zh-CN": "稍后", "en-US": "Later" },

  publish: { "zh-CN": "连接 Cloudflare 后发布", "en-US": "Connect Cloudflare to publish" },
  liveTranscription: { "zh-CN": "连接 Workers AI 开启实时转写", "en-US": "Connect Workers AI for live transcription" },
  fileTranscription: { "zh-CN": "连接 Workers AI 转写录音", "en-US": "Connect Workers AI to transcribe the recording" },
  semanticSearch: { "zh-CN": "连接 Workers AI 使用语义检索", "en-US": "Connect Workers AI for semantic search" },
  knowledgeSkill: {
    "zh-CN": "连接 Workers AI 使用知识库技能",
    "en-US": "Connect Workers AI to use the knowledge skill",
  },
  agendaSync: { "zh-CN": "连接飞书后同步日程", "en-US": "Connect Feishu to synchronize the agenda" },
  documents: { "zh-CN": "连接飞书后使用文档", "en-US": "Connect Feishu to use documents" },
  knowledgeImport: { "zh-CN": "连接飞书后导入知识库", "en-US": "Connect Feishu to import into the knowledge base" },
  visitPlans: { "zh-CN": "连接飞书后导入拜访计划", "en-US": "Connect Feishu to import visit plans" },
  documentPermission: { "zh-CN": "飞书文档权限待确认", "en-US": "The Feishu document permission is not confirmed" },

  recordOnly: { "zh-CN": "仅录音", "en-US": "Record only" },
  notNow: { "zh-CN": "暂不转写", "en-US": "Don't transcribe now" },
  localSearch: { "zh-CN": "使用本地检索", "en-US": "Use local search" },
  openKnowledge: { "zh-CN": "打开本地知识库", "en-US": "Open the local knowledge base" },

  toArtifact: { "zh-CN": "返回交付物", "en-US": "Back to the result" },
  toStudio: { "zh-CN": "返回 HTML Studio", "en-US": "Back to HTML Studio" },
  toPublishing: { "zh-CN": "返回发布面板", "en-US": "Back to publishing" },
  toMeeting: { "zh-CN": "返回会议助手", "en-US": "Back to the meeting assistant" },
  toKnowledge: { "zh-CN": "返回知识库", "en-US": "Back to the knowledge base" },
  toComposer: { "zh-CN": "返回输入框", "en-US": "Back to the prompt" },
  toAgenda: { "zh-CN": "返回日程助手", "en-US": "Back to the agenda" },
  toFieldSales: { "zh-CN": "返回外勤助手", "en-US": "Back to field sales" },
};

export const t = defineTexts(texts);

type Key = keyof typeof texts;

/**
 * The third entry names the fallback, and a row without one has no fallback to offer, even through
 * a soft gate.
 */
const copies: Record<GateSource, [title: Key, returnLabel: Key, fallbackAction?: Key]> = {
  "artifact.publish": ["publish", "toArtifact"],
  "html-studio.publish": ["publish", "toStudio"],
  "cloudflare.publish": ["publish", "toPublishing"],
  "meeting.live-transcribe": ["liveTranscription", "toMeeting", "recordOnly"],
  "meeting.file-transcribe": ["fileTranscription", "toMeeting", "notNow"],
  "doz-ariz.semantic-search": ["semanticSearch", "toKnowledge", "localSearch"],
  "doz-ariz.composer": ["knowledgeSkill", "toComposer", "openKnowledge"],
  "agenda.feishu-sync": ["agendaSync", "toAgenda"],
  "feishu-doc.composer": ["documents", "toComposer"],
  "doz-ariz.feishu-import": ["knowledgeImport", "toKnowledge"],
  "field-sales.feishu-import": ["visitPlans", "toFieldSales"],
};

/**
 * The source chooses the row, but a request for "feishu.docs_read" replaces the title, because
 * there the permission is in question and not the connection. So "doz-ariz.feishu-import" with
 * that capability is titled "The Feishu document permission is not confirmed" and still returns
 * with "Back to the knowledge base".
 */
export function contextualCapabilityGateCopy({ source, capability, mode }: GateRequest) {
  const [title, returnLabel, fallbackAction] = copies[source];
  return {
    title: t(capability === "feishu.docs_read" ? "documentPermission" : title),
    returnLabel: t(returnLabel),
    fallbackAction: mode === "soft" && fallbackAction ? t(fallbackAction) : undefined,
  };
}
