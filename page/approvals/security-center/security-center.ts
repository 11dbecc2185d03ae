import { render } from "lit-html";
import { type SecurityCenterServices, SecurityCenterState } from "./security-state.ts";
import { securityCenterView } from "./security-view.ts";

export interface SecurityCenterOptions extends SecurityCenterServices {
  /** Is told when the list of categories comes or goes. */
  onHubShown?(shown: boolean): void;
}

export interface SecurityCenterControls {
  /** Each time that the page comes into view, the rules are read again. */
  render(visible: boolean): void;
  dispose(): void;
}

/** The settings page on which the user edits the global rules for commands, files and the network. */
export function createSecurityCenterControls(
  root: HTMLElement,
  options: SecurityCenterOptions,
): SecurityCenterControls {
  const state = new SecurityCenterState(options, paint);
  let shown = false;
  let disposed = false;

  function paint(focus?: string): void {
    if (disposed) return;
    root.ariaBusy = String(state.activity !== null);
    render(securityCenterView({ state, paint }), root);
    options.onHubShown?.(shown && state.page === "hub");
    if (focus) root.querySelector<HTMLElement>(focus)?.focus();
  }

  return {
    render(visible) {
      if (disposed || (!visible && !shown)) return;
      const appears = visible && !shown;
      shown = visible;
      paint();
      if (appears) void state.read();
    },
    dispose() {
      disposed = true;
    },
  };
}
