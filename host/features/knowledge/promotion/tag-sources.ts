/*
 * Gets tags and a summary from the model for sources that aren't meetings, a few at a time. Four
 * workers draw from one shared iterator, and each source first looks for a tagging kept from an
 * earlier attempt before a call is made. Failures don't end the run: the source is left out of
 * `taggings`, and the last reason is returned for the user. A stop ends the workers early, and
 * what they have gathered until then is returned.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { whatHappened } from "../../../../shared/session/turn-failure.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { shorten } from "../../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { ModelCallError } from "../../../providers/provider-errors.ts";
import { askModel } from "../questions/ask-model.ts";
import { readNormalizedFile } from "../sources/normalized-file.ts";
import type { KnowledgeSourceRecord } from "../sources/source-record.ts";
import type { WorkControl } from "../sources/source-work.ts";
import { keepTagging, readTagging } from "./kept-taggings.ts";
import { generateTagsAndSummary, type Tagging, UnusableTagging } from "./tagging.ts";

const CALLS_AT_ONCE = 4;
/** An empty balance or a missing model refuses all that follow as well. */
const FAILURES_BEFORE_END = 2 * CALLS_AT_ONCE;
const OFFERED_TAGS = 60;
const SHOWN_REASON_CHARS = 200;

export interface TaggedSources {
  /** By source id. A source whose tagging fails is left out, and promoted untagged. */
  taggings: Record<string, Tagging>;
  /** Why the last source that was left out got no tagging. */
  failure?: string;
}

export async function tagSources(
  host: CorvantaBackendHost,
  sources: readonly KnowledgeSourceRecord[],
  { signal, onProgress }: WorkControl,
): Promise<TaggedSources> {
  const { knowledgeBaseVaultDir: vaultDir } = host;
  const existingTags = await commonTags(host);
  const complete = (prompt: string) => askModel(host, prompt, "打标未返回内容", signal);
  const tagged: TaggedSources = { taggings: {} };
  const untagged = sources.filter(({ kind }) => kind !== "meeting");
  // One iterator for all workers, so each source is taken once. A worker that returns early
  // doesn't close it for the others, since array iterators have no `return` method.
  const waiting = untagged.values();
  let done = 0;
  let failuresInARow = 0;
  onProgress(done, untagged.length);

  async function tag({ sourceId, ...source }: KnowledgeSourceRecord): Promise<Tagging | null> {
    const { body } = await readNormalizedFile(vaultDir, { sourceId, ...source });
    // Looked up by id and body, so the text counts as well as the source.
    const kept = await readTagging(vaultDir, sourceId, body);
    // Kept taggings are used even after the limit, as they need no call. The check comes before a
    // call, so up to four can be under way when the seventh failure is counted, which makes 11
    // failed calls at most in a row.
    if (kept || failuresInARow >= FAILURES_BEFORE_END) return kept;
    const { language } = host.preferences;
    const tagging = await generateTagsAndSummary({ content: body, existingTags, language, complete });
    await keepTagging(vaultDir, sourceId, body, tagging).catch((error) => {
      // It is paid for, and this promotion has it.
      console.warn(`[doz-ariz] The tags of ${sourceId} could not be kept:`, errorMessage(error));
    });
    // Only an answer from the model ends the series; a kept tagging says nothing about whether the
    // model works.
    failuresInARow = 0;
    return tagging;
  }

  const tagWaiting = async () => {
    for (const source of waiting) {
      if (signal.aborted) return;
      try {
        const tagging = await tag(source);
        if (tagging) tagged.taggings[source.sourceId] = tagging;
      } catch (error) {
        // An error after a stop comes from the stop itself or no longer matters, so it isn't
        // reported as a failure.
        if (signal.aborted) return;
        failuresInARow += 1;
        tagged.failure = reasonOf(error, host.preferences.language);
        console.warn(`[doz-ariz] ${source.sourceId} stays untagged:`, errorMessage(error));
      }
      // Failed sources count as done too, so the progress still reaches the total.
      onProgress(++done, untagged.length);
    }
  };
  await Promise.all(Array.from({ length: CALLS_AT_ONCE }, tagWaiting));
  return tagged;
}

const unusable: Record<Language, string> = {
  "zh-CN": "模型没有按要求的格式回答",
  "en-US": "its answer wasn't in the form that was asked for",
};

function reasonOf(error: unknown, language: Language): string {
  if (error instanceof ModelCallError) return whatHappened(error.failure, language);
  if (error instanceof UnusableTagging) return unusable[language];
  // The closing full stop is cut, so that the reason can stand inside a longer sentence.
  return shorten(oneLine(errorMessage(error)).replace(/[。.]$/, ""), SHOWN_REASON_CHARS);
}

async function commonTags({ knowledgeBase }: CorvantaBackendHost): Promise<string[]> {
  const used = (await knowledgeBase.listArticles()).flatMap(({ tags }) => tags);
  // Most used first; tags used equally often keep the order in which they were first met, because
  // the sort is stable.
  return [...Map.groupBy(used, (tag) => tag)]
    .sort(([, one], [, other]) => other.length - one.length)
    .slice(0, OFFERED_TAGS)
    .map(([tag]) => tag);
}
