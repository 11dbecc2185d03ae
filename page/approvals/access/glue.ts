/*
 * Ties the access controls to the running page. The button, the section for the list and the
 * controls are created on import, but the button enters the composer and updates arrive only once
 * the start function has run. From then on responses hand their permission data to the controls,
 * and the render step passes them the current session and workspace.
 */
import { el } from "../../shell/elements.ts";
import { joinRender } from "../../shell/render.ts";
import { activeWorkspacePath } from "../../shell/selectors.ts";
import { responseReceived } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { isWelcomeSession } from "../../shell/threads/new-thread.ts";
import { refreshPermissionPolicy } from "../card/permission-sync.ts";
import { createPermissionAccessControls } from "./access-controls.ts";

const trigger = Object.assign(document.createElement("button"), {
  id: "composer-permission-button",
  type: "button",
  className: "button quiet small",
});

/** The list of grants, which the settings place in the Security Center. */
export const accessManagement = Object.assign(document.createElement("section"), { className: "access-management" });

export const accessControls = createPermissionAccessControls({
  trigger,
  managementRoot: accessManagement,
  getAccess: () => corvantaApi.getPermissionAccess(),
  updateAccess: (request) => corvantaApi.updatePermissionAccess(request),
  onPolicyChange() {
    // The policy matters here only to an approval that is waiting, so without one nothing is
    // refreshed.
    if (state.pendingApproval) void refreshPermissionPolicy();
  },
});

export function startAccessControls(): void {
  el.composerAccess.append(trigger);
  responseReceived.on(({ permissionAccess }) => accessControls.accept(permissionAccess));
  joinRender("composerAccess", () => {
    // The welcome session counts as no session, so the controls get null for it.
    const sessionId = state.session && !isWelcomeSession(state.session) ? state.session.id : null;
    accessControls.render(null, sessionId, activeWorkspacePath());
  });
}
