/*
 * Ties the permission stores to the host: they are created with its state, three of them are saved
 * to and restored from the document, and a session's command permissions and access end with the
 * session. The ticket map takes no part in saving; it holds an entry only as long as its approval
 * object lives. The host's own methods answer the permission channel, and the provider service
 * gets its network policy from here.
 */
import { permissionMembers } from "../../../bridge/channels/permissions.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Subject } from "../../subject.ts";
import { WorkspaceCommandPermissionStore } from "../commands/workspace-command-store.ts";
import { PermissionAccessStore } from "../grants/permission-access-store.ts";
import { SecurityCenterStore } from "../security/security-center-store.ts";
import * as operations from "./operations.ts";

export interface PermissionState {
  readonly securityCenterSettings: SecurityCenterStore;
  readonly workspaceCommandPermissions: WorkspaceCommandPermissionStore;
  readonly permissionAccess: PermissionAccessStore;
  /** The tickets that grants authorised and no answer did, with the revision of the grants that they rest on. */
  readonly scopedFileAuthorityRevisions: WeakMap<ApprovalRequest, number>;
}

export const permissions: Subject<PermissionState, typeof operations> = {
  operations,
  createState: () => ({
    securityCenterSettings: new SecurityCenterStore(),
    workspaceCommandPermissions: new WorkspaceCommandPermissionStore(),
    permissionAccess: new PermissionAccessStore(),
    scopedFileAuthorityRevisions: new WeakMap(),
  }),
  // The two stores end a session by different methods, so each is wrapped in an object whose
  // `delete` takes the session id.
  bySession: (host) => [
    { delete: (sessionId) => host.workspaceCommandPermissions.revokeSession(sessionId) },
    { delete: (sessionId) => host.permissionAccess.closeSession(sessionId) },
  ],
  save: {
    workspaceCommandPermissions: (host) => host.workspaceCommandPermissions.persisted(),
    securityCenterSettings: (host) => host.securityCenterSettings.get(),
    permissionAccess: (host) => host.permissionAccess.persisted(),
  },
  // The three names read here are those written by `save`. If one were renamed on one side only,
  // its store would be hydrated with undefined.
  restore(host, { document }) {
    host.workspaceCommandPermissions.hydrate(document.workspaceCommandPermissions);
    host.securityCenterSettings.hydrate(document.securityCenterSettings);
    host.permissionAccess.hydrate(document.permissionAccess);
  },
  start: {
    others(host) {
      // A function rather than a value, so that each call reads the settings of that moment. A
      // copy taken at the start would miss later updates.
      host.providerService.webSecurityPolicy = () => host.securityCenterSettings.get().network;
    },
  },
  answer(door, host) {
    const { getPermissionAccess, updatePermissionAccess, getSecurityCenterSettings, updateSecurityCenterSettings } =
      host;
    door.answer(permissionMembers, {
      getPermissionAccess,
      updatePermissionAccess,
      getSecurityCenterSettings,
      updateSecurityCenterSettings,
    });
  },
};
