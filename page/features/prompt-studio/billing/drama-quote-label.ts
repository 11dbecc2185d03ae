import type { MediaBillingPort } from "./media-billing.ts";
import type { MediaBillingQuote } from "./quote.ts";

/** The price of a drama's next paid step, or why it can't be paid, and the balance. */
export function dramaBillingQuoteLabel(
  billing: Pick<MediaBillingPort, "balanceLabel">,
  { allowed, amountLabel, message }: MediaBillingQuote,
): string {
  return [allowed ? amountLabel : message, billing.balanceLabel()].filter(Boolean).join(" · ");
}
