import { errorReason } from "../../shell/notices.ts";

const MASK = "[redacted]";

/** Returns every text that isn't empty inside a value, however deep. */
export function secretStrings(value: unknown, seen = new Set<unknown>()): string[] {
  if (typeof value === "string") return value ? [value] : [];
  if (typeof value !== "object" || value === null || seen.has(value)) return [];
  seen.add(value);
  return Object.values(value).flatMap((member) => secretStrings(member, seen));
}

/** Returns an error's message without the texts of `sensitive`, and without whatever looks like a credential. */
export function sanitizeNewUserTourError(error: unknown, sensitive?: unknown): string {
  // The longest first, so that a secret which contains another one leaves no rest.
  const secrets = secretStrings(sensitive).sort((left, right) => right.length - left.length);
  return secrets
    .reduce((message, secret) => message.replaceAll(secret, MASK), errorReason(error))
    .replace(/Bearer\s+[^\s,;]+/gi, `Bearer ${MASK}`)
    .replace(/((?:token|accountId|api[ -]?key|authorization|secret|password)\s*[=:]\s*)[^\s,;]+/gi, `$1${MASK}`)
    .replace(/(Authorization\s+)(?!Bearer\b)[^\s,;]+/gi, `$1${MASK}`);
}
