// Requests to save something, as people word them.
import { oneLine } from "../../../shared/text/one-line.ts";

const runReference =
  /(?:agent ?run|current (?:run|conversation)|this run|conversation|[本这][轮次]的?(?:工作|任务|对话|运行|agent ?run)|当前(?:对话|运行|agent ?run))/;

const agentRunSaveRequests = [
  /(?:save|record|store).{0,24}(?:agent run|current run|this run|conversation)/i,
  /(?:wrap up|health check|diagnose|retrospective).{0,24}(?:agent run|current run|this run|conversation|wiki)/i,
  /(?:收尾|复盘).{0,80}(?:[本这][轮次]|当前|工作|任务|运行|对话|记录|agent ?run)/i,
  /沉淀.{0,12}(?:下来|记录)/,
  /(?:收尾|复盘|沉淀|诊断|体检).{0,32}(?:本次|这次|当前|任务|运行|对话|记录|agent ?run)/i,
  new RegExp(`${runReference.source}.{0,48}(?:save|record|store|保存|记录|留存)`, "i"),
];

/** True for a request to keep the current run in the knowledge base. */
export function isLlmWikiAgentRunSaveTask(text: string): boolean {
  const request = oneLine(text);
  return agentRunSaveRequests.some((pattern) => pattern.test(request));
}

const savePaths = [
  /(?:保存(?:故事文本)?文件|保存到|写入|另存为)[：:][ \t]*(.+)$/,
  /(?:save(?: the)?(?: story| file| summary)?(?: to)?|write to)[：:][ \t]*(.+)$/i,
  /([A-Za-z]:\\[^\r\n"'`]+)/,
];

/** The path after a label on the last line, or else the first Windows path in the text. */
export function extractSavePathFromContinuation(text: string): string | null {
  const path = savePaths.map((pattern) => pattern.exec(text.trim())?.[1]).find(Boolean);
  return (
    path
      ?.trim()
      .replace(/^@?"?|"$/g, "")
      .trim() ?? null
  );
}
