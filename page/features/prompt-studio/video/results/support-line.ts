/*
 * Picks one line by rank: a usable support ID, then a local failure, then whether the ID is still
 * awaited or missing.
 */
import { defineTexts } from "../../../../texts/texts.ts";
import type { VideoSubmissionFailure } from "../studio.ts";

const t = defineTexts({
  notSubmitted: { "zh-CN": "尚未提交到 Velmora", "en-US": "Not submitted to Velmora" },
  notSubmittedWithId: {
    "zh-CN": "尚未提交到 Velmora · Corvanta 排查编号：{id}",
    "en-US": "Not submitted to Velmora · Corvanta support ID: {id}",
  },
  awaited: { "zh-CN": "任务ID获取中…", "en-US": "Waiting for the task ID…" },
  missing: { "zh-CN": "供应商未返回任务ID", "en-US": "The provider returned no task ID" },
  id: { "zh-CN": "排查编号：{id}", "en-US": "Support ID: {id}" },
});

/** The line by which support finds a job. The job's own id helps nobody there, so it counts as none. */
export function promptCorvantaVideoInvestigationLabel(
  supportId: string | undefined,
  ownId: string,
  isPending = false,
  failure?: VideoSubmissionFailure,
): string {
  // A blank ID becomes empty here and falls through like a missing one.
  const id = supportId?.trim();
  if (id && id !== ownId) return t("id", { id });
  // Ranks above isPending, since an order that was never submitted has no task ID to wait for.
  if (failure) return failure.supportId ? t("notSubmittedWithId", { id: failure.supportId }) : t("notSubmitted");
  return t(isPending ? "awaited" : "missing");
}
