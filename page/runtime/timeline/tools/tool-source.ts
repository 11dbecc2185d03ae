import { isText } from "../../../../shared/rules.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import type { EntryResult } from "./action-kinds.ts";

/** The connected service in which an entry works. */
export interface ToolTimelineSource {
  /** "wecom", "ppt", "feishu", "video" or an id of the host's. */
  id: string;
  label: string;
}

const integrationLabels = new Map([
  ["wecom", "企业微信"],
  ["ppt", "PPT"],
  ["feishu", "飞书"],
  ["video", "视频"],
]);

export function toolTimelineSource(entry: TaskTimelineEntry, result?: EntryResult): ToolTimelineSource | undefined {
  const named = entry.toolRef?.source || textOf(result?.metadata.source);
  const id = named || impliedSource(entry, result);
  return id ? { id, label: entry.toolRef?.sourceLabel || integrationLabels.get(id) || id } : undefined;
}

function impliedSource({ toolRef, approvalRef }: TaskTimelineEntry, result?: EntryResult) {
  const tool = toolRef?.name || result?.adapterId || "";
  const approvalKind = approvalRef?.approvalKind || textOf(result?.metadata.approvalKind);
  if (tool.includes("wecom") || approvalKind.startsWith("wecom_") || result?.metadata.wecomDownload) return "wecom";
  if (approvalKind === "ppt_stage") return "ppt";
  if (tool.startsWith("feishu") || approvalKind.startsWith("feishu_")) return "feishu";
  return tool === "video_corvanta_render" ? "video" : undefined;
}

function textOf(value: unknown): string {
  return isText(value) ? value : "";
}
