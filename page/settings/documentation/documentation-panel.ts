/*
 * Creates the documentation panel and runs the loading of one page at a time inside it. `open`
 * ends the previous request, draws the loading state and starts `navigate`, which asks the host
 * for the page, then waits for its frame, and ends in "ready" or "unavailable". The closure shares
 * `phase`, `current`, `timer` and `request` among these steps. Each request has its own abort
 * signal, which keeps late results from touching a newer one.
 */
import { render as draw, html } from "lit-html";
import {
  DOCUMENTATION_PAGES,
  type DocumentationPageKey,
  type DocumentationPageResult,
  isDocumentationPage,
} from "../../../shared/window/documentation-pages.ts";
import { selectControl } from "../../controls/choice.ts";
import { documentationTitle } from "../../texts/documentation-titles.ts";
import { languageWatch } from "../../texts/texts.ts";
import { button, iconButton } from "../surface/layout.ts";
import { t } from "./texts.ts";
import { loadThemedFrame } from "./themed-frame.ts";

export interface DocumentationPanel {
  /** Ignores a key that names no page. */
  open(page: string, opener?: HTMLElement): void;
  close(): void;
  /** Draws the panel again, and loads its page anew once the language has changed. */
  render(): void;
}

/**
 * Milliseconds for each of the two waits, the host's answer and the frame, so a page may take up
 * to 40 seconds before it is given up.
 */
const loadsWithin = 20_000;

/** The documentation at the window's right edge, beside whatever the user is doing. */
export function createDocumentationPanel(
  loadPage: (page: DocumentationPageKey) => Promise<DocumentationPageResult>,
): DocumentationPanel {
  const panel = Object.assign(document.createElement("aside"), {
    id: "documentation-panel",
    role: "dialog",
    hidden: true,
  });
  // Made once, outside the template, because the frame is appended to it by hand. lit-html keeps
  // the same node in place across draws, so drawing again doesn't reload the frame.
  const content = Object.assign(document.createElement("div"), { className: "documentation-content" });
  let current: DocumentationPageKey = "overview";
  let phase: "loading" | "ready" | "unavailable" = "loading";
  let returnTo: Element | null = null;
  /** Aborted when the request is replaced, given up or closed: its frame goes and nothing of it counts any more. */
  let request = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;

  panel.addEventListener("keydown", (event) => {
    // An Escape that ends an input method's composition, or that another handler has already used,
    // must not close the panel.
    if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
    event.preventDefault();
    close();
  });

  /** The page itself comes anew, since the host writes it in the window's language. */
  const followLanguage = languageWatch(() => panel.hidden || open(current));

  function render(): void {
    // Runs before the check for a hidden panel; the callback itself skips loading while the panel
    // is hidden.
    followLanguage();
    if (panel.hidden) return;
    panel.ariaLabel = t("name");
    panel.ariaBusy = String(phase === "loading");
    panel.dataset.state = phase;
    const options = Object.keys(DOCUMENTATION_PAGES)
      .filter(isDocumentationPage)
      .map((value) => ({ value, label: documentationTitle(value) }));
    draw(
      html`<header>
          <div>
            <p>${t("caption")}</p>
            <h2>${documentationTitle(current)}</h2>
          </div>
          ${iconButton(t("refresh"), "ti ti-refresh", () => open(current))}
          ${iconButton(t("close"), "ti ti-x", close, { id: "documentation-close" })}
        </header>
        <label>${t("pages")} ${selectControl({ label: t("choose"), value: current, options, choose: open })}</label>
        <div class="empty" ?hidden=${phase === "ready"}>
          <p role="status">${phase === "ready" ? "" : t(phase)}</p>
          ${phase === "unavailable" ? button(t("retry"), () => open(current)) : null}
        </div>
        ${content}`,
      panel,
    );
  }

  function open(page: string, opener?: HTMLElement): void {
    if (!isDocumentationPage(page)) return;
    const wasOpen = !panel.hidden;
    // An opener inside the panel never replaces the element that focus returns to. Going from page
    // to page, or reloading, therefore keeps the first opener. A closed panel opened without one
    // remembers whatever has the focus.
    if (opener && !panel.contains(opener)) returnTo = opener;
    else if (!wasOpen) returnTo = document.activeElement;
    endRequest();
    request = new AbortController();
    current = page;
    phase = "loading";
    panel.hidden = false;
    if (!panel.isConnected) document.body.append(panel);
    render();
    // Must follow the draw, which creates the button. Focus moves only when the panel appears, so
    // choosing another page leaves it on the list.
    if (!wasOpen) panel.querySelector<HTMLElement>("#documentation-close")?.focus({ preventScroll: true });
    const { signal } = request;
    // An aborted request fails quietly, since its successor owns the state by now; any other
    // failure shows the retry button.
    navigate(page, signal).catch(() => signal.aborted || giveUp());
  }

  async function navigate(page: DocumentationPageKey, signal: AbortSignal): Promise<void> {
    restartTimer();
    const result = await loadPage(page);
    // The host call can't be cancelled, so an answer that comes too late is dropped here, before
    // it can change the phase or the timer.
    signal.throwIfAborted();
    if (result.status !== "ready" || result.page !== page) return giveUp();
    restartTimer();
    const frame = await loadThemedFrame(content, page, signal);
    signal.throwIfAborted();
    // Without this the timer would still fire and `giveUp` would remove the finished frame. The
    // signal stays unaborted, since aborting it takes the frame away.
    clearTimeout(timer);
    frame.hidden = false;
    phase = "ready";
    render();
  }

  function restartTimer(): void {
    clearTimeout(timer);
    timer = setTimeout(giveUp, loadsWithin);
  }

  function endRequest(): void {
    clearTimeout(timer);
    request.abort();
  }

  function giveUp(): void {
    endRequest();
    phase = "unavailable";
    render();
  }

  // Safe to call twice: a hidden panel returns early. Ending the request also stops the timer,
  // which could otherwise set the phase and draw after closing.
  function close(): void {
    if (panel.hidden) return;
    endRequest();
    panel.hidden = true;
    panel.ariaBusy = null;
    if (returnTo instanceof HTMLElement) returnTo.focus({ preventScroll: true });
    returnTo = null;
  }

  return { open, close, render };
}
