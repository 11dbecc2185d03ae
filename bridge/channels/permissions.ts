/*
 * Declares the requests by which the page reads and changes permission access and the security
 * center settings. An update answers with the same snapshot type as the matching read, so its
 * answer can replace what the page holds.
 */
import type { PermissionAccessSnapshot, PermissionAccessUpdate } from "../../shared/approvals/permission-access.ts";
import type { SecurityCenterSnapshot, SecurityCenterUpdate } from "../../shared/approvals/security-center.ts";
import { request } from "../members.ts";

/**
 * The session id may be left out or null, and a handler has to accept both.
 */
export const permissionMembers = {
  getPermissionAccess: request<[sessionId?: string | null], PermissionAccessSnapshot>("permission-access:get"),
  updatePermissionAccess: request<[update: PermissionAccessUpdate], PermissionAccessSnapshot>(
    "permission-access:update",
  ),
  getSecurityCenterSettings: request<[], SecurityCenterSnapshot>("permission-access:get-security-center-settings"),
  updateSecurityCenterSettings: request<[update: SecurityCenterUpdate], SecurityCenterSnapshot>(
    "permission-access:update-security-center-settings",
  ),
};
