/*
 * Ties the model menu to the page's state. The menu gets functions instead of values, so each draw
 * reads the account and session as they are then. A pick travels the other way: it is stored for
 * the session, written into the state and shown by the next render.
 */
import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import { joinComposer } from "../../composer/neighbours.ts";
import { providerRouteLabel } from "../../composer/route-label.ts";
import { el } from "../../shell/elements.ts";
import { clearRuntimeError, setRuntimeError } from "../../shell/notices.ts";
import { joinRender, render } from "../../shell/render.ts";
import { state } from "../../shell/state.ts";
import { silentlyRefreshLoginModels } from "../login/account/background-refresh.ts";
import { hasCustomRoute } from "../login/models/language-model-reason.ts";
import { effectiveModelPreference } from "../models/effective-preference.ts";
import { createModelMenu } from "./model-menu.ts";

export function startModelMenu(): void {
  const menu = createModelMenu(el.composerModel, {
    account: () => state.account,
    current: currentAccountModelPreference,
    ownRoute: () => (hasCustomRoute(state.providerSettings) ? providerRouteLabel(state.providerSettings) : null),
    pick: (preference) => void persistCurrentSessionModelPreference(preference),
    refresh: () => void silentlyRefreshLoginModels(state, render),
  });
  joinComposer({ currentAccountModelPreference });
  joinRender("modelMenu", menu.render);
}

export const currentAccountModelPreference = (): ModelPreference | null =>
  effectiveModelPreference(state.account, state.session?.modelPreference);

/** A thread that is only being started keeps the choice in the page; its first prompt takes it to the host. */
async function persistCurrentSessionModelPreference(preference: ModelPreference): Promise<void> {
  // Remembered before the wait, because the user may open another thread while the host answers.
  const sessionId = state.session?.id;
  if (!sessionId) return;
  try {
    const modelPreference = state.welcomeThreadPending
      ? preference
      : await corvantaApi.setSessionModelPreference({ sessionId, preference });
    // An answer for a thread that is no longer open is dropped here, or it would overwrite the
    // choice of the thread now shown.
    if (state.session?.id === sessionId) state.session = { ...state.session, modelPreference };
    clearRuntimeError();
  } catch (error) {
    setRuntimeError("Failed to update the Velmora model preference", error);
  }
  // Runs after success and failure alike, so either the new choice or the error gets drawn.
  render();
}
