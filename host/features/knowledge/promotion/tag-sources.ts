import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { askModel } from "../questions/ask-model.ts";
import { readNormalizedFile } from "../sources/normalized-file.ts";
import type { KnowledgeSourceRecord } from "../sources/source-record.ts";
import type { WorkControl } from "../sources/source-work.ts";
import { generateTagsAndSummary, type Tagging } from "./tagging.ts";

const CALLS_AT_ONCE = 4;
const OFFERED_TAGS = 60;

/** By source id. A source whose tagging fails is left out, and promoted untagged. */
export async function tagSources(
  host: CorvantaBackendHost,
  sources: readonly KnowledgeSourceRecord[],
  { signal, onProgress }: WorkControl,
): Promise<Record<string, Tagging>> {
  const existingTags = await commonTags(host);
  const complete = (prompt: string) => askModel(host, prompt, "打标未返回内容", signal);
  const taggings: Record<string, Tagging> = {};
  const untagged = sources.filter(({ kind }) => kind !== "meeting");
  const waiting = untagged.values();
  let done = 0;
  onProgress(done, untagged.length);
  const tagWaiting = async () => {
    for (const source of waiting) {
      if (signal.aborted) return;
      try {
        const { body } = await readNormalizedFile(host.knowledgeBaseVaultDir, source);
        taggings[source.sourceId] = await generateTagsAndSummary({ content: body, existingTags, complete });
      } catch (error) {
        if (!signal.aborted) console.warn(`[doz-ariz] ${source.sourceId} stays untagged:`, errorMessage(error));
      }
      onProgress(++done, untagged.length);
    }
  };
  await Promise.all(Array.from({ length: CALLS_AT_ONCE }, tagWaiting));
  return taggings;
}

async function commonTags({ knowledgeBase }: CorvantaBackendHost): Promise<string[]> {
  const used = (await knowledgeBase.listArticles()).flatMap(({ tags }) => tags);
  return [...Map.groupBy(used, (tag) => tag)]
    .sort(([, one], [, other]) => other.length - one.length)
    .slice(0, OFFERED_TAGS)
    .map(([tag]) => tag);
}
