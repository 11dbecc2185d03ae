import { html, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { DramaWorkspace } from "../studio/workspace.ts";
import { fieldValue } from "./project-editor.ts";

/** What a field shows: the stored value, unless the editor has unsaved changes. Then what it shows already stays. */
export const shownValue = ({ dirty, screen }: DramaWorkspace, selector: string, stored: string): string =>
  (dirty ? fieldValue(screen.body, selector) : undefined) ?? stored;

export interface Choice {
  value: string;
  label: string;
}

/** The options of a `<select>` whose value is read from the page. */
export const options = (choices: readonly Choice[], chosen: string): TemplateResult[] =>
  choices.map(({ value, label }) => html`<option value=${value} .selected=${live(value === chosen)}>${label}</option>`);
