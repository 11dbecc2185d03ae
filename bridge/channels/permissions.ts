import { plannedRequests } from "../members.ts";

export const permissionMembers = plannedRequests("permission-access", [
  "getPermissionAccess",
  "updatePermissionAccess",
  "getSecurityCenterSettings",
  "updateSecurityCenterSettings",
]);
