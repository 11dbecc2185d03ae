// An answer is taken whole or not at all: nothing of it is repaired.
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaShotUpdate } from "../../../../shared/drama/requests.ts";
import type { DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { readJsonAnswer } from "./read-json-answer.ts";
import { updateOf } from "./shot-update.ts";

/**
 * Holds for the prompt and the subtitle separately and is measured before trimming: 7000
 * characters pass, 7001 turn the whole answer down.
 */
const MOST_SHOT_CHARACTERS = 7000;
const MOST_SECTION_CHARACTERS = 20_000;

/** Only the texts come from the model; length, references and order stay those of the project's shots. */
export function parseDramaScriptProposal(text: string, { shots }: DramaProjectDocument): DramaShotUpdate[] {
  const answer = readJsonAnswer(text);
  const entries = isRecord(answer) ? answer.shots : undefined;
  // Entries are matched to shots by position, so two entries for three shots can't be assigned. An
  // answer without a list of shots ends here too, while text that isn't JSON has already thrown.
  if (!Array.isArray(entries) || entries.length !== shots.length) {
    throw new Error("AI返回的分镜数量不符，请重试或手动编辑");
  }
  return shots.map((shot, index) => {
    // The entry at a position must name the shot at that position: an answer with the right ids in
    // another order is refused.
    const texts = shotTexts(entries[index], shot.id);
    if (!texts) throw new Error("AI返回的分镜内容不完整，请重试");
    // The texts are spread last, so that they replace the shot's old ones and leave its other
    // fields alone.
    return { ...updateOf(shot), ...texts };
  });
}

export function parseDramaShotRevision(text: string, shotId: string): { prompt: string; subtitle: string } {
  const texts = shotTexts(readJsonAnswer(text), shotId);
  if (!texts) throw new Error("AI返回的镜头内容不完整，请重试");
  return texts;
}

/**
 * The model has to repeat the section's key, so that a text written for another section isn't
 * saved under this one.
 */
export function parseDramaSettlementExpansion(answerText: string, section: DramaSettlementSection): string {
  const answer = readJsonAnswer(answerText);
  const { section: answered, text } = isRecord(answer) ? answer : {};
  if (answered !== section || !isNonBlank(text) || text.length > MOST_SECTION_CHARACTERS) {
    throw new Error("AI返回的模块说明不完整，请重试");
  }
  return text.trim();
}

/**
 * Gives undefined instead of throwing, so that each caller can word its own error. The subtitle is
 * held only to `isText`, as the prompts let it be empty, whereas a blank prompt fails.
 */
function shotTexts(entry: unknown, shotId: string) {
  // Anything but a record becomes `{}`: the ids then differ and the entry is refused, where
  // destructuring null would throw a TypeError.
  const { shotId: answered, prompt, subtitle } = isRecord(entry) ? entry : {};
  const isWhole =
    answered === shotId &&
    isNonBlank(prompt) &&
    prompt.length <= MOST_SHOT_CHARACTERS &&
    isText(subtitle) &&
    subtitle.length <= MOST_SHOT_CHARACTERS;
  return isWhole ? { prompt: prompt.trim(), subtitle: subtitle.trim() } : undefined;
}
