import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";

// Steps with these titles keep the host's books and say nothing of the work itself.
const bookkeepingTitles = [
  new RegExp(
    `^(?:${[
      "Task (?:planned|delta detected|interrupted)",
      "Context resolved",
      "Thread",
      "Submission",
      "Provider",
      "Vision route responded",
      "Assistant (?:response|stream)",
      "Turn (?:started|completed)",
      "Session (?:paused|resumed)",
      "Account (?:usage|sync)",
      "Background automation",
      "Automation (?:recovery|retry)",
      "Recurring automation",
      "MCP (?:route|invocation|health)",
      "Checkpoint restored",
      "(?:URL fetch|Web search|Local read|PDF directory scan) staged",
      "Tool loop continuation injected",
      "(?:Search-Web|Fetch-Url) fallback",
    ].join("|")})\\b`,
    "i",
  ),
  /^(?:正在思考|思考记录|正在把命令结果返回大模型|正在生成交付内容|继续原任务)$/,
  /信息工具取证|网页取证|工具调用缓存命中|取证(?:阶段|完成|中)/,
];

/** True for what the conversation shows of a turn: the answer, its approvals and the work of its tools. */
export function isToolTimelineActivity({
  kind,
  title = "",
  toolRef,
}: Pick<TaskTimelineEntry, "kind" | "title" | "toolRef">): boolean {
  if (kind === "assistant_segment" || kind === "approval") return true;
  if (kind === "system_notice" || toolRef?.actionKind === "provider") return false;
  return !bookkeepingTitles.some((titles) => titles.test(title));
}
