import type { PermissionAccessSnapshot } from "../../../shared/approvals/permission-access.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** What a session may do without asking; without a session, what holds for all of them. */
export function permissionAccessOf(
  host: CorvantaBackendHost,
  owner: { sessionId: string; workspacePath: string } | null,
): PermissionAccessSnapshot {
  return host.permissionAccess?.snapshot(owner) ?? nothingAllowed;
}

const nothingAllowed: PermissionAccessSnapshot = {
  revision: 0,
  sessionId: null,
  workspacePath: null,
  globalMode: "default",
  sessionMode: "default",
  workspaceMode: "default",
  effectiveMode: "default",
  sessionModeInherited: false,
  grants: [],
  savedRules: [],
};
