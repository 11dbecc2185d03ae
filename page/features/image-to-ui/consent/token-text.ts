/*
 * Turns a question's token range into a short text, or into the "no estimate" text unless the
 * estimate is a heuristic one without image assets and has sound bounds. Missing bounds count as 0
 * and so fail that check.
 */
import type { ImageToUiGenerationQuestion } from "../../../../bridge/channels/image-to-ui.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { t } from "../texts.ts";

/** What a generation will cost, rounded outwards; tokens are counted in tens of thousands, in English in thousands. */
export function formatTokenEstimate({ tokenEstimate }: Pick<ImageToUiGenerationQuestion, "tokenEstimate">): string {
  const { lower = 0, upper = 0, basis, includesImageAssets } = tokenEstimate ?? {};
  const isKnown =
    basis === "heuristic" &&
    includesImageAssets === false &&
    Number.isSafeInteger(lower) &&
    Number.isSafeInteger(upper) &&
    lower > 0 &&
    upper >= lower;
  if (!isKnown) return t("noEstimate");
  // 53,400 to 120,500 becomes 50,000 to 150,000, shown as "50–150k tokens" or "5.0–15 万 Token".
  const lowerStep = lower >= 50_000 ? 10_000 : 1_000;
  const upperStep = upper >= 100_000 ? 50_000 : 1_000;
  const from = Math.floor(lower / lowerStep) * lowerStep;
  const to = Math.ceil(upper / upperStep) * upperStep;
  return currentLanguage() === "zh-CN"
    ? `${(from / 10_000).toFixed(1)}–${to / 10_000} 万 Token`
    : `${from / 1_000}–${to / 1_000}k tokens`;
}
