import type { DramaSettlementNotes, DramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";

/** The notes of the overview as the user sees them, and which of them aren't saved. */
export class SectionNotes {
  #texts: DramaSettlementNotes;
  #unsaved = new Set<DramaSettlementSection>();
  #edits = new Map<DramaSettlementSection, number>();

  constructor(stored: DramaSettlementNotes = {}) {
    this.#texts = { ...stored };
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
    this.#edits.set(section, this.edits(section) + 1);
  }

  /** Shows what the host has stored; without a text the user's stays. */
  takeStored(section: DramaSettlementSection, text: string | undefined): void {
    if (text !== undefined) this.#texts[section] = text;
    this.#unsaved.delete(section);
  }

  markSaved(): void {
    this.#unsaved.clear();
  }

  copy(): DramaSettlementNotes {
    return { ...this.#texts };
  }
}
