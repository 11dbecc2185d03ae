import { redactSensitiveText } from "../../../actions/results/redact.ts";

/** Also as the end of a longer name ("OPENAI_API_KEY") and as a member of JSON. */
const KEY_WORD = /(?<![a-z0-9])(c?api[_-]?key|token|secret|password)["']?[ \t]*/;
/** After a Chinese colon only ASCII counts, or a whole sentence would go. */
const VALUE = /[:=][ \t]*(?:"[^"\n]*"|[^\s,;]+)|：[ \t]*[!-~]+/;
const ASSIGNMENT = new RegExp(`${KEY_WORD.source}(?:${VALUE.source})`, "gi");

/** Bearer tokens go first: in "token: Bearer abc…" the key word's value is only the word "Bearer". */
export function redactPrompt(text: string): string {
  return redactSensitiveText(text).replace(ASSIGNMENT, "$1=[redacted]");
}
