// The card above the composer on which the user allows or denies an action. It never takes the focus by itself, so a key
// that was meant for the composer can't answer it.
import { render as draw, nothing } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { holdEarlyPresses } from "../../controls/floating/early-press.ts";
import { approvalRequestIdentity, isPermissionApproval } from "../approval-identity.ts";
import { cardStanding, cardView, type PermissionApprovalFlags } from "./card-view.ts";
import {
  capturePermissionDisclosureState,
  type PermissionDisclosureSnapshot,
  restorePermissionDisclosureState,
} from "./disclosure-state.ts";
import { type PermissionChoice, renderPermissionApprovalActions } from "./permission-actions.ts";
import { t } from "./texts.ts";

export interface PermissionApprovalView extends PermissionApprovalFlags {
  /**
   * With null the card is hidden, as it is when the approval belongs to another session than
   * `sessionId`.
   */
  approval: ApprovalRequest | null;
  /** The viewed session. */
  sessionId: string | null;
}

export interface PermissionApprovalActions {
  /**
   * Asked anew at each render and each click, so the card holds no copy that could go stale.
   */
  current(): PermissionApprovalView;
  /** With the approval that the card shows, which may be another than the viewed thread's a moment later. */
  resolve(
    approval: ApprovalRequest,
    decision: "approve" | "reject",
    scope: "once" | "session",
    choice?: PermissionChoice,
    withoutPrograms?: boolean,
  ): void;
  reload(): void;
}

export function createPermissionApproval(
  root: HTMLElement,
  actions: PermissionApprovalActions,
): { render(): void; destroy(): void } {
  let menuOpen = false;
  /** Of the card that was shown last, for when the user comes back to its thread. */
  let place: PermissionDisclosureSnapshot = new Map();
  // What the root shows now, or null while it is hidden. `approval` is compared by reference, so a
  // changed approval must come as a new object to be redrawn.
  let drawn: { approval: ApprovalRequest; state: string } | null = null;
  const showsNow = holdEarlyPresses(root);

  function render(): void {
    const { approval, sessionId, ...flags } = actions.current();
    if (!approval || approval.sessionId !== sessionId || !isPermissionApproval(approval)) {
      hide();
      return;
    }
    // A function because `menuOpen` may change between the comparison and the assignment to
    // `drawn`.
    const state = () => JSON.stringify([flags, menuOpen, t("title")]);
    if (drawn?.approval === approval && drawn.state === state()) return;
    const identity = approvalRequestIdentity(approval);
    const isNew = root.dataset.permissionApprovalIdentity !== identity;
    const { syncing, canAllow } = cardStanding(approval, flags);
    // An open menu survives a redraw of the same card, but not a change of identity or the loss of
    // the right to allow.
    menuOpen &&= !isNew && canAllow;
    drawn = { approval, state: state() };

    // A new identity makes `keyed` build new elements, so no open details or scroll carry over
    // from the last approval; the same identity updates them in place.
    draw(keyed(identity, cardView(approval, flags, menuOpen)), root);
    root.hidden = false;
    root.ariaLabel = t("title");
    root.ariaBusy = String(flags.busy || syncing);
    root.dataset.commandPermissionCard = approval.id;
    root.dataset.permissionApprovalIdentity = identity;
    // Needs the new elements and the identity on the root, by which the saved card is found, so it
    // follows both.
    if (isNew) restorePermissionDisclosureState(root, place);
    // A file may have been edited while the approval waited.
    showsNow(JSON.stringify([identity, approval.overwrites]));
  }

  function hide(): void {
    // Captured before the card is emptied, and only if one was drawn: a second `hide` in a row
    // would otherwise replace the saved place with an empty one.
    if (drawn) place = capturePermissionDisclosureState(root);
    drawn = null;
    draw(nothing, root);
    root.hidden = true;
    // Makes the next render count as new, even for the same approval, so that its place is
    // restored.
    delete root.dataset.permissionApprovalIdentity;
    showsNow(null);
  }

  function setMenuOpen(open: boolean): void {
    menuOpen = open;
    render();
  }

  function handleClick(event: MouseEvent): void {
    const button = (event.target as Element).closest<HTMLButtonElement>("button[data-action]:enabled");
    const view = actions.current();
    const { approval } = view;
    if (!button || button.closest("[hidden]") || !approval || approval.sessionId !== view.sessionId) return;
    // A card that was drawn for an earlier approval answers nothing.
    if (view.busy || root.dataset.permissionApprovalIdentity !== approvalRequestIdentity(approval)) return;

    const { action } = button.dataset;
    if (action === "toggle") {
      setMenuOpen(!menuOpen);
      return;
    }
    const { canAllow, canDeny, canReload } = cardStanding(approval, view);
    const { sessionOption, commandSession, withoutPrograms } = renderPermissionApprovalActions(approval);
    // The approval and its offers were read above, so this redraw can't change what is answered,
    // and the menu is closed before `resolve` possibly brings up the next card.
    setMenuOpen(false);
    if (action === "reload" && canReload) actions.reload();
    else if (action === "reject" && canDeny) actions.resolve(approval, "reject", "once");
    else if (!canAllow) return;
    else if (action === "approve") actions.resolve(approval, "approve", "once");
    else if (action === "without-programs" && withoutPrograms)
      actions.resolve(approval, "approve", "once", undefined, true);
    else if (action === "session" && commandSession) actions.resolve(approval, "approve", "session");
    else if (action === "scope" && sessionOption) {
      // The wider scope travels in the choice, together with the option's id, while the scope
      // argument stays "once".
      actions.resolve(approval, "approve", "once", { optionId: sessionOption.id, scope: "session" });
    }
  }

  function handleKey(event: KeyboardEvent): void {
    const { key } = event;
    // Without an enabled toggle there is no menu to steer, so all keys pass through.
    const toggle = root.querySelector<HTMLElement>("[data-action=toggle]:enabled");
    if (!toggle || event.isComposing) return;
    const isInMenu = (event.target as Element).matches("[data-action=toggle], [role=menuitem]");
    if (key === "Escape" && menuOpen) {
      setMenuOpen(false);
      toggle.focus();
    } else if (isInMenu && /^(Arrow|Home$|End$)/.test(key)) {
      // Renders at once, so the items are looked up in the open menu.
      setMenuOpen(true);
      focusMenuItem([...root.querySelectorAll<HTMLElement>("[role=menuitem]")], key);
    } else {
      return;
    }
    event.preventDefault();
    // Keeps a key that the menu has used from outer listeners, so that Escape closes the menu
    // alone.
    event.stopPropagation();
  }

  const joined = new AbortController();
  const { signal } = joined;
  root.addEventListener("click", handleClick, { signal });
  root.addEventListener("keydown", handleKey, { signal });
  // The path is fixed when the click is dispatched. It still contains the root if the handler
  // above has already redrawn the card and removed the button that was clicked.
  document.addEventListener(
    "click",
    (event) => menuOpen && !event.composedPath().includes(root) && setMenuOpen(false),
    {
      signal,
    },
  );
  return { render, destroy: () => joined.abort() };
}

/**
 * Wraps at both ends. With three items, ArrowDown on the last gives 3 % 3 = 0, the first; ArrowUp
 * on the first gives -1, which `at` reads as the last. From the toggle `current` is -1, so
 * ArrowDown goes to 0 and ArrowUp to -1. An empty list focuses nothing.
 */
function focusMenuItem(items: readonly HTMLElement[], key: string): void {
  const current = items.indexOf(document.activeElement as HTMLElement);
  const step = key === "ArrowUp" || key === "ArrowLeft" ? Math.max(current, 0) - 1 : current + 1;
  items.at(({ Home: 0, End: -1 }[key] ?? step) % items.length)?.focus();
}
