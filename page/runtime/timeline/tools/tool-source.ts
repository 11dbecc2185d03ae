/*
 * Works out which connected service an entry belongs to, and the label to show for it. A source
 * named outright by the entry, or failing that by the result's metadata, wins over one inferred
 * from the tool's name, the approval kind or a download flag. With neither, the outcome is
 * undefined.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { isText } from "../../../../shared/rules.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import type { EntryResult } from "./action-kinds.ts";

/** The connected service in which an entry works. */
export interface ToolTimelineSource {
  /** "wecom", "ppt", "feishu", "video" or an id of the host's. */
  id: string;
  label: Record<Language, string>;
}

const inBoth = (label: string) => ({ "zh-CN": label, "en-US": label });

const integrationLabels = new Map([
  ["wecom", { "zh-CN": "企业微信", "en-US": "WeCom" }],
  ["ppt", inBoth("PPT")],
  ["feishu", { "zh-CN": "飞书", "en-US": "Feishu" }],
  ["video", { "zh-CN": "视频", "en-US": "Video" }],
]);

export function toolTimelineSource(entry: TaskTimelineEntry, result?: EntryResult): ToolTimelineSource | undefined {
  const named = entry.toolRef?.source || textOf(result?.metadata.source);
  const id = named || impliedSource(entry, result);
  if (!id) return undefined;
  const ownLabel = entry.toolRef?.sourceLabel;
  // An id without a known label is its own label, so "crm" reads "crm" in both languages.
  return { id, label: ownLabel ? inBoth(ownLabel) : (integrationLabels.get(id) ?? inBoth(id)) };
}

function impliedSource({ toolRef, approvalRef }: TaskTimelineEntry, result?: EntryResult) {
  const tool = toolRef?.name || result?.adapterId || "";
  const approvalKind = approvalRef?.approvalKind || textOf(result?.metadata.approvalKind);
  // Tested first and anywhere in the name, so a tool called "feishu_wecom_sync" counts as "wecom".
  if (tool.includes("wecom") || approvalKind.startsWith("wecom_") || result?.metadata.wecomDownload) return "wecom";
  if (approvalKind === "ppt_stage") return "ppt";
  if (tool.startsWith("feishu") || approvalKind.startsWith("feishu_")) return "feishu";
  return tool === "video_corvanta_render" ? "video" : undefined;
}

/**
 * Metadata values are unknown; the empty string lets callers use startsWith and || without further
 * checks.
 */
function textOf(value: unknown): string {
  return isText(value) ? value : "";
}
