// The words for a turn's result. The host writes them in English, so only a Chinese page has words of its own.
import { displayNameForPath } from "../../../shared/paths.ts";
import { formatElapsedMs } from "../../runtime/time-labels.ts";
import type { TurnPresentation, TurnTaskResult } from "../../runtime/turn/types.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";

/**
 * These words label the counts that this module adds itself. They are also compared with the
 * labels of the host's metrics, so "文件数" and "来源数" must read the same here as in countLabels, or a
 * figure would show twice.
 */
const t = defineTexts({
  artifacts: { "zh-CN": "文件数", "en-US": "Artifacts" },
  sources: { "zh-CN": "来源数", "en-US": "Sources" },
  elapsed: { "zh-CN": "总耗时", "en-US": "Elapsed" },
});

interface Metric {
  label: string;
  value: string;
}

/**
 * A Map finds only the keys listed, while a plain object would also answer to inherited names such
 * as "constructor".
 */
const tableOf = (texts: Record<string, string>) => new Map(Object.entries(texts));

const titleByStatus = tableOf({ failed: "任务未完成", partial: "任务部分完成" });
const titleByKind = tableOf({
  presentation: "演示内容已处理",
  web_research: "资料检索已完成",
  generic: "任务处理结果",
});
const commandStatuses = tableOf({
  completed: "已完成",
  failed: "失败",
  running: "进行中",
  timeout: "超时",
  cancelled: "已取消",
});
const countLabels = tableOf({
  exit_code: "退出代码",
  artifact_count: "文件数",
  file_count: "文件数",
  source_count: "来源数",
  completed: "已完成",
  total: "总数",
  page_count: "页数",
  pages: "页数",
  slide_count: "幻灯片",
  slides: "幻灯片",
  row_count: "行数",
  rows: "行数",
  input_rows: "输入行数",
  output_rows: "输出行数",
});

export function localizedResultCopy({ result, evidence }: TurnPresentation): { title: string; detail: string } {
  // Without a result both texts are empty; on a page that is not Chinese the host's words go
  // through unchanged.
  if (!result || currentLanguage() !== "zh-CN") return { title: result?.title ?? "", detail: result?.detail ?? "" };
  // The status is asked before the kind: a "web_research" result that failed reads "任务未完成", not
  // "资料检索已完成". A kind without an entry gets the general title.
  const title = titleByStatus.get(result.status) ?? titleByKind.get(result.kind) ?? "任务已完成";
  return { title, detail: chineseDetail(result, evidence) };
}

function chineseDetail(result: TurnTaskResult, { artifacts, sources }: TurnPresentation["evidence"]): string {
  // The artifact the result names as primary wins even if it was only read. Failing that, the
  // first one that was not merely read is taken, since the sentence says it was generated.
  const primary =
    artifacts.find(({ path }) => path === result.primaryArtifactPath) ?? artifacts.find(({ kind }) => kind !== "read");
  // A label of blanks trims to an empty string, so || rather than ?? lets the path stand in.
  if (primary) return `已生成 ${displayNameForPath(primary.label?.trim() || primary.path)}。`;
  if (sources.length > 0) return `已整理 ${sources.length} 个资料来源。`;
  return result.status === "failed" ? "处理过程中遇到问题，可查看下方结果摘要。" : "处理结果已整理。";
}

/** Null for a metric that a Chinese page has no words for. */
export function localizedResultMetric({ key, label, value }: TurnTaskResult["metrics"][number]): Metric | null {
  if (currentLanguage() !== "zh-CN") return { label, value };
  if (key === "command_status") {
    // A status without a translation drops the whole metric, so that no English word lands on a
    // Chinese page.
    const status = commandStatuses.get(value);
    return status ? { label: "命令状态", value: status } : null;
  }
  const counted = countLabels.get(key);
  // Only whole numbers pass: "12" is kept, while "1.5" or "3 files" gives null because the rest of
  // the value might need translating.
  return counted && /^\d+$/.test(value.trim()) ? { label: counted, value } : null;
}

/** The warnings, what failed commands put out, and the turn's figures. */
export function resultDiagnostics(
  { result, evidence, process, commandPreview }: TurnPresentation,
  artifactCount: number,
): string {
  // A null metric becomes an empty array, which flatMap leaves out.
  const metrics = (result?.metrics ?? []).flatMap((metric) => localizedResultMetric(metric) ?? []);
  for (const [label, count] of [
    [t("artifacts"), artifactCount],
    [t("sources"), evidence.sources.length],
  ] as const) {
    // A figure from the host goes before the count made here: if "file_count" already gave "文件数",
    // artifactCount is not added. Zero counts are left out.
    if (count > 0 && !metrics.some((metric) => metric.label === label)) metrics.push({ label, value: String(count) });
  }
  if (process.elapsedMs > 0) metrics.push({ label: t("elapsed"), value: formatElapsedMs(process.elapsedMs) });

  const failures = commandPreview.filter(({ status }) => status === "failed" || status === "timeout");
  // Empty parts are filtered out before joining, so a turn with nothing to report gives an empty
  // string and no stray blank lines.
  return [
    ...(result?.warnings ?? []),
    ...failures.map(({ stderr, summary }) => stderr || summary),
    metrics.map(({ label, value }) => `${label}: ${value}`).join("\n"),
  ]
    .filter(Boolean)
    .join("\n\n");
}
