/** Masks keys and tokens in a text that is about to be stored. */
export function redactSensitiveText(text: string): string {
  return text
    .replace(/\bsk-[\w-]{12,}\b/g, "[redacted-api-key]")
    .replace(/\bcfut_[\w-]{12,}\b/g, "[redacted-cloudflare-token]")
    .replace(/\b(bearer\s+)[\w.-]{12,}/gi, "$1[redacted-token]");
}
