import { html, nothing, type TemplateResult } from "lit-html";
import { icon } from "../../../controls/icon.ts";
import "./look.css";

export interface StudioLayout {
  /** A narrow window shows one step at a time; a wide one shows all of them and no step bar. */
  step: "setup" | "prompt" | "results";
  stepBar?: unknown;
  /** What to make: prompts, then references. */
  prompt: unknown;
  /** How to make it. */
  setup: unknown;
  /** Always in sight below the column: status, price and the one accent button. */
  foot: unknown;
  /** The results on their sunken stage. */
  stage: unknown;
}

/** A studio: one column of controls, and beside it the work. */
export function studioLayout({ step, stepBar, prompt, setup, foot, stage }: StudioLayout): TemplateResult {
  return html`<div class="studio-frame">
    <div class="studio" data-step=${step}>
      ${stepBar ?? nothing}
      <div class="studio-column">
        <div class="studio-controls">
          <div class="studio-prompt">${prompt}</div>
          <div class="studio-setup">${setup}</div>
        </div>
        <footer class="studio-foot">${foot}</footer>
      </div>
      <div class="studio-stage">${stage}</div>
    </div>
  </div>`;
}

export interface StudioSteps<Step extends string> {
  label: string;
  value: Step;
  steps: readonly { value: Step; label: string }[];
  back: { label: string; tooltip?: string; run(): void };
  choose(step: Step): void;
}

/** Only shown where the window is too narrow for the column and the stage. */
export function stepBar<Step extends string>({ label, value, steps, back, choose }: StudioSteps<Step>): TemplateResult {
  return html`<nav class="studio-steps" aria-label=${label}>
    <button type="button" class="button quiet small" data-tooltip=${back.tooltip ?? nothing} @click=${back.run}>
      ${icon("chevron-left")}${back.label}
    </button>
    ${steps.map(
      (step) =>
        html`<button
          type="button"
          class="filter-chip"
          aria-pressed=${step.value === value}
          aria-current=${step.value === value ? "step" : "false"}
          @click=${() => choose(step.value)}
        >
          ${step.label}
        </button>`,
    )}
  </nav>`;
}

/** A part of the column under its heading. `tools` are small buttons at the heading's right. */
export function studioSection(title: string, content: unknown, tools?: unknown): TemplateResult {
  return html`<section class="studio-section" aria-label=${title}>
    <header><h3>${title}</h3>${tools}</header>
    ${content}
  </section>`;
}

/** The controls of `studioSection` that stand in two columns; each names itself by `settingField`. */
export const settingGrid = (fields: unknown): TemplateResult => html`<div class="setting-grid">${fields}</div>`;

export function settingField(label: string, control: unknown, tooltip?: string): TemplateResult {
  return html`<label class="setting-field" data-tooltip=${tooltip ?? nothing}><span>${label}</span>${control}</label>`;
}

/** The line above the stage: its tabs at the left, what belongs to all results at the right. */
export function stageHead(tabs: unknown, tools?: unknown): TemplateResult {
  return html`<header class="stage-head">${tabs}<div class="stage-tools">${tools}</div></header>`;
}
