/*
 * Turns the last status of a job into the notice shown to the user, or into null when there is
 * nothing to tell. The title and message follow the phase, unless a partial success or a known
 * provider error has more exact words.
 */
import type { TaskAttentionRequest } from "../../../../shared/attention/records.ts";
import { type ImageToUiLiveStatus, isPartialSuccess } from "../../../../shared/image-to-ui/jobs.ts";
import { buildRequest } from "../../../attention/build-request.ts";
import { PROVIDER_MESSAGES } from "../task/task-texts.ts";

const words = {
  succeeded: { title: "Tessarin 创作完成", message: "界面已保存，点按查看结果。" },
  failed: { title: "Tessarin 创作未完成", message: "生成未完成，素材和已有版本均已保留。" },
  cancelled: { title: "Tessarin 创作已取消", message: "任务已取消，已有版本仍保留。" },
  interrupted: { title: "Tessarin 创作已中断", message: "任务在应用关闭或重启时中断，已有版本仍保留。" },
};

/** The notice of a finished job; null for one that needs none. */
export function imageToUiAttentionFromJob(
  job: ImageToUiLiveStatus & { completedAtMs?: number },
): TaskAttentionRequest | null {
  const { jobId, phase, documentId, revisionId, errorCode, requestedVariants = 0, completedVariants = 0 } = job;
  if (phase === "queued" || phase === "running") return null;
  // The ids count only as a pair; with one missing, the target carries null for both.
  const isNamed = documentId !== undefined && revisionId !== undefined;
  // A success without a revision leaves nothing for the notice to open.
  if (phase === "succeeded" && !isNamed) return null;
  const isPartial = isPartialSuccess(job);
  const { modelLabel, completedAtMs, elapsedMs } = job;
  // With 1 of 2 variants done, the message says 1/2, and the metadata counts one success and one
  // failure.
  const told = isPartial
    ? { title: "Tessarin 创作部分完成", message: `已完成 ${completedVariants}/${requestedVariants} 个界面结果。` }
    : words[phase];
  const providerMessage = phase === "failed" && errorCode && PROVIDER_MESSAGES[errorCode];
  // The provider's message is spread after the general words, so it replaces their message but
  // keeps their title.
  return buildRequest({
    kind: "image-to-ui-terminal",
    status: phase,
    ...told,
    ...(providerMessage && { message: providerMessage }),
    target: {
      kind: "image-to-ui-result",
      documentId: isNamed ? documentId : null,
      revisionId: isNamed ? revisionId : null,
      jobId,
    },
    metadata: {
      modelLabel,
      completedAtMs,
      elapsedMs,
      ...(isPartial && { succeededCount: completedVariants, failedCount: requestedVariants - completedVariants }),
    },
  });
}
