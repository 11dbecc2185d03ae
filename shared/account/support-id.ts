/** The form of the ids that services give to requests and tasks. */
export const supportIdPattern = /^[A-Za-z0-9][A-Za-z0-9._:-]{0,127}$/;

const CREDENTIAL_TEXT = new RegExp(
  [
    /(?<![a-z0-9])(?:sk|pk|rk)[-_][a-z0-9_-]{8,}/,
    /(?<![a-z0-9])(?:gh[a-z]_|xox[a-z]-|akia|aiza)[a-z0-9_-]{10,}/,
    /(?<![a-z0-9])eyj[a-z0-9_-]{8,}\.[a-z0-9_-]+/,
    /bearer\s+\S{8,}/,
    /(?:api[-_ ]?key|token|secret|password)\s*[:=]/,
  ]
    .map((form) => form.source)
    .join("|"),
  "i",
);

/** Whether a text holds what looks like an API key or another credential. */
export function looksLikeCredential(text: string): boolean {
  return CREDENTIAL_TEXT.test(text);
}

/** The value when it can be shown to a user as the number of a request, else nothing. */
export function safeSupportId(value: unknown): string | undefined {
  return typeof value === "string" && supportIdPattern.test(value) && !looksLikeCredential(value) ? value : undefined;
}
