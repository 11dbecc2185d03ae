import { html, nothing, type TemplateResult } from "lit-html";
import type { Note } from "./assistant.ts";

/** Always in the page, so that assistive technology announces its changes. */
export function noteLine(note: Note | null | undefined): TemplateResult {
  return html`<p class="meeting-note" role="status" data-tone=${note?.tone ?? nothing}>${note?.text ?? nothing}</p>`;
}
