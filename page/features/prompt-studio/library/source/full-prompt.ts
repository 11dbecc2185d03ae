/*
 * Fills in the prompt of a case whose own copy is blank, from a details document fetched over
 * HTTP. Cases that name the same document share one promise in a module-level cache, so parallel
 * calls cause a single request.
 */
import { PROMPT_LIBRARY_PREFIX, type PromptLibraryCase } from "../../../../../shared/media/library.ts";

/** By the name of a details document, which holds the prompts of many cases. */
const promptDetailCache = new Map<string, Promise<Record<string, unknown>>>();

/** Returns the case with its full prompt. */
export async function loadPromptLibraryCasePrompt(item: PromptLibraryCase): Promise<PromptLibraryCase> {
  if (item.promptFull.trim() !== "") return item;
  const { slug, promptShard } = item;
  if (!promptShard) throw new Error(`Prompt detail shard is missing for ${slug}`);
  const prompt = (await loadPrompts(promptShard))[slug];
  if (typeof prompt !== "string" || prompt.trim() === "") throw new Error(`Prompt detail is missing for ${slug}`);
  return { ...item, promptFull: prompt };
}

function loadPrompts(shard: string): Promise<Record<string, unknown>> {
  const known = promptDetailCache.get(shard);
  if (known) return known;
  // A failed load leaves the cache before the error goes on, so a later call fetches again.
  const loading = fetchPrompts(shard).catch((error) => {
    promptDetailCache.delete(shard);
    throw error;
  });
  promptDetailCache.set(shard, loading);
  return loading;
}

async function fetchPrompts(shard: string): Promise<Record<string, unknown>> {
  const response = await fetch(`${PROMPT_LIBRARY_PREFIX}details/${shard}.json`);
  if (!response.ok) throw new Error(`Failed to fetch shard ${shard}: ${response.status}`);
  // Without prompts the empty record stays cached, and each lookup in it ends as a missing detail.
  return (await response.json()).prompts ?? {};
}
