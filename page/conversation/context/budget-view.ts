// What the composer's meter says of how full the model's context is.
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import type { ContextBudgetSnapshot } from "../../../shared/context/context-budget.ts";
import { defineTexts } from "../../texts/texts.ts";

/**
 * The keys include budget statuses and compaction states, which are looked up directly by value. A
 * new status or state therefore needs an entry here.
 */
const t = defineTexts({
  healthy: { "zh-CN": "上下文充足", "en-US": "Plenty of context" },
  near_limit: { "zh-CN": "接近压缩", "en-US": "Close to compaction" },
  compacting: { "zh-CN": "正在压缩", "en-US": "Compacting" },
  paused: { "zh-CN": "已暂停", "en-US": "Paused" },
  unknown: { "zh-CN": "上下文状态未知", "en-US": "Context state unknown" },
  requested: { "zh-CN": "正在准备压缩", "en-US": "Preparing to compact" },
  measuring: { "zh-CN": "正在评估上下文", "en-US": "Measuring the context" },
  pruning: { "zh-CN": "正在整理上下文", "en-US": "Tidying the context" },
  summarizing: { "zh-CN": "正在生成摘要", "en-US": "Writing a summary" },
  validating: { "zh-CN": "正在校验压缩结果", "en-US": "Checking the summary" },
  rebuilding_surface: { "zh-CN": "正在重建上下文", "en-US": "Rebuilding the context" },
  failed: { "zh-CN": "上下文压缩失败", "en-US": "Compaction failed" },
  tokens: { "zh-CN": "上下文 {used}/{total}", "en-US": "Context {used}/{total}" },
  state: { "zh-CN": "上下文状态", "en-US": "Context state" },
  capacity: { "zh-CN": "上下文容量状态", "en-US": "Context capacity" },
});

/**
 * Checking precise narrows the type: the three numbers are either all present or all null, so no
 * caller has to test them one by one.
 */
export type ContextBudgetView = { label: string } & (
  | { precise: true; usedTokens: number; totalTokens: number; percent: number }
  | { precise: false; usedTokens: null; totalTokens: null; percent: null }
);

/** Gives numbers only where they were measured and make sense. */
export function contextBudgetView({
  status,
  source,
  usedTokens,
  totalTokens,
  usedPercent,
}: ContextBudgetSnapshot): ContextBudgetView {
  // An empty or absent status reads as unknown.
  const label = t(status || "unknown");
  // Other sources, such as an estimate, keep the label but never yield numbers.
  const isMeasured = source === "provider_usage" || source === "count_tokens";
  // Used tokens may equal the total but not exceed it: 200 of 200 passes, 201 of 200 doesn't, and
  // neither does a total of zero.
  const hasTokens = isCount(usedTokens) && isCount(totalTokens) && totalTokens > 0 && usedTokens <= totalTokens;
  // The percentage is taken as given rather than computed from the tokens, so it has its own range
  // check. One implausible value, such as 101 percent, withdraws the token counts too.
  return isMeasured && hasTokens && usedPercent !== null && usedPercent >= 0 && usedPercent <= 100
    ? { label, precise: true, usedTokens, totalTokens, percent: usedPercent }
    : { label, precise: false, usedTokens: null, totalTokens: null, percent: null };
}

/**
 * An empty text stands for having nothing to say, which happens when there is neither a budget nor
 * an unfinished compaction.
 */
export interface ContextMeter {
  text: string;
  tooltip: string;
  warning: boolean;
}

export function contextMeter(
  budget: ContextBudgetSnapshot | null,
  compaction: CompactionSnapshot | null,
): ContextMeter {
  // An unfinished or failed compaction takes precedence over the budget, even when the budget has
  // exact numbers. A completed one is ignored, so the meter returns to the budget.
  if (compaction && compaction.state !== "completed") {
    return { text: t(compaction.state), tooltip: t("state"), warning: compaction.state === "failed" };
  }
  if (!budget) return { text: "", tooltip: "", warning: false };
  const view = contextBudgetView(budget);
  const text = view.precise
    ? t("tokens", { used: view.usedTokens.toLocaleString(), total: view.totalTokens.toLocaleString() })
    : view.label;
  // The warning follows the reported status and not the percentage, so it can also accompany a
  // view without numbers.
  return { text, tooltip: t("capacity"), warning: budget.status === "near_limit" };
}

/**
 * Fractions, NaN and infinities fail the integer test; zero is a valid count.
 */
const isCount = (value: number | null): value is number => value !== null && Number.isInteger(value) && value >= 0;
