import { render as draw, type TemplateResult } from "lit-html";
import type { CorvantaApi } from "../../bridge/bridge-api.ts";
import { openPage } from "../shell/fake-bridge.fixture.ts";
import { clearRuntimeError, errorReason } from "../shell/notices.ts";
import { type PageState, state } from "../shell/state.ts";
import type { SettingsPage } from "./settings-page.ts";

/** Shows one section alone, on a host whose answers the test decides. */
export function mountSection(
  create: (page: SettingsPage) => () => TemplateResult,
  members: Partial<CorvantaApi>,
  known: Partial<PageState> = {},
): SettingsPage {
  openPage(members);
  Object.assign(state, known);
  const root = document.createElement("div");
  document.body.replaceChildren(root);
  const page: SettingsPage = {
    state,
    // Reads `section`, which is assigned only after `create` returns, so a section must not render
    // while it is being created.
    render: () => void draw(section(), root),
    refreshWorkbench: async () => {},
    setRuntimeError(lead, error) {
      // Keeps the error in the state, where a test can look at it.
      state.lastError = { lead, reason: errorReason(error), unsentText: "" };
    },
    clearRuntimeError,
  };
  const section = create(page);
  page.render();
  return page;
}
