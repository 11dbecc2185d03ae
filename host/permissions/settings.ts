// What the page reads and changes of the permissions. A change is on disk before it is answered, or it is undone.
import type {
  PermissionAccessSnapshot,
  PermissionAccessUpdate,
  WorkspaceCommandPermissionPolicy,
} from "../../shared/approvals/permission-access.ts";
import type { SecurityCenterSnapshot, SecurityCenterUpdate } from "../../shared/approvals/security-center.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { permissionOwner, permissionOwnerIfAny } from "./gate/permission-owner.ts";
import { validateScopedPermissionResource } from "./grants/wider-access.ts";
import { fileRulesOf } from "./security/file-rules.ts";
import { builtInFileAskRules } from "./security/path-rules.ts";

/** For a session without a workspace, as for none, the snapshot of all sessions. */
export function getPermissionAccess(host: CorvantaBackendHost, sessionId?: string | null): PermissionAccessSnapshot {
  return host.permissionAccess.snapshot(sessionId ? permissionOwnerIfAny(host, sessionId) : null);
}

export function updatePermissionAccess(
  host: CorvantaBackendHost,
  request: PermissionAccessUpdate,
): PermissionAccessSnapshot {
  host.permissionAccess.update(
    request,
    request?.sessionId ? permissionOwner(host, request.sessionId) : null,
    () => host.persist(),
    (resource, owner, definition) => validateScopedPermissionResource(host, resource, owner, definition),
  );
  return getPermissionAccess(host, request.sessionId);
}

export function getSecurityCenterSettings(host: CorvantaBackendHost): SecurityCenterSnapshot {
  return {
    ...host.securityCenterSettings.get(),
    builtInFileAskRules: [...builtInFileAskRules(), ...fileRulesOf(host).sensitive],
    legacyWorkspaceCommands: host.workspaceCommandPermissions.persisted(),
  };
}

export function updateSecurityCenterSettings(
  host: CorvantaBackendHost,
  request: SecurityCenterUpdate,
): SecurityCenterSnapshot {
  host.securityCenterSettings.update(request, () => host.persist());
  return getSecurityCenterSettings(host);
}

export function workspaceCommandPermissionsProjection(
  host: CorvantaBackendHost,
  workspacePath: string | null | undefined,
): WorkspaceCommandPermissionPolicy | null {
  try {
    return workspacePath ? host.workspaceCommandPermissions.get(workspacePath) : null;
  } catch {
    // A folder that is gone has no policy.
    return null;
  }
}
