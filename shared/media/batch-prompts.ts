export const IMAGE_GEN_BATCH_PROMPT_SEPARATOR = "\n\n---\n\n";

/** The prompts in the text in which the user reviews a batch. A number with nothing below it is no prompt. */
export function batchPromptsIn(text: string): string[] {
  return text
    .split(IMAGE_GEN_BATCH_PROMPT_SEPARATOR)
    .map((section) => section.replace(/^#\s*\d+\s*(?:\n|$)/, "").trim())
    .filter(Boolean);
}
