import { html, nothing } from "lit-html";
import type { DramaProjectDocument, DramaShot } from "../../../shared/drama/project-records.ts";
import { latestAttempt } from "../../../shared/drama/reading-rules.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../shared/media/image-feedback.ts";
import { defineTexts } from "../../texts/texts.ts";
import { dramaNote } from "./look/screen.ts";

const t = defineTexts({
  paidTwice: {
    "zh-CN": "上次的请求可能已经扣费，再次生成会另外付费。请先核对账单。",
    "en-US": "An earlier order may have been charged already, and this one is charged as well. Check your bill first.",
  },
});

/** For the question before an order: warns when it is unknown what became of the last order of one of these shots. */
export function uncertainOrderNote(project: DramaProjectDocument, shots: readonly DramaShot[]): unknown {
  const isUncertain = ({ id }: DramaShot) =>
    latestAttempt(project, id)?.errorMessage?.includes(PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain);
  return shots.some(isUncertain) ? html`${dramaNote(t("paidTwice"), "danger")}` : nothing;
}
