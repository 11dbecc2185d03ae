import { isRecord } from "../rules.ts";
import { MAX_TEXT_LENGTH } from "./limits.ts";

/** Session and message ids, style keys, digests, and the ids of renders and artifacts. Never a path. */
export const isOpaqueVideoCorvantaIdentifier = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9][\w.:-]{0,159}$/.test(value);

export function assertIdentifier(value: unknown, path: string): asserts value is string {
  if (!isOpaqueVideoCorvantaIdentifier(value)) throw new TypeError(`${path} must be an identifier`);
}

/** The id of an attachment. */
export function assertBindingIdentifier(value: unknown, path: string): asserts value is string {
  if (!isOpaqueVideoCorvantaIdentifier(value) || value.length > 128)
    throw new TypeError(`${path} must be an attachment identifier`);
}

export function assertText(value: unknown, path: string): asserts value is string {
  if (typeof value !== "string" || value.length > MAX_TEXT_LENGTH)
    throw new TypeError(`${path} must be text of at most ${MAX_TEXT_LENGTH} characters`);
}

/** Refuses unexpected members only: a missing one fails its own check, with its own message. */
export function assertExactObject(
  value: unknown,
  keys: readonly string[],
  path: string,
): asserts value is Record<string, unknown> {
  if (!isRecord(value)) throw new TypeError(`${path} must be an object`);
  const unexpected = Object.keys(value).find((key) => !keys.includes(key));
  if (unexpected !== undefined) throw new TypeError(`${path} has unexpected field: ${unexpected}`);
}
