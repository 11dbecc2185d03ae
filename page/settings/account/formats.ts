/*
 * Turns account figures into text in the current language, with a dash for null.
 */
import { currentLanguage } from "../../texts/texts.ts";
import { t } from "./texts.ts";

export const unknownValue = "—";

export const formatCount = (value: number | null): string =>
  value === null ? unknownValue : Math.round(value).toLocaleString(currentLanguage());

/** One call often costs less than a cent, so small amounts keep more digits. */
export function formatAmount(value: number | null, currency: string | null): string {
  if (value === null) return unknownValue;
  // In English, 0.01234 gives "0.0123", 0.5 gives "0.50" and 12.3456 gives "12.35".
  const digits = { minimumFractionDigits: 2, maximumFractionDigits: Math.abs(value) < 1 ? 4 : 2 };
  // Currency formatting throws a RangeError for a code that is not three letters, so other units
  // are appended as plain text.
  if (currency && /^[a-z]{3}$/i.test(currency)) {
    return value.toLocaleString(currentLanguage(), {
      ...digits,
      style: "currency",
      currency,
      currencyDisplay: "narrowSymbol",
    });
  }
  return `${value.toLocaleString(currentLanguage(), digits)} ${currency ?? ""}`.trim();
}

export function formatUsageValue(
  { amount, quota }: { amount: number | null; quota: number },
  currency: string | null,
): string {
  return amount === null ? t("quota", { quota: formatCount(quota) }) : formatAmount(amount, currency);
}
