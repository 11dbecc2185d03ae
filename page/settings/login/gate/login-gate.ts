/*
 * Draws the login gate with lit-html: a screen of methods and a screen with the key field, both
 * kept in the DOM with one hidden. The caller owns the state and hands it to render; clicks only
 * call the options, and the caller is expected to render again. The typed key and whether it is
 * shown stay inside the gate. The site selector is mounted after the first draw, around the link
 * that this draw creates.
 */
import { render as draw, html, type TemplateResult } from "lit-html";
import { type VelmoraSiteId, velmoraSite } from "../../../../shared/account/sites.ts";
import { brandMark } from "../../../shell/places/brand-mark.ts";
import { t } from "../texts.ts";
import { wordmark } from "../wordmark.ts";
import { buildVelmoraLoginView, type VelmoraLoginView } from "./login-view.ts";
import { mountVelmoraSiteSelector } from "./site-selector.ts";

export type LoginScreen = "methods" | "api-key";

/**
 * What the caller decides about the gate. It replaces the former state as a whole with each
 * render.
 */
export interface LoginGateState {
  view: VelmoraLoginView;
  screen: LoginScreen;
  /** The loading overlay covers the gate. */
  isLoading: boolean;
  /**
   * Sets aria-invalid on the field; the words about the error come from the view.
   */
  isKeyInvalid: boolean;
}

/**
 * Where the user's actions go. The gate doesn't change its screen itself: chooseScreen has to lead
 * to a render with the new one.
 */
export interface LoginGateOptions {
  chooseScreen(screen: LoginScreen): void;
  submit(siteId: VelmoraSiteId): void;
  changeSite(siteId: VelmoraSiteId): void;
  openWebsite(siteId: VelmoraSiteId): void;
}

export interface LoginGate {
  render(state: LoginGateState): void;
  setSite(siteId: VelmoraSiteId | undefined): void;
  /** The key field between those that the Tab key reaches it from. */
  readonly keyFieldOrder: { previousInput: HTMLElement; apiKeyInput: HTMLElement; nextInput: HTMLElement };
  /** Returns the key and empties its field. */
  takeKey(): string;
  /** Says something in place of the view's message until the gate is drawn again. */
  say(message: string, tone: VelmoraLoginView["messageTone"]): void;
}

/** The window before there is an account: asks for an API key and its site. */
export function createLoginGate(gate: HTMLElement, options: LoginGateOptions): LoginGate {
  // Stands in until the first render, because the first draw needs a view to create the elements.
  let state: LoginGateState = {
    view: buildVelmoraLoginView("unconfigured", null),
    screen: "methods",
    isLoading: false,
    isKeyInvalid: false,
  };
  let isKeyShown = false;

  // The cast hides a null: before the first draw nothing is found, which is why the submit button
  // reads the key with "?.".
  const find = <Tag extends keyof HTMLElementTagNameMap>(id: string) =>
    gate.querySelector(`#${id}`) as HTMLElementTagNameMap[Tag];
  const key = () => find<"input">("velmora-login-key");

  // What the user types stays the field's own: drawing never touches it, so that the caret keeps its place.
  function drawGate(view = state.view): void {
    // A view passed in is drawn once and not stored, so the next plain draw, such as the one on
    // each typed letter, brings back the message of the state.
    draw(
      html`<div class="login-picture" aria-hidden="true">${brandMark()}</div>
        <div class="login">
          <h1 id="velmora-login-title" aria-label=${view.title}>${titleWithWordmark(view.title)}</h1>
          <div id="velmora-login-methods" ?hidden=${state.screen !== "methods"}>${methods()}</div>
          <div id="velmora-login-key-screen" ?hidden=${state.screen !== "api-key"}>${keyScreen(view)}</div>
        </div>`,
      gate,
    );
  }

  const methods = () => html`
    <button
      id="velmora-login-use-api-key"
      type="button"
      class="button primary"
      @click=${() => options.chooseScreen("api-key")}
    >
      ${t("login.useKey")}
    </button>
    <button id="velmora-login-connect" type="button" class="button" disabled>
      ${t("login.connect")}<span>${t("login.connect.closed")}</span>
    </button>
  `;

  // The handlers use sites, which is assigned only after the first draw; that works because they
  // run on a click or submit and not while drawing.
  const keyScreen = (view: VelmoraLoginView) => html`
    ${iconButton("velmora-login-back", "ti-arrow-left", leaveKeyScreen, t("login.back"), t("login.back.short"))}
    <form id="velmora-login-form" novalidate @submit=${submit}>
      <div class="key">
        <label for="velmora-login-key" class="unseen">${t("login.key")}</label>
        <input
          id="velmora-login-key"
          class="input"
          type=${isKeyShown ? "text" : "password"}
          placeholder="sk-…"
          autocomplete="off"
          spellcheck="false"
          aria-describedby="velmora-login-message"
          aria-invalid=${state.isKeyInvalid}
          ?disabled=${state.isLoading}
          @input=${() => drawGate()}
        />
        ${iconButton(
          "velmora-login-key-visibility",
          isKeyShown ? "ti-eye-off" : "ti-eye",
          toggleKey,
          t(isKeyShown ? "login.key.hide" : "login.key.show"),
        )}
      </div>
      <p id="velmora-login-message" class=${view.messageTone} role="status" aria-live="polite">${view.message}</p>
      <button
        id="velmora-login-submit"
        class="button primary"
        ?disabled=${view.submitDisabled || !key()?.value.trim()}
      >
        ${view.buttonLabel}
      </button>
      <button id="velmora-login-register" type="button" class="button quiet small" ?hidden=${!velmoraSite().origin} @click=${() => options.openWebsite(sites.value())}>
        ${t("login.key.get")}<i class="ti ti-external-link" aria-hidden="true"></i>
      </button>
    </form>
  `;

  function submit(event: SubmitEvent): void {
    // Keeps the browser from sending the form and loading a new page.
    event.preventDefault();
    // Spaces alone are no key. The key itself isn't passed on; the receiver fetches it with
    // takeKey when it needs it.
    if (key().value.trim()) options.submit(sites.value());
  }

  // The click has moved the focus to the button, so it is given back to the field.
  function toggleKey(): void {
    isKeyShown = !isKeyShown;
    drawGate();
    key().focus();
  }

  // Trims, so " sk-1 " gives "sk-1", and a second call gives an empty string. It doesn't draw: the
  // field turns back into a password field, and the submit button is disabled, with the next draw.
  function takeKey(): string {
    const value = key().value.trim();
    key().value = "";
    isKeyShown = false;
    return value;
  }

  function leaveKeyScreen(): void {
    // The key is dropped on the way back, so the field is empty when the screen opens again.
    takeKey();
    options.chooseScreen("methods");
  }

  /** The keyboard continues on the screen that shows, wherever it was before. */
  function focusScreen(): void {
    if (!state.view.visible || state.isLoading) return;
    const [screen, first] =
      state.screen === "api-key"
        ? [find("velmora-login-key-screen"), key()]
        : [find("velmora-login-methods"), find("velmora-login-use-api-key")];
    // Focus that is already within the screen stays, so a render while the user types or tabs
    // doesn't pull it away.
    if (!screen.contains(document.activeElement)) first.focus();
  }

  // Has to come before the selector and before keyFieldOrder, which look up elements that this
  // draw creates.
  drawGate();
  const sites = mountVelmoraSiteSelector({ anchor: find("velmora-login-register"), onChange: options.changeSite });

  return {
    render(next) {
      // Stored first, since drawGate and the later focusScreen both read it.
      state = next;
      gate.classList.toggle("hidden", !state.view.visible);
      gate.ariaHidden = String(!state.view.visible);
      gate.inert = state.isLoading;
      sites.setDisabled(state.isLoading);
      drawGate();
      // Waits until the running code is through, so that the caller can finish its own changes to
      // the page before the focus moves.
      queueMicrotask(focusScreen);
    },
    setSite: sites.setValue,
    keyFieldOrder: {
      previousInput: find("velmora-login-back"),
      apiKeyInput: key(),
      nextInput: find("velmora-login-key-visibility"),
    },
    takeKey,
    // Overlays only message and tone on the current view and leaves the state as it is, which
    // makes the next draw remove it.
    say: (message, messageTone) => drawGate({ ...state.view, message, messageTone }),
  };
}

/** The product's name in the title is its wordmark. */
function titleWithWordmark(title: string): TemplateResult {
  // A title that ends in the name splits into its beginning and an empty string, so the test is
  // for undefined, which means that the name doesn't occur.
  const [before, after] = title.split("Corvanta");
  return html`${before}${after === undefined ? null : wordmark()}`;
}

/**
 * The explicit type "button" matters within the form, where a button without one would submit it.
 */
function iconButton(id: string, icon: string, run: () => void, label: string, tooltip = label): TemplateResult {
  return html`<button id=${id} type="button" class="icon-button small" aria-label=${label} data-tooltip=${tooltip} @click=${run}>
    <i class="ti ${icon}" aria-hidden="true"></i>
  </button>`;
}
