/*
 * Walks a result recursively and returns a bounded copy: long texts, long lists, wide records and
 * deep nesting are cut and marked, and members whose key matches the credential pattern are left
 * out.
 */
import { isRecord, isText } from "../../../../shared/rules.ts";
import { credentialKey } from "../catalog/catalog.ts";

const MAX_STRING = 32_000;
const MAX_ITEMS = 200;
const TRUNCATED = "[truncated]";

/** Bounds a result and drops the members that name credentials. */
export function sanitizeWecomResult(value: unknown, depth = 0): unknown {
  if (depth > 8) return TRUNCATED;
  if (isText(value)) return value.length > MAX_STRING ? value.slice(0, MAX_STRING - 14) + TRUNCATED : value;
  if (Array.isArray(value)) {
    const items = value.slice(0, MAX_ITEMS).map((item) => sanitizeWecomResult(item, depth + 1));
    return value.length > MAX_ITEMS ? [...items, TRUNCATED] : items;
  }
  if (!isRecord(value)) return value;
  // Filtering comes before the cut, so dropped members don't use up the 200 places.
  const members = Object.entries(value).filter(([key]) => !credentialKey.test(key));
  const kept = members.slice(0, MAX_ITEMS).map(([key, member]) => [key, sanitizeWecomResult(member, depth + 1)]);
  return { ...Object.fromEntries(kept), ...(members.length > MAX_ITEMS && { __truncated__: true }) };
}
