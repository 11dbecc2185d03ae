// The sentence that the user reads in place of a failure's message.
import { isWordedForUser } from "../../../../shared/media/failure-words.ts";
import { CHARGED_WITHOUT_IMAGE } from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { t } from "./texts.ts";

const feedback = PROMPT_CORVANTA_IMAGE_FEEDBACK;

/** What the relay says when credits are missing; the number is what the user has to redeem. */
const CREDIT_SHORTFALL = /余额不足，还差\s+(\d+)\s*次/;

/** The first that fits decides. */
const rules = [
  [/insufficient[_\-\s]+credits?/i, "creditsMissing"],
  [/api\s*key|provider|base\s*url|model connection|not configured|尚未配置/i, "setupFailure"],
  [/4K validation|4K 输出|metadata|dimension|尺寸/i, "notFourK"],
  [/payload_too_large|HTTP\s*413/i, "referencesTooLarge"],
] as const;

/** A text that comes from here stays as it is. */
export function promptCorvantaFailureText(message: string): string {
  const known = Object.values(feedback).find((text) => message.includes(text));
  if (known) return known;
  // "Please try again" would let the user pay twice for a picture that can be fetched.
  if (message.startsWith(CHARGED_WITHOUT_IMAGE) || isWordedForUser(message)) return message;
  if (message.includes("Relay image generation unavailable: timeout")) return feedback.timeoutUnknown;
  const shortfall = CREDIT_SHORTFALL.exec(message);
  if (shortfall) return shortfall[0];
  const rule = rules.find(([pattern, key]) => message === t(key) || pattern.test(message));
  return t(rule?.[1] ?? "failed");
}

/** Whether the order may have reached the gateway, so that sending it again could charge it twice. */
export const isSubmissionUncertain = (message: string | null | undefined): boolean =>
  message?.includes(feedback.submissionUncertain) ?? false;

/** Whether a picture was paid for and didn't arrive. */
export const wasChargedWithoutImage = ({ error }: { error?: string | null }): boolean =>
  error?.includes(CHARGED_WITHOUT_IMAGE) ?? false;

/** How many credits a text says are missing. */
export const missingCreditsIn = (text: string): number | undefined => {
  const count = CREDIT_SHORTFALL.exec(text)?.[1];
  return count === undefined ? undefined : Number(count);
};
