// Reading JSON of unknown shape.
import { hash } from "node:crypto";
import { isRecord } from "../../../shared/rules.ts";

export type Json = Record<string, unknown>;

export const digestOf = (content: string | Uint8Array): string => hash("sha256", content);

export const membersOf = (value: unknown): Json => (isRecord(value) ? value : {});

export const recordsOf = (value: unknown): Json[] => (Array.isArray(value) ? value.filter(isRecord) : []);

/** Returns undefined for a text that is no JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Every plain value with its key, depth first. The items of a list count under the list's key. */
export function leavesOf(value: unknown, key = ""): [key: string, value: unknown][] {
  if (Array.isArray(value)) return value.flatMap((item) => leavesOf(item, key));
  return isRecord(value) ? Object.entries(value).flatMap(([name, member]) => leavesOf(member, name)) : [[key, value]];
}

export const textsUnder = (value: unknown, keys: RegExp): string[] =>
  leavesOf(value).flatMap(([key, leaf]) => (keys.test(key) && typeof leaf === "string" ? [leaf] : []));
