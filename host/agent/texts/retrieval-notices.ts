/*
 * Turns the results of knowledge base searches into info callouts. Results are matched to their
 * calls by id, the retrieval record is read from each, and its mode and outcome select one
 * sentence.
 */
import type { ToolCallResult, ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isRecord } from "../../../shared/rules.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import { parseRecord } from "../../providers/transport/parse-record.ts";

/** Callouts that say how the knowledge base was searched, so that "nothing found" is not taken for "never saved". */
export function wikiRetrievalNotices(
  toolCalls: readonly ToolCallUse[],
  results: readonly ToolCallResult[],
): MessageBlock[] {
  const searchIds = new Set(toolCalls.filter(({ name }) => name === "kb_search").map(({ id }) => id));
  // The JSON may follow a line of plain text, so reading starts at the first brace. Results
  // without a retrieval record drop out.
  const notices = results
    .filter((result) => searchIds.has(result.tool_use_id))
    .map(({ content }) => parseRecord(content.slice(content.indexOf("{")))?.retrieval)
    .filter(isRecord)
    .flatMap((retrieval) => noticeOf(retrieval) ?? []);
  // Duplicates are removed while the notices are still strings; as objects, no two would be equal.
  return [...new Set(notices)].map((detail) => ({ kind: "callout", tone: "info", title: "知识库检索范围", detail }));
}

/**
 * The outcome is checked before the mode: a failed hybrid search is reported as failed, not as
 * hybrid.
 */
function noticeOf({ mode, outcome }: Record<string, unknown>): string | null {
  if (outcome === "failed") return "本次未能完整读取知识库资料，请检查资料和检索设置；不能据此判断记忆不存在。";
  if (outcome === "empty") return "已核对本地资料：当前知识库没有可搜索的记忆。";
  if (mode === "local-text") {
    return outcome === "no-match"
      ? "本次使用本地文字检索，未找到相关线索；语义检索尚未启用或暂不可用，不代表从未保存过这些信息。"
      : "本次使用本地文字检索；语义检索尚未启用或暂不可用。";
  }
  if (mode === "hybrid") return "本次使用语义与本地文字混合检索。";
  return mode === "semantic" ? "本次使用语义检索。" : null;
}
