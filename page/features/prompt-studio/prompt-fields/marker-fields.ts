// Fields that are marked without square brackets: names of uploads, template variables, fixed placeholders and blanks.
import { type Candidate, candidateOf } from "./candidates.ts";
import { SENTINELS } from "./field-definitions.ts";
import { definitionOf, normalizeSemantic, semanticDefinition } from "./field-names.ts";

const rangeOf = (match: RegExpExecArray) => ({ start: match.index, end: match.index + match[0].length });

/** "@image1", "<video_2>" and "@[character reference](file)". */
export function collectReferenceCandidates(text: string): Candidate[] {
  const short = [...text.matchAll(/@(image|video|audio)_?\d+\b|<(image|video|audio)_?\d+>/gi)].flatMap((match) =>
    referenceTo(match[1] ?? match[2], match, 95),
  );
  // The file in parentheses belongs to the match, so filling in the field replaces it too. Where a
  // short name stands inside such a match, 98 beats 95 and the longer range is kept.
  const labelled = [...text.matchAll(/@\[([^\]\r\n]{1,80})\](?:\([^)\r\n]+\))?/g)].flatMap((match) =>
    referenceTo(mediaOfLabel(normalizeSemantic(match[1]!)), match, 98),
  );
  return [...short, ...labelled];
}

function referenceTo(media: string | undefined, match: RegExpExecArray, priority: number): Candidate[] {
  const definition = media && definitionOf(`reference ${media}`);
  return definition ? [candidateOf(definition, rangeOf(match), priority, { kind: "reference" })] : [];
}

/**
 * The order decides for a label that names several media: "video image" counts as video. The
 * patterns match lower case only, so the label has to come in that form.
 */
function mediaOfLabel(label: string): string | undefined {
  if (/\baudio\b/.test(label)) return "audio";
  if (/\bvideo\b/.test(label)) return "video";
  return /\b(?:image|img)\b|\bchar(?:acter)? +ref(?:erence)?\b/.test(label) ? "image" : undefined;
}

/** "{{USER_INPUT.brand.brand_name}}": its last name is the field. */
export function collectDoubleBraceCandidates(text: string): Candidate[] {
  const variables = /\{\{\s*(?:USER_CUSTOMIZATION|USER_INPUTS?|CUSTOMIZATION)\.([\w.-]+)\s*\}\}/gi;
  return [...text.matchAll(variables)].flatMap((match) => {
    const definition = semanticDefinition(match[1]!.split(".").at(-1)!);
    return definition ? [candidateOf(definition, rangeOf(match), 90, { kind: "linked-reference" })] : [];
  });
}

export function collectSentinelCandidates(text: string): Candidate[] {
  // Each pattern needs the g flag, since matchAll throws a TypeError without it. A key that has no
  // definition yields nothing.
  return SENTINELS.flatMap(({ semanticKey, pattern }) => {
    const definition = definitionOf(semanticKey);
    if (!definition) return [];
    return [...text.matchAll(pattern)].map((match) => candidateOf(definition, rangeOf(match), 85));
  });
}

/**
 * A label has 1 to 43 characters. A blank needs three underscores or hyphens, or two ellipsis
 * characters. Since \s also matches line breaks, the blank may stand on the line below its label.
 */
const BLANK_AFTER_LABEL = /([a-z\u3400-\u9fff][a-z0-9_ /.\u3400-\u9fff-]{0,42})\s*[:：=]\s*(_{3,}|-{3,}|…{2,})/gi;

/** "Brand name: ___" marks the blank alone. */
export function collectBlankAssignmentCandidates(text: string): Candidate[] {
  return [...text.matchAll(BLANK_AFTER_LABEL)].flatMap((match) => {
    const definition = semanticDefinition(match[1]!.trim());
    const { end } = rangeOf(match);
    // The blank ends the match, so its start is counted back from there: "Brand name: ___" ends at
    // 15, and the blank begins at 15 - 3 = 12.
    return definition ? [candidateOf(definition, { start: end - match[2]!.length, end }, 88)] : [];
  });
}
