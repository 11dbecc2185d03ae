/*
 * Checks a saved settlement and the notes in it, which `parseDramaSettlementNotes` can also check
 * alone. The notes come back as a new object with trimmed texts.
 */
import type { DramaSettlement } from "../../../../shared/drama/project-records.ts";
import { type DramaSettlementNotes, isDramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { type Check, record } from "./field-checks.ts";

const MOST_CHARACTERS = 20_000;

export const parseSettlement: Check<DramaSettlement> = (value, label) => {
  const { schemaVersion, savedAt, notes } = record(value, label);
  if (schemaVersion !== 1 || !isText(savedAt)) throw new Error(`${label} is invalid`);
  return { schemaVersion, savedAt, notes: parseDramaSettlementNotes(notes) };
};

export function parseDramaSettlementNotes(value: unknown): DramaSettlementNotes {
  if (!isRecord(value)) throw new Error("结算说明格式无效");
  const notes: DramaSettlementNotes = {};
  for (const [section, note] of Object.entries(value)) {
    // This comes before the check of the section name, so an entry without a value is dropped
    // whatever its name.
    if (note === undefined) continue;
    // Length is measured before trimming: 19,999 characters followed by two spaces make 20,001 and
    // are refused.
    if (!isDramaSettlementSection(section) || !isText(note) || note.length > MOST_CHARACTERS) {
      throw new Error("结算说明字段或长度无效");
    }
    notes[section] = note.trim();
  }
  return notes;
}
