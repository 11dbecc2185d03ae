/*
 * Asks a language model which wishes a chat expresses, and returns its answer with the real ids
 * put back. The request is parsed into records, their ids are swapped for numbered aliases, and
 * the records go into the prompt together with the answer rules. The reply is checked against the
 * same aliased input before the aliases are translated back. A request that cannot be parsed gets
 * an empty classification and never reaches the model.
 */
import { VIDEO_CORVANTA_ATTACHMENT_ROLES } from "../../../../shared/video/attachment-roles.ts";
import type {
  VideoCorvantaContextClassification,
  VideoCorvantaContextCollection,
} from "../../../../shared/video/context/classification.ts";
import { confirmationPairsOf } from "../../../../shared/video/context/envelope.ts";
import { stableVideoCorvantaSerialize } from "../../../../shared/video/digest.ts";
import { type AdvisorModel, askAdvisor, withoutModel } from "../advisors/ask-advisor.ts";
import { type ClassificationInput, parseOutput } from "./check-candidates.ts";
import { parseCollection } from "./source-records.ts";

/** A failed check only says "invalid", so the model has to learn the rules here. */
const answerRules = [
  'They are a chat about a short video. Return exactly one JSON object: {"candidates":[{"category":"preference","text":"...","sourceIds":["source-1"],"confidence":"high","scope":"recommendation"}]}.',
  'category is "preference", "constraint" or "exclusion". confidence is "explicit", "high", "medium" or "low". scope is "recommendation" for what bears on the choice of a style, else "generation".',
  'text is a short verbatim quotation of a cited record whose role is "user". Give at most five candidates, one per record, and none that repeats or contradicts another. An empty list is fine.',
  `Only for attachment records whose authority is "session_summary" and that no user record names, you may add "attachmentRoleSuggestions":[{"attachmentId":"attachment-1","role":"logo","confidence":"low"}], with a role out of ${VIDEO_CORVANTA_ATTACHMENT_ROLES.join(", ")}.`,
  'Also add "texts":{"title":"...","subtitle":"..."}: what the user\'s newest wish, in whatever language, says that the title or the subtitle of the clip shall read, word for word. Leave out what it doesn\'t give; {} is fine.',
].join("\n");

/** Lets the model read further wishes out of the chat. It sees aliases, never a real id. */
export async function classifyVideoCorvantaContext(
  request: unknown,
  model: AdvisorModel,
): Promise<VideoCorvantaContextClassification> {
  // The empty result serves twice: for an invalid request, and as the last argument to the advisor
  // call.
  const nothing = { candidates: [], attachmentRoleSuggestions: [], texts: undefined };
  const collection = parseCollection(request);
  if (!collection) return { ...nothing, ...withoutModel("invalid_request") };

  const { input, sources, materials } = aliasClassificationInput(collection);
  // The check comes before the translation. It throws on an alias that is not in the input, so
  // idOf is only asked for aliases that exist. The texts hold no ids and pass through as they are.
  function validate(value: unknown) {
    const { candidates, attachmentRoleSuggestions, texts } = parseOutput(value, input);
    return {
      texts,
      candidates: candidates.map((candidate) => ({ ...candidate, sourceIds: candidate.sourceIds.map(sources.idOf) })),
      attachmentRoleSuggestions: attachmentRoleSuggestions.map((suggestion) => ({
        ...suggestion,
        attachmentId: materials.idOf(suggestion.attachmentId),
      })),
    };
  }
  // Only the records are shown to the model. The confirmed pairs and the list of guessed
  // attachments stay here and are used in the check alone.
  const prompt = `Classify only supplied records: ${stableVideoCorvantaSerialize(input.records)}\n${answerRules}`;
  return askAdvisor(model, prompt, { validate, timeoutMs: 4_000, maxResponseBytes: 12_288, maxTokens: 600 }, nothing);
}

/**
 * Sources and attachments are numbered separately, each by its place in its own list. The input
 * and both alias tables are returned together, because an alias means something only with the
 * table that made it.
 */
function aliasClassificationInput({ envelope, records }: VideoCorvantaContextCollection) {
  const sources = aliases(
    "source",
    records.map(({ id }) => id),
  );
  const materials = aliases(
    "attachment",
    envelope.attachments.map(({ attachmentId }) => attachmentId),
  );
  // The real ids are taken out of each record before the aliases go in. A record without an
  // attachment gets no attachmentId at all. A confirmed pair whose message is not among the
  // records becomes source-0, which matches no record, so it can confirm nothing.
  const input: ClassificationInput = {
    records: records.map(({ id, attachmentId, ...record }) => ({
      ...record,
      id: sources.aliasOf(id),
      ...(attachmentId && { attachmentId: materials.aliasOf(attachmentId) }),
    })),
    confirmedPairs: confirmationPairsOf(envelope.decisions).map((pair) => ({
      assistantMessageId: sources.aliasOf(pair.assistantMessageId),
      userMessageId: sources.aliasOf(pair.userMessageId),
    })),
    suggestedAttachmentIds: envelope.attachments
      .filter(({ matchStatus }) => matchStatus === "suggested")
      .map(({ attachmentId }) => materials.aliasOf(attachmentId)),
  };
  return { input, sources, materials };
}

/** Numbers the ids from 1. An unknown id gets the number 0, which names nothing. */
const aliases = (word: string, ids: string[]) => ({
  // For the ids ["m7", "m9"], "m9" becomes source-2. An id that is not listed has the index -1 and
  // so becomes source-0.
  aliasOf: (id: string) => `${word}-${ids.indexOf(id) + 1}`,
  // Undoes aliasOf: source-2 is cut after the hyphen to 2, which is index 1. The result is
  // undefined for a number outside the list, so the alias must have been checked before.
  idOf: (alias: string) => ids[Number(alias.slice(word.length + 1)) - 1]!,
});
