import type { DramaGenerationStatus } from "../../../shared/drama/generation-records.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts<DramaGenerationStatus | "none">({
  queued: { "zh-CN": "排队中", "en-US": "Queued" },
  running: { "zh-CN": "生成中", "en-US": "Generating" },
  succeeded: { "zh-CN": "已完成", "en-US": "Done" },
  failed: { "zh-CN": "失败", "en-US": "Failed" },
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
  none: { "zh-CN": "草稿", "en-US": "Draft" },
});

/** How every drama screen names the state of a generation; "Draft" where there was none. */
export const dramaStatusLabel = (status: DramaGenerationStatus | undefined): string => t(status ?? "none");
