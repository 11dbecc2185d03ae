/*
 * Turns a request to save an agent run into a write intent. A given run record supplies the note,
 * and the request is added at its end; otherwise the note is composed from the session's last
 * messages.
 */
import type { Session } from "../../../../shared/session/session.ts";
import { dayLabel } from "../../../../shared/text/time-labels.ts";
import { redactSensitiveText } from "../../../actions/results/redact.ts";
import { nowIso } from "../../../core/clock.ts";
import { composerNote, type KnowledgeWriteIntent, shortLine } from "./write-intent.ts";

/** What the prompt studio keeps of a thread with generation targets. */
export interface AgentRunRecord {
  title: string;
  articleId: string;
  content: string;
  tags: string[];
}

export function buildLlmWikiAgentRunIntent(
  argText: string,
  { messages }: Pick<Session, "messages">,
  runRecord?: AgentRunRecord | null,
): KnowledgeWriteIntent {
  // Masked ahead of the branch, since both kinds of note contain the request.
  const request = redactSensitiveText(argText);
  if (runRecord)
    return { ...runRecord, mode: "replace", content: `${runRecord.content}\n## 用户记录请求\n${request}\n` };

  // Read once, so that the title, the article id and the note's front matter agree on the moment.
  const now = nowIso();
  const date = dayLabel(now);
  // Masked before the cut, which could leave too little of a key to recognise it.
  const lines = messages
    .slice(-8)
    .map(({ role, content }) => `- ${role}: ${shortLine(redactSensitiveText(content), 300)}`);
  // Without messages the join gives an empty string, and the placeholder line fills the section.
  const transcript = lines.join("\n") || "- 当前线程还没有可摘要的历史消息。";
  const body = `# AgentRun 记录 - ${date}\n\n## 用户请求\n${request}\n\n## 最近上下文\n${transcript}\n`;
  return {
    title: `保存 AgentRun 记录：${date}`,
    articleId: `40_AgentRuns/${now.replace(/[-:]|\.\d+/g, "")}-agent-run`,
    content: composerNote(`AgentRun 记录 ${date}`, ["agentrun", "memory"], now, body),
  };
}
