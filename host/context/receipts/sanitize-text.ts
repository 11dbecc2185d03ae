import { textStart } from "../../core/cut-text.ts";

const bearerCredential = /\bBearer\s+[^\s,;]+/gi;
/** The keyword may end a longer name, as in ACCESS_TOKEN, and may be quoted, as in JSON. */
const assignedCredential =
  /(password|passwd|token|(?:api|access|secret|private)[_ -]?key|secret|authorization)["']?\s*[:=]\s*(?:Basic\s+)?(?:"[^"]*"|'[^']*'|[^\s,;])[^\s,;]*/gi;

/** Makes a text fit to be kept and shown to later turns: one line, bounded, without credentials. */
export function sanitizeText(value: string, maxLength = 240): string {
  const text = value
    .replace(/\p{Cc}/gu, " ")
    .replace(bearerCredential, "Bearer [redacted]")
    .replace(assignedCredential, "$1=[redacted]")
    .replace(/\s+/g, " ")
    .trim();
  return textStart(text, maxLength);
}
