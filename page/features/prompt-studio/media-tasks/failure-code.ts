import { safeMediaContentPolicyMessage } from "../../../../shared/media/content-policy.ts";
import { FAILURE_CATEGORIES, mediaProviderFailureMessage } from "../../../../shared/media/failure-category.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";

/** Whether something was made, or paid, is not known. */
export const UNCERTAIN_CODES: ReadonlySet<string> = new Set([
  "execution_uncertain",
  "pending_unknown",
  "credit_settlement_unknown",
]);

/** The code of a failed item. Older ones have only a text, which is one of the host's own. */
export function failureCode(code: string | undefined, message: string | null | undefined): string {
  if (message === PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain) return "execution_uncertain";
  if (code) return code.replace(/^(?:video|image)_provider_/, "");
  if (safeMediaContentPolicyMessage(message)) return "content_policy";
  return (
    FAILURE_CATEGORIES.find((category) => mediaProviderFailureMessage(category) === message) ?? "provider_rejected"
  );
}
