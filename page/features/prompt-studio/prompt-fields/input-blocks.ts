/*
 * Finds quoted example values in a block of user inputs. The text is read line by line with a flag
 * for being inside a block and a running offset, which turns a position in the line into one in
 * the whole text. A line gives at most one candidate.
 */
import { type Candidate, candidateOf } from "./candidates.ts";
import { USER_INPUT_BLOCK } from "./field-definitions.ts";
import { semanticDefinition } from "./field-names.ts";

const HEADING = /^[A-Z][A-Z &/_-]{3,}:?$/;
const ENTRY = /["']?([\w\u3400-\u9fff -]{1,80})["']?[ \t]*[:=][ \t]*["']([^"']+)["']/d;

/** The example values of a block such as "User inputs:", up to its blank line or the next heading in capitals. */
export function collectExplicitInputBlockCandidates(text: string): Candidate[] {
  const candidates: Candidate[] = [];
  let isInside = false;
  let start = 0;
  for (const line of text.split("\n")) {
    const trimmed = line.trim();
    // Comes before the heading test, so a line that fits both patterns opens a block instead of
    // ending it.
    if (USER_INPUT_BLOCK.test(trimmed)) isInside = true;
    else if (trimmed === "" || HEADING.test(trimmed)) isInside = false;
    else if (isInside) candidates.push(...entryIn(line, start));
    // The 1 is the line break that split took away; a "\r" is still part of the line.
    start += line.length + 1;
  }
  return candidates;
}

function entryIn(line: string, offset: number): Candidate[] {
  const entry = ENTRY.exec(line);
  const definition = entry && semanticDefinition(entry[1]!);
  if (!definition) return [];
  const quoted = entry[2]!;
  const value = quoted.trim();
  if (value === "" || /^(?:_{3,}|-{3,})$/.test(value)) return [];
  // In the line brand name: " Fox " the quoted part starts at 13 and Fox one later, so the range
  // starts at offset + 14.
  const start = offset + entry.indices![2]![0] + quoted.indexOf(value);
  return [candidateOf(definition, { start, end: start + value.length }, 40, { confidence: "medium" })];
}
