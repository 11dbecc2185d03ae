import { batchPromptsIn, IMAGE_GEN_BATCH_PROMPT_SEPARATOR } from "../../../shared/media/batch-prompts.ts";

/** The text in which the user reviews the prompts of a batch. */
export function buildImageGenBatchEditableText(items: readonly { prompt: string }[]): string {
  return items.map(({ prompt }, index) => `# ${index + 1}\n${prompt}`).join(IMAGE_GEN_BATCH_PROMPT_SEPARATOR);
}

/** The items with the prompts that the user edited. With another number of sections nobody knows which is whose. */
export function parseImageGenBatchEditedText<Item extends { prompt: string }>(
  editedText: string | null | undefined,
  fallbackItems: Item[],
): Item[] {
  const prompts = batchPromptsIn(editedText ?? "");
  if (prompts.length !== fallbackItems.length) return fallbackItems;
  return fallbackItems.map((item, index) => ({ ...item, prompt: prompts[index] ?? item.prompt }));
}
