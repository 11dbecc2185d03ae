// Reads the fields of the gateway's usage responses. A value of the wrong type counts as missing.
import { isNonBlank, isRecord } from "../../../shared/rules.ts";

export function numberValue(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value) ? value : null;
}

export function stringValue(value: unknown): string | null {
  return isNonBlank(value) ? value : null;
}

/** Eight decimals: the price of a few tokens still shows. */
export function moneyValue(amount: number | null): number | null {
  return amount === null ? null : Number(amount.toFixed(8));
}

/** A quota in money, when the gateway tells how many units make one of it. */
export function quotaAmount(quota: number | null, quotaPerUnit: number | null): number | null {
  return moneyValue(quota === null || quotaPerUnit === null ? null : quota / quotaPerUnit);
}

export function dataOf(answer: unknown): Record<string, unknown> | null {
  return isRecord(answer) && isRecord(answer.data) ? answer.data : null;
}
