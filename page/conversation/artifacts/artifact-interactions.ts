// Gives every element that names a file by `data-artifact-path` a tooltip with its path and a menu of actions.
import type {
  ArtifactFileActionRequest,
  ArtifactFileActionResult,
  ArtifactFileCapabilities,
} from "../../../shared/window/artifact-files.ts";
import { type ArtifactMenu, openArtifactMenu } from "./artifact-menu.ts";
import { showPathTooltip } from "./artifact-tooltip.ts";
import type { Point } from "./floating-place.ts";
import { menuEntries, menuText } from "./menu-entries.ts";

export interface ArtifactInteractionsOptions {
  getCapabilities(path: string): Promise<ArtifactFileCapabilities>;
  performAction(request: ArtifactFileActionRequest): Promise<ArtifactFileActionResult>;
  notify?(text: string): void;
}

export interface ArtifactInteractionsController {
  /** Another thread closes tooltip and menu. */
  updateSession(sessionId: string | null): void;
  invalidate(): void;
  dispose(): void;
}

const MENU_GAP_PX = 6;

export function createArtifactInteractionsController(
  root: HTMLElement,
  { getCapabilities, performAction, notify }: ArtifactInteractionsOptions,
): ArtifactInteractionsController {
  // One abort takes off all the listeners, and its flag also silences an action that fails after
  // `dispose`.
  const listening = new AbortController();
  let currentSessionId: string | null = null;
  let tooltip: { target: HTMLElement; hide: () => void } | undefined;
  /** From the request of a menu until it closes; compared by identity, so that only the newest answer opens one. */
  let request: { origin: HTMLElement; menu?: ArtifactMenu } | undefined;

  // The nearest element with a path counts, if that path isn't empty. The test for `root` matters
  // to the listener on the document, which hears presses anywhere in the page.
  function targetOf(node: EventTarget | null): HTMLElement | undefined {
    const target = node instanceof Element ? node.closest<HTMLElement>("[data-artifact-path]") : null;
    return target?.dataset.artifactPath && root.contains(target) ? target : undefined;
  }

  function removeTooltip(): void {
    tooltip?.hide();
    tooltip = undefined;
  }

  function showTooltip({ target: node }: Event): void {
    // Neither the pointer nor the focus leaves an element that is taken out of the page.
    if (!tooltip?.target.isConnected) removeTooltip();
    const target = targetOf(node);
    // No tooltip appears from the moment a menu is requested, nor again for an element that
    // already has one.
    if (!target || request || target.getAttribute("aria-describedby")?.startsWith("artifact-path-tooltip-")) return;
    removeTooltip();
    tooltip = { target, hide: showPathTooltip(target, target.dataset.artifactPath!) };
  }

  // Closes without moving the focus, which suits a press elsewhere, a scroll or another thread;
  // `leaveMenu` is the way out that gives it back. Dropping `request` also makes an answer that is
  // still under way go unused.
  function invalidate(): void {
    removeTooltip();
    request?.menu?.remove();
    request = undefined;
  }

  function leaveMenu(): void {
    // Has to be read first, because `invalidate` forgets the request. With no request, as at an
    // Escape with just a tooltip, nothing gets the focus.
    const origin = request?.origin;
    invalidate();
    origin?.focus({ preventScroll: true });
  }

  // Clears what is open, asks what can be done with the file, and opens the menu if the question
  // still stands when the answer comes.
  async function showMenu(origin: HTMLElement, at?: Point): Promise<void> {
    invalidate();
    const own: typeof request = { origin };
    request = own;
    const { artifactPath: path = "", artifactSession: sessionId } = origin.dataset;
    const capabilities = await getCapabilities(path).catch(() => undefined);
    if (request !== own) return;
    // A render may have given the same element another file or session during the wait, so both
    // are compared with what was read before it.
    const { artifactPath, artifactSession } = origin.dataset;
    if (!root.contains(origin) || artifactPath !== path || artifactSession !== sessionId) return invalidate();
    // A rejected request has become undefined and is reported as a failure; an answer without
    // `exists` means that the file is missing.
    if (!capabilities?.exists) {
      invalidate();
      return notify?.(menuText(capabilities ? "missing" : "failed"));
    }
    // A request by key or by the menu button brings no point, so the menu opens under the element:
    // a bottom edge at 100 puts it at 106.
    const { left, bottom } = origin.getBoundingClientRect();
    own.menu = openArtifactMenu(menuEntries(capabilities), at ?? { x: left, y: bottom + MENU_GAP_PX }, {
      leave: leaveMenu,
      choose({ action, appId }) {
        // The action isn't awaited, so the menu closes at once. `appId` is left out altogether
        // when the entry has none.
        void runAction({ path, action, ...(appId && { appId }) });
        leaveMenu();
      },
    });
  }

  // A rejection counts as a failure, while an action that the user cancelled says nothing.
  async function runAction(action: ArtifactFileActionRequest): Promise<void> {
    const result = await performAction(action).catch(() => undefined);
    if (!result?.ok && !result?.cancelled && !listening.signal.aborted) notify?.(menuText("failed"));
  }

  // The browser's own menu is held back just where a file is found, and still opens elsewhere.
  function onMenuRequest(event: Event, at?: Point): void {
    const target = targetOf(event.target);
    if (!target) return;
    event.preventDefault();
    void showMenu(target, at);
  }

  // An Escape pressed inside an open menu doesn't get here, since the menu stops it to close its
  // submenu first.
  function onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    if (event.key === "ContextMenu" || (event.key === "F10" && event.shiftKey)) onMenuRequest(event);
    else if (event.key === "Escape") leaveMenu();
  }

  const isInMenu = ({ target }: Event) => target instanceof Node && request?.menu?.contains(target) === true;
  const options = { signal: listening.signal };
  root.addEventListener("focusin", showTooltip, options);
  root.addEventListener("pointerover", showTooltip, options);
  root.addEventListener("focusout", removeTooltip, options);
  // Moving between the icon and the text of one link resolves to the same target, so the tooltip
  // stays.
  root.addEventListener(
    "pointerout",
    (event) => targetOf(event.target) !== targetOf(event.relatedTarget) && removeTooltip(),
    options,
  );
  root.addEventListener(
    "contextmenu",
    (event) => onMenuRequest(event, { x: event.clientX, y: event.clientY }),
    options,
  );
  root.addEventListener(
    "click",
    (event) => targetOf(event.target)?.hasAttribute("data-artifact-menu") && onMenuRequest(event),
    options,
  );
  document.addEventListener("keydown", onKey, options);
  // A press on an element that names a file leaves the menu alone; if it leads to a new request,
  // `showMenu` clears the old one.
  document.addEventListener(
    "pointerdown",
    (event) => request && !isInMenu(event) && !targetOf(event.target) && invalidate(),
    options,
  );
  window.addEventListener("resize", invalidate, options);
  // Scroll events of inner elements don't bubble, so they are caught in the capture phase.
  // Scrolling the menu itself keeps it open.
  window.addEventListener("scroll", (event) => !isInMenu(event) && invalidate(), { ...options, capture: true });

  return {
    invalidate,
    updateSession(sessionId) {
      // A repeated update with the same session must not close a menu that the user is in.
      if (sessionId !== currentSessionId) invalidate();
      currentSessionId = sessionId;
    },
    dispose() {
      listening.abort();
      invalidate();
    },
  };
}
