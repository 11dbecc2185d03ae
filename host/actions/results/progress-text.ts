// The live progress of the application's own PDF scans, which print it between their output.
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import { scansPdfFolder } from "../local/command-kinds.ts";

/**
 * The trailing space belongs to the prefix: the JSON is parsed from the character right after it.
 */
export const PROGRESS_PREFIX = "@corvanta-progress ";
const SCANNING = "正在扫描 PDF 简历";

export interface ProgressDescription {
  title: string;
  detail: string;
  summary: string;
}

/** The payload of a progress line; null for ordinary output. */
export function parseStreamingProgressPayload(line: string): Record<string, unknown> | null {
  if (!line.startsWith(PROGRESS_PREFIX)) return null;
  try {
    const payload: unknown = JSON.parse(line.slice(PROGRESS_PREFIX.length));
    // Valid JSON is not enough. A number or a bare string parses without an error, and callers
    // rely on reading named fields.
    return isRecord(payload) ? payload : null;
  } catch {
    // It only looked like progress.
    return null;
  }
}

export function describeStreamingProgress(
  suggestion: CommandSuggestion,
  payload: Record<string, unknown>,
): ProgressDescription | null {
  if (!scansPdfFolder(suggestion)) return null;
  // A missing, null or non-numeric count becomes 0, so no NaN reaches the messages or the
  // comparisons below.
  const count = (name: string) => Number(payload[name]) || 0;
  const text = (name: string) => (isText(payload[name]) ? payload[name].trim() : "");
  const [scanned, total, matched, errors] = [count("scanned"), count("total"), count("matched"), count("errors")];
  // The detail doubles as the summary, so the two cannot drift apart.
  const described = (title: string, detail: string) => ({ title, detail, summary: detail });

  if (text("phase") === "enumerated") {
    return described(
      SCANNING,
      total > 0 ? `已发现 ${total} 份 PDF，准备开始逐份扫描。` : "目录中暂未发现可扫描的 PDF 文件。",
    );
  }
  // Phases other than "enumerated" and "completed", including a missing one, fall through to the
  // running message at the end.
  if (text("phase") === "completed") {
    const unreadable = errors > 0 ? `，读取异常 ${errors} 份` : "";
    return described("已完成 PDF 简历扫描", `扫描完成：共 ${total} 份 PDF，命中 ${matched} 人${unreadable}。`);
  }
  // The scanned count is capped at the total, so 12 of 10 reads 10/10. With an unknown total of 0
  // the bare count is shown instead of a fraction.
  const progress = total > 0 ? `${Math.min(scanned, total)}/${total}` : scanned;
  const unreadable = errors > 0 ? `，异常 ${errors} 份` : "";
  // Without a file name the && yields the empty string, which adds nothing to the sentence.
  const current = text("file") && `，当前：${text("file")}`;
  return described(SCANNING, `已扫描 ${progress}，命中 ${matched} 人${unreadable}${current}。`);
}
