/*
 * Holds the text for each failure code and turns the outcome of an operation into a result object.
 * `envelope` runs the work and, if it throws, takes the code with `codeOf` and builds the answer
 * with `failureOf`. The record is keyed by `ImageToUiCode`, so a new code without a text doesn't
 * compile.
 */
import type { ImageToUiCode } from "../../../../shared/image-to-ui/jobs.ts";
import type { ImageToUiResult } from "../../../../shared/image-to-ui/operations.ts";
import { codeOf, type ImageToUiError } from "../failure.ts";
import { PROVIDER_MESSAGES } from "../task/task-texts.ts";

/** What the page shows when an operation has failed. */
const messages: Record<ImageToUiCode, string> = {
  invalid_request: "请求内容无效，请检查后重试。",
  not_found: "找不到对应的项目、版本或素材。",
  stale_revision: "项目版本已变化，请重新打开项目后再试。",
  limit_exceeded: "内容超出大小或数量上限。",
  storage_error: "本地项目数据暂时无法读写，请检查磁盘空间和权限。",
  plugin_disabled: "请先启用 Tessarin。",
  runtime_unavailable: "Tessarin 运行环境尚未就绪，请先安装。",
  connection_required: "生成服务尚未就绪，请先连接 Velmora 账户。",
  generation_failed: "生成未完成，素材和已有版本均已保留。",
  charge_unknown: "图片没有送达，但可能已经扣费。请先查看账单，不要重复提交。",
  provider_blocked: "模型服务拦截了本次生成，请调整输入内容后再试。",
  provider_interrupted: PROVIDER_MESSAGES.provider_interrupted!,
  provider_unavailable: PROVIDER_MESSAGES.provider_unavailable!,
  provider_cooldown: PROVIDER_MESSAGES.provider_cooldown!,
  provider_invalid: PROVIDER_MESSAGES.provider_invalid!,
  provider_unauthorized: PROVIDER_MESSAGES.provider_unauthorized!,
  provider_unpaid: PROVIDER_MESSAGES.provider_unpaid!,
  cancelled: "操作已取消。",
  busy: "另一个任务正在进行，请等它结束后再试。",
  video_unavailable: "暂不支持录屏素材。",
};

export function failureOf(code: ImageToUiCode, message = messages[code]): ImageToUiResult<never> {
  return { ok: false, code, message };
}

/** Turns whatever an operation does into an answer for the page, which never hears an error. */
export async function envelope<Value>(work: () => Value | Promise<Value>): Promise<ImageToUiResult<Value>> {
  try {
    // The `await` is needed inside the `try`: without it, a rejected promise would escape the
    // catch.
    return { ok: true, value: await work() };
  } catch (error) {
    const code = codeOf(error);
    // Only an error without a code is logged; it is answered as `storage_error`, so the console
    // alone shows its cause.
    if (!code) console.warn("[image-to-ui] An operation failed:", error);
    const { reason } = error as ImageToUiError;
    return { ...failureOf(code ?? "storage_error"), ...(reason && { reason }) };
  }
}
