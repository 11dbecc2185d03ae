/*
 * Ties the access button, its popover, the full access dialog and an optional management section
 * to one AccessContexts, which holds the permission state and does the reads and changes. Clicks
 * turn into calls on it, and it calls paint() back as its state moves, which redraws whatever is
 * open. Popover and dialog are never open together: opening the dialog closes the popover first,
 * and the button ignores clicks while the dialog is open.
 */
import { html, render } from "lit-html";
import type { PermissionAccessSnapshot } from "../../../shared/approvals/permission-access.ts";
import { AccessContexts, type AccessServices } from "./access-contexts.ts";
import { createAccessManagement } from "./access-management.ts";
import { type AccessPopover, openAccessPopover } from "./access-popover.ts";
import { type FullAccessDialog, openFullAccessDialog } from "./full-access-dialog.ts";
import { t } from "./texts.ts";

export interface PermissionAccessOptions extends AccessServices {
  /** The composer's access button, which the controls fill. */
  trigger: HTMLButtonElement;
  managementRoot?: HTMLElement;
}

export interface PermissionAccessControls {
  render(snapshot: PermissionAccessSnapshot | null, sessionId: string | null, workspacePath: string): void;
  accept(snapshot: PermissionAccessSnapshot | null | undefined): void;
  refreshSession(sessionId: string): void;
  renderManagement(active: boolean): void;
  dispose(): void;
}

/** Shows the access mode and changes it: full access goes off at once, and on only through its dialog. */
export function createPermissionAccessControls(options: PermissionAccessOptions): PermissionAccessControls {
  const { trigger, managementRoot } = options;
  // paint() reads popover and dialog, which are declared below, so it must not run before those
  // lines; the constructor only stores it.
  const contexts = new AccessContexts(options, paint);
  const management = managementRoot && createAccessManagement(managementRoot, contexts);
  let popover: AccessPopover | null = null;
  let dialog: FullAccessDialog | null = null;

  Object.assign(trigger, { ariaHasPopup: "dialog", ariaExpanded: "false" });
  trigger.addEventListener("click", togglePopover);

  function paint(): void {
    const label = t(contexts.fullAccess ? "fullAccess" : "defaultAccess");
    // The two modes have different labels, so an unchanged label means that class and icon are up
    // to date as well.
    if (trigger.ariaLabel !== label) {
      trigger.ariaLabel = label;
      trigger.classList.toggle("full-access", contexts.fullAccess);
      render(
        html`<i class="ti ${contexts.fullAccess ? "ti-shield-exclamation" : "ti-shield-check"}" aria-hidden="true"></i>
          <span data-permission-label>${label}</span>`,
        trigger,
      );
    }
    popover?.paint();
    dialog?.paint();
    if (contexts.managementActive) management?.paint();
  }

  function togglePopover(): void {
    if (dialog) return;
    if (popover) {
      closePopover();
      trigger.focus();
      return;
    }
    popover = openAccessPopover({ trigger, contexts, toggle: toggleFullAccess, dismiss: closePopover });
    paint();
    void contexts.read(contexts.current);
  }

  function closePopover(): void {
    popover?.remove();
    popover = null;
  }

  function toggleFullAccess(): void {
    if (contexts.fullAccess) {
      void contexts.change(contexts.current, { action: "set_mode", scope: "global", mode: "default" });
      return;
    }
    closePopover();
    Object.assign(contexts.current, { failed: null, status: null });
    dialog = openFullAccessDialog({ contexts, allow: allowFullAccess, dismiss: leaveDialog });
  }

  async function allowFullAccess(): Promise<void> {
    // The user may leave the dialog, or open a new one, before the answer comes; closing then
    // would hit the wrong dialog and move the focus. After a failure it stays open for another
    // try.
    const asked = dialog;
    const intent = { action: "set_mode", scope: "global", mode: "auto", confirm: true } as const;
    if ((await contexts.change(contexts.current, intent)) && dialog === asked) leaveDialog();
  }

  function leaveDialog(): void {
    closeDialog();
    trigger.focus({ preventScroll: true });
  }

  function closeDialog(): void {
    // While a change is in flight, failed and status belong to it and have to outlast the dialog.
    if (dialog && !contexts.current.busy) Object.assign(contexts.current, { failed: null, status: null });
    dialog?.remove();
    dialog = null;
  }

  return {
    render(snapshot, sessionId, workspacePath) {
      const context = contexts.contextFor(sessionId, workspacePath);
      if (context !== contexts.current) {
        // Comes before select(), since closeDialog() clears the failure of the context that is
        // still current.
        closeDialog();
        closePopover();
      }
      contexts.select(context, snapshot);
    },
    accept(snapshot) {
      if (snapshot) contexts.accept(snapshot);
    },
    refreshSession: (sessionId) => contexts.refreshSession(sessionId),
    renderManagement(active) {
      // Only the step from hidden to shown reads; rendering an open section again doesn't ask the
      // host.
      const becomesActive = active && !contexts.managementActive;
      contexts.managementActive = active;
      if (managementRoot) managementRoot.hidden = !active;
      if (becomesActive) void contexts.read(contexts.management);
      paint();
    },
    dispose() {
      // Stops painting first, so that an answer still under way can't redraw the button.
      contexts.dispose();
      closeDialog();
      closePopover();
      trigger.removeEventListener("click", togglePopover);
    },
  };
}
