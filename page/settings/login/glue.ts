/*
 * Joins the login to the shell. Actions in the gate change the shared state and render;
 * drawLoginGate then derives from that state what is visible, what is inert and whether the
 * workbench has just been entered. submitLogin and signOut get the same page object, through which
 * they reach the state, the overlay and the refreshes. Failures of the workbench and of the
 * website are caught here and shown as runtime errors.
 */
import { velmoraSite } from "../../../shared/account/sites.ts";
import { getComposerText, setComposerCaret } from "../../composer/editing/composer-text.ts";
import { askInDialog } from "../../controls/floating/dialog.ts";
import { joinChrome } from "../../shell/chrome/neighbours.ts";
import { setSecondarySurface } from "../../shell/chrome/surfaces.ts";
import { el } from "../../shell/elements.ts";
import { clearRuntimeError, setRuntimeError } from "../../shell/notices.ts";
import { joinRender, render } from "../../shell/render.ts";
import { workbenchEntered } from "../../shell/signals.ts";
import { refreshAccountUsage } from "../../shell/start/account-usage.ts";
import type { AccountStart } from "../../shell/start/start.ts";
import { state } from "../../shell/state.ts";
import { refreshBootstrap } from "../../shell/threads/bootstrap-refresh.ts";
import { silentlyRefreshLoginModels } from "./account/background-refresh.ts";
import { changeSite } from "./account/change-site.ts";
import { mediaStudio } from "./account/media-studio.ts";
import { signOut } from "./account/sign-out.ts";
import { restoreStartupAccount } from "./account/startup-restore.ts";
import { type LoginPage, submitLogin } from "./account/submit-login.ts";
import { installProviderApiKeyInputSourceRestoration } from "./gate/input-source.ts";
import { createLoginGate } from "./gate/login-gate.ts";
import { accountConnectionAllowsWorkbench, buildVelmoraLoginView, isKeyOver } from "./gate/login-view.ts";
import { createAccountLoading } from "./loading/loading-overlay.ts";
import { hasCustomRoute, velmoraLlmUnavailableReason } from "./models/language-model-reason.ts";
import { openVelmoraMediaOnlyWorkspace } from "./models/media-only-workspace.ts";
import { t } from "./texts.ts";

/** The way into the workbench: joins the page once, when it loads, and returns the account's part of the start. */
export function startLogin(): AccountStart {
  const loading = createAccountLoading(el.accountLoadingOverlay, state);
  const refreshModels = () => void silentlyRefreshLoginModels(state, render);
  const page: LoginPage = {
    state,
    loading,
    render,
    refreshWorkbench,
    refreshUsage: refreshAccountUsage,
    refreshModels,
  };

  // The callbacks name gate itself. That works because they run on user actions, after the
  // constant is assigned.
  const gate = createLoginGate(el.velmoraLoginGate, {
    chooseScreen(screen) {
      // The state holds the screen, and the gate follows with the render.
      state.velmoraLoginScreen = screen;
      render();
    },
    submit: (siteId) => void submitLogin(page, { siteId, takeKey: gate.takeKey }),
    changeSite(siteId) {
      changeSite(state, siteId);
      // A key is good for one site, so what was typed for the former one is thrown away.
      gate.takeKey();
      mediaStudio.forgetAccount?.();
      render();
      // Comes after render, which would draw the view's own message over it.
      gate.say(t("login.site.changed", { site: t(`login.site.${siteId}`) }), "neutral");
    },
    async openWebsite(siteId) {
      // openVelmoraWebsite renders before it returns, so the message is said after the await and
      // stays.
      if (!(await openVelmoraWebsite(siteId))) gate.say(t("login.website.failed"), "error");
    },
  });

  // "MacIntel", for example, becomes "darwin"; any other platform becomes an empty string, for
  // which nothing is installed. A press anywhere in the gate captures, not only one on the field.
  installProviderApiKeyInputSourceRestoration({
    platform: navigator.platform.startsWith("Mac") ? "darwin" : "",
    capture: corvantaApi.captureInputSource,
    restore: corvantaApi.restoreInputSource,
    pointerTarget: el.velmoraLoginGate,
    ...gate.keyFieldOrder,
  });

  // Remembers the last draw. It begins as false, so a page that was never covered doesn't count as
  // entering the workbench.
  let wasCovered = false;
  let wasOver = false;
  function drawLoginGate(): void {
    const { status, error, siteId } = state.account?.connection ?? { status: "unconfigured", error: null };
    // The user has chosen the way in before: what they need is the reason, and the field for another key.
    const isOver = status === "reauth_required";
    // Only on the change to this status. Otherwise each render would undo the user's step back to
    // the methods.
    if (isOver && !wasOver) state.velmoraLoginScreen = "api-key";
    wasOver = isOver;
    const isOpen = accountConnectionAllowsWorkbench(status);
    const isLoading = state.accountBootstrapPending || state.accountConnectPending;
    // "validating" is shown only while the account isn't open. Once the answer is stored the real
    // status counts, though the login is still pending.
    const view = buildVelmoraLoginView(state.accountConnectPending && !isOpen ? "validating" : status, error);
    const isCovered = view.visible || isLoading;
    document.body.classList.toggle("velmora-login-active", view.visible);
    for (const region of [el.windowBar, el.shell]) {
      // Inert keeps keyboard and pointer out of the regions behind the gate or overlay; null
      // removes the aria attribute again.
      region.inert = isCovered;
      region.ariaHidden = isCovered ? "true" : null;
    }
    // The selector follows the account only when it is open and at rest. During a failed or
    // unfinished login it keeps the site the user chose.
    if (!isLoading && isOpen) gate.setSite(siteId);
    // A saved key that was refused later isn't a typing error, so the empty field isn't marked for
    // it.
    const isKeyInvalid = error?.code === "invalid_api_key" && !isKeyOver(status, error);
    gate.render({ view, screen: state.velmoraLoginScreen, isLoading, isKeyInvalid });
    const isEntered = wasCovered && !isCovered;
    // Stored before enterWorkbench, so that a render started from there doesn't enter a second
    // time.
    wasCovered = isCovered;
    if (isEntered) enterWorkbench();
  }

  joinChrome({
    async signOut() {
      if (!(await isSignOutConfirmed())) return;
      try {
        await signOut(page);
        // Reached only when signing out succeeded; after a failure the open surface stays, with
        // the error.
        setSecondarySurface("none");
        render();
      } catch (error) {
        setRuntimeError("Failed to disconnect Velmora", error);
        render();
      }
    },
  });
  joinRender("loadingOverlay", loading.renderAccountLoadingOverlay);
  joinRender("loginGate", drawLoginGate);
  return { ...loading, restoreStartupAccount, silentlyRefreshLoginModels: refreshModels };
}

async function isSignOutConfirmed(): Promise<boolean> {
  const answer = await askInDialog({
    title: t("signOut.title"),
    text: t("signOut.text"),
    actions: [
      { answer: "cancel", label: t("cancel") },
      { answer: "sign-out", label: t("signOut.title") },
    ],
  });
  // Any answer other than this one, not only "cancel", keeps the account.
  return answer === "sign-out";
}

function enterWorkbench(): void {
  // When the media workspace opens, the composer isn't touched and workbenchEntered isn't emitted.
  if (openVelmoraMediaOnlyWorkspace(state.account?.connection.capabilities, mediaStudio)) return;
  // This is called in the middle of drawing, so caret and signal wait until the running code is
  // done.
  queueMicrotask(() => {
    // Whoever finds a draft again writes on at its end.
    setComposerCaret(getComposerText().length);
    workbenchEntered.emit();
  });
}

/** The account is connected whatever becomes of this, so that a failure is the workbench's and not the login's. */
async function refreshWorkbench(): Promise<void> {
  // Catching here is what keeps the promise of LoginPage that this never rejects.
  try {
    await refreshBootstrap(false);
    clearRuntimeError();
  } catch (error) {
    setRuntimeError("Failed to load the workbench", error);
  }
}

/** Shows a site, without a name that of the account, in the user's browser; returns true if it opened. */
export async function openVelmoraWebsite(siteId = state.account?.connection.siteId): Promise<boolean> {
  try {
    const isOpened = await corvantaApi.openExternalUrl(velmoraSite(siteId).origin);
    // Thrown to reach the catch below, so that a refusal and a failing bridge are told in the same
    // way.
    if (!isOpened) throw new Error("The system didn't open the address.");
    return true;
  } catch (error) {
    state.accountSettingsMessage = t("login.website.failed");
    setRuntimeError("Failed to open Velmora", error);
    return false;
  } finally {
    // Runs before the caller gets its answer, and after a success too.
    render();
  }
}

/** Why the user can't chat with the models of the account, or null when they can. */
export function currentVelmoraLlmUnavailableReason(): string | null {
  // Worked out from the state at each call and not kept, so ask again after the account or the
  // provider settings change.
  return velmoraLlmUnavailableReason(state.account?.connection.capabilities, hasCustomRoute(state.providerSettings));
}
