import { redactSensitiveText } from "../../../actions/results/redact.ts";

/** Bearer tokens go first: in "token: Bearer abc…" the key word's value is only the word "Bearer". */
export function redactPrompt(text: string): string {
  return redactSensitiveText(text).replace(
    /\b(c?api[_-]?key|token|secret|password) *[:=] *[^\s,;]+/gi,
    "$1=[redacted]",
  );
}
