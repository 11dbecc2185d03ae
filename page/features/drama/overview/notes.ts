import {
  DRAMA_SETTLEMENT_SECTIONS,
  type DramaSettlementNotes,
  type DramaSettlementSection,
  isDramaSettlementSection,
} from "../../../../shared/drama/settlement-sections.ts";
import { KeptTexts } from "../kept-texts.ts";

/** The notes of the overview as the user sees them, and which of them aren't saved. Those outlive the page. */
export class SectionNotes {
  #texts: DramaSettlementNotes;
  #unsaved = new Set<DramaSettlementSection>();
  #edits = new Map<DramaSettlementSection, number>();
  readonly #kept = new KeptTexts<string>("notes");
  readonly #place: string;

  /** `place` names the episode that the notes are about. */
  constructor(stored: DramaSettlementNotes = {}, place = "") {
    this.#texts = { ...stored };
    this.#place = place;
    for (const section of Object.keys(DRAMA_SETTLEMENT_SECTIONS).filter(isDramaSettlementSection)) {
      const text = this.#kept.get(this.#key(section));
      if (text === undefined) continue;
      this.#texts[section] = text;
      this.#unsaved.add(section);
    }
  }

  get hasUnsaved(): boolean {
    return this.#unsaved.size > 0;
  }

  isUnsaved(section: DramaSettlementSection): boolean {
    return this.#unsaved.has(section);
  }

  text(section: DramaSettlementSection): string {
    return this.#texts[section] ?? "";
  }

  /** How often the user has changed a note: the AI must not replace what was typed after it was asked. */
  edits(section: DramaSettlementSection): number {
    return this.#edits.get(section) ?? 0;
  }

  edit(section: DramaSettlementSection, text: string): void {
    this.#texts[section] = text;
    this.#unsaved.add(section);
    this.#kept.set(this.#key(section), text);
    this.#edits.set(section, this.edits(section) + 1);
  }

  /** Shows what the host has stored; without a text the user's stays. */
  takeStored(section: DramaSettlementSection, text: string | undefined): void {
    if (text !== undefined) this.#texts[section] = text;
    this.#unsaved.delete(section);
    this.#kept.delete(this.#key(section));
  }

  /** They are saved, or given up. */
  settle(): void {
    for (const section of this.#unsaved) this.#kept.delete(this.#key(section));
    this.#unsaved.clear();
  }

  copy(): DramaSettlementNotes {
    return { ...this.#texts };
  }

  #key(section: DramaSettlementSection): string {
    return `${this.#place} ${section}`;
  }
}
