/** What stands in for the text of an answer that has none. */
export const answerPlaceholders = {
  noText: "No text returned from provider.",
  noAnthropicText: "No text returned from Anthropic.",
  toolUse: "Provider requested tool use.",
} as const;

export function isProviderPlaceholderText(text: string): boolean {
  return Object.values<string>(answerPlaceholders).includes(text.trim());
}

/** Takes out the advice on the workbench itself that some models add to their answers. */
export function sanitizeProviderContent(text: string): string {
  const kept: string[] = [];
  let isInAdvice = false;
  for (const line of text.replaceAll("\r", "").split("\n")) {
    const words = line.trim().toLowerCase();
    if (words.includes("developer mode is off") && words.includes("labs-only controls")) continue;
    if (words.startsWith("suggested immediate path")) isInAdvice = true;
    else if (isInAdvice && !/^$|^\d+\.\s|^[-*]\s/.test(words)) isInAdvice = false;
    if (!isInAdvice) kept.push(line.trimEnd());
  }
  return kept.join("\n").trim();
}
