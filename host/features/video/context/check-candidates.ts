// Accepts the model's reading of a chat only if it cites what the user said and contradicts nothing.
import { z } from "zod";
import { isRecord } from "../../../../shared/rules.ts";
import { oneLine } from "../../../../shared/text/one-line.ts";
import {
  AttachmentRoleSuggestion,
  ClassificationCandidate,
  type VideoCorvantaSourceRecord,
  WishedTexts,
} from "../../../../shared/video/context/classification.ts";
import type { ConfirmationPair } from "../../../../shared/video/context/envelope.ts";

/** All ids in it are aliases. */
export interface ClassificationInput {
  /**
   * Kept in the order of the chat, because a decision's reply must directly follow its proposal.
   */
  records: VideoCorvantaSourceRecord[];
  confirmedPairs: ConfirmationPair[];
  /** The materials whose role is only a guess. */
  suggestedAttachmentIds: string[];
}

/** A model also leaves a text out by giving a blank one. */
const withoutBlanks = (texts: unknown): unknown =>
  isRecord(texts) ? Object.fromEntries(Object.entries(texts).filter(([, text]) => text)) : texts;

/**
 * Strict, so a member beyond these three makes the whole output invalid.
 */
const ModelOutput = z.strictObject({
  candidates: z.array(ClassificationCandidate),
  attachmentRoleSuggestions: z.array(AttachmentRoleSuggestion).default([]),
  texts: z.preprocess(withoutBlanks, WishedTexts).optional(),
});
type ModelOutput = z.infer<typeof ModelOutput>;

/**
 * All or nothing: one bad candidate, suggestion or text throws the whole output away. Each
 * candidate is compared with the earlier ones only, which covers every pair once. Role suggestions
 * may name only materials whose role is a guess, and each text must be found within a single user
 * record.
 */
export function parseOutput(value: unknown, input: ClassificationInput): ModelOutput {
  const output = ModelOutput.safeParse(value).data;
  const isValid =
    output?.candidates.every(
      (candidate, index, all) =>
        isGrounded(candidate, input) && !all.slice(0, index).some((earlier) => clashes(earlier, candidate)),
    ) &&
    output.attachmentRoleSuggestions.every(({ attachmentId }) => input.suggestedAttachmentIds.includes(attachmentId)) &&
    Object.values(output.texts ?? {}).every((text) =>
      input.records.some((record) => record.role === "user" && quotes(record, text)),
    );
  if (!output || !isValid) throw new Error("invalid");
  return output;
}

/**
 * NFKC turns full-width letters into ordinary ones, so "ＬＯＧＯ" and "logo" compare as equal.
 */
const comparisonForm = (text: string): string => oneLine(text.normalize("NFKC").toLowerCase());

const quotes = ({ text }: VideoCorvantaSourceRecord, quotation: string): boolean =>
  comparisonForm(text).includes(comparisonForm(quotation));

function isGrounded(candidate: ClassificationCandidate, { records, confirmedPairs }: ClassificationInput): boolean {
  // Unknown ids drop out here, and the shorter list gives them away: two ids with one unknown
  // leave one record, and 1 < 2 refuses the candidate.
  const cited = candidate.sourceIds.flatMap((id) => records.find((record) => record.id === id) ?? []);
  if (cited.length < candidate.sourceIds.length || !cited.some(({ role }) => role === "user")) return false;
  if (!cited.some((record) => quotes(record, candidate.text))) return false;
  if (candidate.category !== "decision") return true;

  // A decision cites exactly two records in order, the assistant's proposal and the reply right
  // after it. For source-3 and source-4, the list [source-4, source-3] fails even if the pair is
  // confirmed.
  const [proposal, reply] = cited;
  if (cited.length !== 2 || proposal?.role !== "assistant" || records[records.indexOf(proposal) + 1] !== reply)
    return false;
  return confirmedPairs.some((pair) => pair.assistantMessageId === proposal.id && pair.userMessageId === reply?.id);
}

/**
 * Candidates clash only within one category and scope. There they must not share the same set of
 * sources, the same text, or a text that differs just by a negation. The ids are sorted first, so
 * their order does not matter.
 */
function clashes(one: ClassificationCandidate, other: ClassificationCandidate): boolean {
  if (one.category !== other.category || one.scope !== other.scope) return false;
  return (
    one.sourceIds.toSorted().join() === other.sourceIds.toSorted().join() ||
    comparisonForm(one.text) === comparisonForm(other.text) ||
    semanticallyIncompatible(one.text, other.text)
  );
}

/**
 * Expects lowercase text. The forms with do, does and did come first so that the helper verb goes
 * too: "do not use music" keeps "use music", where removing "not" alone would leave "do" behind.
 */
const englishNegation = /\b(?:(?:do|does|did)\s+not|not|no|never|without|don'?t)\b/g;
/**
 * The two-character form comes before the single ones, so that 不要音乐 becomes 音乐 and not 要音乐.
 */
const chineseNegation = /不要|[不无勿非别]/g;

function candidateMeaning(text: string): { isNegated: boolean; core: string } {
  const lowered = text.normalize("NFKC").toLowerCase();
  const affirmed = lowered.replace(englishNegation, " ").replace(chineseNegation, "");
  return { isNegated: affirmed !== lowered, core: comparisonForm(affirmed) };
}

function semanticallyIncompatible(oneText: string, otherText: string): boolean {
  const [one, other] = [candidateMeaning(oneText), candidateMeaning(otherText)];
  // It counts whether a text is negated, not how often. "use music" and "never use music" have the
  // same core and differ in negation, so they contradict each other.
  return one.isNegated !== other.isNegated && one.core === other.core;
}
