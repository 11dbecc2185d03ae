import { html, nothing } from "lit-html";
import {
  type DramaGenerationAttempt,
  type DramaProjectDocument,
  type DramaShot,
  ORDER_UNCERTAIN,
} from "../../../shared/drama/project-records.ts";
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

/** Older orders have no code, only the sentence. */
const isUncertain = ({ status, errorCode, errorMessage }: Partial<DramaGenerationAttempt> = {}) =>
  status !== "succeeded" &&
  (errorCode === ORDER_UNCERTAIN || errorMessage?.includes(PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain));

/** For the question before an order: warns when it is unknown what became of the last order of one of these shots. */
export function uncertainOrderNote(project: DramaProjectDocument, shots: readonly DramaShot[]): unknown {
  return shots.some(({ id }) => isUncertain(latestAttempt(project, id)))
    ? html`${dramaNote(t("paidTwice"), "danger")}`
    : nothing;
}
