/*
 * Draws the security settings from a shared state: a hub with the rule categories, or the page of
 * one category, with a status line under either. The event handlers keep no state of their own.
 * They write navigation and the reset prompt into view.state, then call paint with a selector for
 * the control that takes the focus. Changes to the rules go through state.apply as an intent, and
 * the switch and the workspace rules are read back from state.snapshot. Wording comes from
 * texts.ts through keys that are partly built from the section's name.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { live } from "lit-html/directives/live.js";
import type { SecurityCenterSnapshot, SecuritySection } from "../../../shared/approvals/security-center.ts";
import { ruleGroup, type SecurityView } from "./rule-group.ts";
import { groupsBySection, type SecurityRuleIntent } from "./security-rules.ts";
import { t } from "./texts.ts";

/**
 * The order here is the order of the hub's buttons. Each name is also a text key and the stem of
 * others, so "files" needs "files", "files.summary" and "files.description" in texts.ts. The const
 * assertion keeps the names literal, which lets the compiler check those composed keys.
 */
const categories = [
  ["files", "ti ti-folder"],
  ["commands", "ti ti-terminal-2"],
  ["network", "ti ti-world"],
] as const;

export function securityCenterView(view: SecurityView): TemplateResult {
  const { page } = view.state;
  // Any page other than "hub" is a section, so the comparison also narrows the type for
  // sectionPage.
  return html`${page === "hub" ? hub(view) : sectionPage(view, page)} ${statusLine(view)}`;
}

function hub({ state, paint }: SecurityView): TemplateResult {
  function open(section: SecuritySection): void {
    // The page has to change before paint, because the back button named by the selector exists on
    // a section's page and not on the hub.
    state.page = section;
    paint("[data-security-back]");
  }

  return html`<header><h3 data-security-title>${t("title")}</h3></header>
    <p class="hint" data-security-scope>${t("scope")}</p>
    <nav data-security-hub>
      ${categories.map(
        ([section, icon]) =>
          html`<button type="button" class="list-row" data-security-page=${section} @click=${() => open(section)}>
            <i class=${icon} aria-hidden="true"></i>
            <span>${t(section)}<span class="hint">${t(`${section}.summary`)}</span></span>
            <i class="ti ti-chevron-right" aria-hidden="true"></i>
          </button>`,
      )}
    </nav>`;
}

function sectionPage(view: SecurityView, section: SecuritySection): TemplateResult {
  const { state, paint } = view;

  function back(): void {
    state.page = "hub";
    // Returns the focus to the hub button of the section just left: after "files" the selector is
    // [data-security-page="files"].
    paint(`[data-security-page="${section}"]`);
  }

  function askToReset(): void {
    // Holds the section rather than a flag, so the prompt shows on no page but the one it was
    // asked for. The focus then goes to Cancel, so that pressing Enter straight away doesn't reset
    // anything.
    state.resetting = section;
    paint("[data-security-reset-cancel]");
  }

  // The rule groups are drawn even while there is no snapshot. The workspace rules wait for one,
  // since workspaceRules takes its list out of the snapshot at once.
  return html`<header>
      <button
        type="button"
        class="icon-button small"
        data-security-back
        aria-label=${t("back")}
        data-tooltip=${t("back")}
        @click=${back}
      >
        <i class="ti ti-arrow-left" aria-hidden="true"></i>
      </button>
      <h3 data-security-title>${t(section)}</h3>
      <button type="button" class="button quiet small" data-security-reset ?disabled=${!state.canChange} @click=${askToReset}>
        ${t("reset")}
      </button>
    </header>
    ${state.resetting === section ? resetPrompt(view, section) : nothing}
    <div data-security-section=${section}>
      <p class="hint">${t(`${section}.description`)}</p>
      ${section === "network" ? blockAllSwitch(view) : nothing}
      ${groupsBySection[section].map((group) => ruleGroup(view, group))}
      ${section === "commands" && state.snapshot ? workspaceRules(state.snapshot) : nothing}
    </div>`;
}

/** A control is disabled while its change is saved, which costs it the focus. */
async function applyAndFocus({ state, paint }: SecurityView, intent: SecurityRuleIntent, focus: string): Promise<void> {
  // Painting before the change has settled would aim the focus at a control that is still
  // disabled. If apply rejects, the paint is not reached.
  await state.apply(intent);
  paint(focus);
}

function resetPrompt(view: SecurityView, section: SecuritySection): TemplateResult {
  function cancel(): void {
    view.state.resetting = null;
    view.paint("[data-security-reset]");
  }

  // Confirming sends the section along, so the intent covers one category. Afterwards the focus is
  // aimed at the reset button in the page's header, not at a button within the prompt.
  return html`<div data-security-reset-prompt>
    <p role="alert">${t("reset.prompt")}</p>
    <button type="button" class="button small" data-security-reset-cancel @click=${cancel}>${t("cancel")}</button>
    <button
      type="button"
      class="button danger small"
      data-security-reset-confirm
      ?disabled=${!view.state.canChange}
      @click=${() => applyAndFocus(view, { action: "reset", section }, "[data-security-reset]")}
    >
      ${t("reset.confirm")}
    </button>
  </div>`;
}

/**
 * The snapshot decides what the switch shows, and without a snapshot it shows off. A click flips
 * the checkbox in the DOM first. If blockAll was false and saving true fails, the value to draw is
 * still false, and lit would skip it as unchanged. The live directive compares with the DOM
 * instead and puts the switch back.
 */
function blockAllSwitch(view: SecurityView): TemplateResult {
  const blockAll = view.state.snapshot?.network.blockAll ?? false;
  return html`<label class="setting">
    <span>${t("blockAll")}<span class="hint">${t("blockAll.hint")}</span></span>
    <input
      type="checkbox"
      role="switch"
      class="switch"
      data-security-block-all
      aria-label=${t("blockAll")}
      .checked=${live(blockAll)}
      ?disabled=${!view.state.canChange}
      @change=${() => applyAndFocus(view, { action: "toggle", value: !blockAll }, "[data-security-block-all]")}
    />
  </label>`;
}

/**
 * Lists the rules of single workspaces for reading only. Empty lists are left out, and so is a
 * workspace with no rules at all. With deny ["sudo"], allow [] and ask ["python", "pip"], a
 * workspace gets two lines: "Deny · sudo" and "Ask · python · pip".
 */
function workspaceRules({ legacyWorkspaceCommands }: SecurityCenterSnapshot): TemplateResult {
  return html`<div data-security-legacy>
    ${legacyWorkspaceCommands.map(({ workspacePath, rules }) => {
      const lists = (["deny", "allow", "ask"] as const).filter((list) => rules[list].length > 0);
      if (lists.length === 0) return nothing;
      return html`<details>
        <summary>${t("workspaceRules", { path: workspacePath })}</summary>
        <p class="hint">${t("workspaceRules.note")}</p>
        ${lists.map((list) => html`<p>${t(list)} · <code>${rules[list].join(" · ")}</code></p>`)}
      </details>`;
    })}
  </div>`;
}

function statusLine({ state }: SecurityView): TemplateResult {
  const { status, failed, refreshRequired } = state;
  // A running activity disables both buttons, so neither a reload nor a retry can be started from
  // here on top of it.
  const busy = state.activity !== null;
  // The status is stored as the arguments of t and spread here, so it is worded at each drawing.
  // Its paragraph stays in place when empty, because screen readers announce changes within an
  // existing status region more reliably than a new one. Retry passes the stored failed intent to
  // apply again, unchanged.
  return html`<footer>
    <p class="hint" role="status" data-security-status>${status ? t(...status) : nothing}</p>
    <button type="button" class="button small" data-security-reload ?hidden=${!refreshRequired} ?disabled=${busy} @click=${() => state.read()}>
      ${t("reload")}
    </button>
    <button type="button" class="button small" data-security-retry ?hidden=${!failed} ?disabled=${busy} @click=${() => failed && state.apply(failed)}>
      ${t("retry")}
    </button>
  </footer>`;
}
