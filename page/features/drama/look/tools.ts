/*
 * Renders one row of controls from the values and callbacks it is given and keeps no state, so a
 * change shows only when the caller renders again. A notice of running work comes first if there
 * is any, then the switch of modes, then two icon buttons made by `dramaAction`.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { type DramaAction, dramaAction } from "./action.ts";
import { type Marks, marked } from "./marks.ts";
import "./look.css";

export interface DramaTools<Mode extends string> {
  /** For assistive technology. */
  label: string;
  /**
   * If undefined, or not among `modes`, no button of the switch is pressed.
   */
  value: Mode | undefined;
  modes: readonly { value: Mode; label: string }[];
  choose(mode: Mode): void;
  /** What is under way in all films. */
  active?: { text: string; label: string; marks?: Marks; open(): void } | undefined;
  /**
   * The icon is left out of the type because `dramaTools` sets it; the label becomes the button's
   * name, and its tooltip unless another is given.
   */
  tasks: Omit<DramaAction, "icon">;
  guide: Omit<DramaAction, "icon">;
}

/** The studio's own controls in the head of the panel, so that its screens need no second bar. */
export function dramaTools<Mode extends string>(tools: DramaTools<Mode>): TemplateResult {
  const { active } = tools;
  return html`<div class="drama-tools">
    ${
      active
        ? html`<div class="drama-active-tasks" data-tooltip=${active.text} ${marked(active.marks)}>
            <span class="drama-spinner" aria-hidden="true"></span>
            <span role="status">${active.text}</span>
            <button type="button" @click=${active.open}>${active.label}</button>
          </div>`
        : nothing
    }
    <div class="drama-mode-switch" role="group" aria-label=${tools.label}>
      ${tools.modes.map(
        ({ value, label }) =>
          html`<button
            type="button"
            class=${value === tools.value ? "primary" : ""}
            aria-pressed=${value === tools.value}
            @click=${() => tools.choose(value)}
          >
            ${label}
          </button>`,
      )}
    </div>
    ${dramaAction({ ...tools.tasks, icon: "list-check", iconOnly: true })}
    ${dramaAction({ ...tools.guide, icon: "school", iconOnly: true })}
  </div>`;
}
