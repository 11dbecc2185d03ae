/*
 * Draws a help surface with tabs for topics, commands and diagnostics into the given root. A
 * change takes one path: a callback writes a value, either to the shared page state or to a
 * variable of the closure, and calls `render`, which builds the current tab anew from those
 * values. The tab and the chosen topic live in the page state and can outlast this object; the
 * queries, the chosen command and the refresh flag end with it.
 */
import { render as draw, html, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { segmentedChoice } from "../../controls/choice.ts";
import { COMMAND_SURFACE_ACTIONS } from "../../shell/chrome/palette/slash-commands.ts";
import type { HelpTab } from "../../shell/state/chrome.ts";
import type { PageState } from "../../shell/state.ts";
import { copyButton } from "../surface/copy-button.ts";
import { keepFocusInside } from "../surface/keep-focus.ts";
import { button, iconButton } from "../surface/layout.ts";
import { helpCommandCatalog } from "./command-presentation.ts";
import { diagnosticsTab } from "./diagnostics-tab.ts";
import { entryBrowser } from "./entry-browser.ts";
import { helpTopics } from "./help-topics.ts";
import { t } from "./texts.ts";

export interface HelpCenterOptions {
  state: PageState;
  /** Never rejects. */
  refreshDiagnostics(): Promise<void>;
  openRecovery(): void;
  close(): void;
}

/**
 * Nothing is drawn until the caller calls the returned `render`. Code outside that changes
 * `helpTab` or `helpTopicId` has to call it again.
 */
export function createHelpCenter(root: HTMLElement, options: HelpCenterOptions): { render(): void } {
  const { state, openRecovery, close } = options;
  const restoreFocus = keepFocusInside(root);
  const queries = { solve: "", commands: "" };
  let selectedCommand: string | null = null;
  let isRefreshing = false;

  function showTab(tab: HelpTab): void {
    state.helpTab = tab;
    render();
  }

  // Each tab has its own query, so a word typed under "solve" is still there after a visit to
  // "commands" and never filters the commands.
  const searchOf = (tab: keyof typeof queries) => ({
    query: queries[tab],
    searchLabel: t(`${tab}.search`),
    noMatch: t(`${tab}.none`),
    search(query: string) {
      queries[tab] = query;
      render();
    },
  });

  // These are functions so that only the current tab is built, with the values that hold at the
  // time of drawing.
  const tabs: Record<HelpTab, () => TemplateResult> = {
    solve: () =>
      entryBrowser({
        ...searchOf("solve"),
        entries: helpTopics(),
        selectedId: state.helpTopicId,
        lines: ({ title, summary }) => [title, summary],
        actions: () => [
          button(t("next.commands"), () => showTab("commands"), { icon: "ti ti-terminal-2" }),
          button(t("next.diagnostics"), () => showTab("diagnostics"), { icon: "ti ti-stethoscope", look: "primary" }),
        ],
        select(id) {
          state.helpTopicId = id;
          render();
        },
      }),
    commands: () =>
      entryBrowser({
        ...searchOf("commands"),
        entries: helpCommandCatalog(COMMAND_SURFACE_ACTIONS),
        selectedId: selectedCommand,
        lines: ({ id, title }) => [id, title],
        example: ({ id }) => html`<pre class="plain-block">${id}</pre>`,
        actions: ({ id }) => copyButton(t("commands.copy"), id, "primary"),
        select(id) {
          selectedCommand = id;
          render();
        },
      }),
    diagnostics: () => diagnosticsTab(state, { isRefreshing, refresh, openRecovery }),
  };

  async function refresh(): Promise<void> {
    isRefreshing = true;
    render();
    // There is no `finally` here because this promise never rejects; a rejection would leave
    // `isRefreshing` set.
    await options.refreshDiagnostics();
    isRefreshing = false;
    render();
  }

  function render(): void {
    draw(
      html`<header class="surface-head">
          <h2>${t("title")}</h2>
          ${segmentedChoice({
            label: t("title"),
            value: state.helpTab,
            options: (["solve", "commands", "diagnostics"] as const).map((value) => ({
              value,
              label: t(`tab.${value}`),
            })),
            choose: showTab,
          })}
          <button type="button" class="button quiet" data-documentation-page="overview">
            <i class="ti ti-book" aria-hidden="true"></i>${t("documentation")}
          </button>
          ${iconButton(t("close"), "ti ti-x", close)}
        </header>
        ${keyed(state.helpTab, tabs[state.helpTab]())}`,
      root,
    );
    // Has to follow the drawing: a new key makes lit-html drop the old tab's elements, possibly
    // with the one that had the focus.
    restoreFocus();
  }

  return { render };
}
