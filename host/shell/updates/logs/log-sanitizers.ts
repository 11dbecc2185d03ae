// Copies of values that are safe to log: no keys, no tokens, no signed addresses.
import { redactSensitiveText } from "../../../actions/results/redact.ts";

/**
 * Tested against names of members. A match such as `apiKey` or `session_token` hides the whole
 * value, whatever its type.
 */
const secretKey = /authorization|cookie|credential|password|secret|token|api[-_]?key|private[-_]?key/i;
/**
 * Finds assignments within running text and keeps the name: `access_token=abc&x=1` becomes
 * `access_token=[redacted]&x=1`.
 */
const secretAssignment = /\b([\w-]*(?:password|secret|token|signature|api[-_]?key))(\s*[=:]\s*)[^\s&,;]+/gi;

const sanitizeSecretText = (text: string) => redactSensitiveText(text).replace(secretAssignment, "$1$2[redacted]");

/**
 * Drops the query, the fragment and any user name or password. Text that doesn't parse, or has a
 * scheme other than http and https, gives null.
 */
function bareAddress(address: string): string | null {
  const url = URL.parse(address);
  return url && /^https?:$/.test(url.protocol) ? url.origin + url.pathname : null;
}

/**
 * Addresses are cut first, and the remaining text is then searched for secrets. One that doesn't
 * parse stays in the text for that second step.
 */
const sanitizeText = (text: string) =>
  sanitizeSecretText(text.replace(/https?:\/\/[^\s"'<>]+/gi, (address) => bareAddress(address) ?? address));

export const sanitizeUrl = (value: string): string => bareAddress(value) ?? sanitizeText(value);

type Sanitize = (key: string, value: unknown) => unknown;

/**
 * The key is judged before the value, so even an object under a secret name is never opened. A
 * bigint becomes text because `JSON.stringify` throws on it.
 */
function sanitizeWith(key: string, value: unknown, sanitizeObject: (value: object) => unknown): unknown {
  if (secretKey.test(key)) return "[redacted]";
  if (typeof value === "string") return /url/i.test(key) ? sanitizeUrl(value) : sanitizeText(value);
  if (typeof value === "bigint") return String(value);
  return typeof value === "object" && value !== null ? sanitizeObject(value) : value;
}

function sanitizeMembers(value: object, sanitize: Sanitize): unknown {
  // Items have no name of their own, so only their content is judged.
  if (Array.isArray(value)) return value.map((item) => sanitize("", item));
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, sanitize(key, member)]));
}

/** For the update and timing logs, which keep only the message of an error. */
export function sanitizeDesktopUpdateValue(key: string, value: unknown): unknown {
  return sanitizeWith(key, value, (object) =>
    object instanceof Error ? sanitizeText(object.message) : sanitizeMembers(object, sanitizeDesktopUpdateValue),
  );
}

/** For diagnostics, which keep an error's code, stack and causes. */
export function sanitizeValue(key: string, value: unknown, seen = new WeakSet<object>()): unknown {
  return sanitizeWith(key, value, (object) => {
    if (seen.has(object)) return "[circular]";
    // Marked before its members are visited, so an object that contains itself ends as
    // `[circular]` instead of recursing forever.
    seen.add(object);
    if (object instanceof Error) return normalizeError(object, seen);
    return sanitizeMembers(object, (name, member) => sanitizeValue(name, member, seen));
  });
}

/**
 * Built by hand because an error's message and stack aren't enumerable and `Object.entries` would
 * miss them. The cause shares `seen`, so a chain of causes that loops also ends.
 */
function normalizeError(error: Error, seen: WeakSet<object>): object {
  return {
    name: sanitizeText(error.name || "Error"),
    ...("code" in error && error.code !== undefined && { code: sanitizeText(String(error.code)) }),
    message: sanitizeText(error.message),
    ...(error.stack && { stack: sanitizeText(error.stack) }),
    ...(error.cause !== undefined && { cause: sanitizeValue("", error.cause, seen) }),
  };
}
