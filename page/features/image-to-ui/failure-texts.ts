/*
 * Turns failures and job states of the generator into sentences for the user, in the page's
 * language. A failed call and an ended job take separate paths, but both append the reason after
 * the sentence through withReason.
 */
import { failureTexts, stageTexts } from "../../../shared/image-to-ui/failure-texts.ts";
import type { ImageToUiLiveStatus } from "../../../shared/image-to-ui/jobs.ts";
import type { ImageToUiResult } from "../../../shared/image-to-ui/operations.ts";
import { currentLanguage, defineTexts } from "../../texts/texts.ts";
import { type TextKey, t } from "./texts.ts";

const codes = defineTexts(failureTexts);
const stages = defineTexts(stageTexts);

/** The host words its failures in Chinese. */
export function failureText(failure: ImageToUiResult<unknown> & { ok: false }, fallback: TextKey): string {
  // The order of choice is the host's message in Chinese or the code's text otherwise, then the
  // fallback. An empty message also falls through, because of `||`.
  const { code, message, reason } = failure;
  if (code === "invalid_request" && fallback === "importFailed") return t("notWholePage");
  return withReason((currentLanguage() === "zh-CN" ? message : codes(code)) || t(fallback), reason);
}

export const jobFailureText = ({ errorCode = "generation_failed", errorReason }: ImageToUiLiveStatus): string =>
  withReason(codes(errorCode), errorReason);

/**
 * trimEnd drops the space that is left over when there is no reason.
 */
const withReason = (text: string, reason = ""): string => `${text} ${reason}`.trimEnd();

export function partialText(status: ImageToUiLiveStatus): string {
  const { completedVariants: done = 0, requestedVariants: ordered = 0 } = status;
  return t("partlyGenerated", { done, ordered, reason: jobFailureText(status) });
}

export function progressText({ phase, stage }: ImageToUiLiveStatus): string {
  // A known stage wins over the phase; without one, a phase other than "running" reads as
  // preparing.
  return stage ? stages(stage) : t(phase === "running" ? "running" : "preparing");
}
