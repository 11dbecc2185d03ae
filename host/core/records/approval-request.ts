/*
 * Decides whether an unknown value is an approval that belongs to the given session and offers no
 * more than it asks about. The schema settles the shape first; then the session ids are compared,
 * and each offered option is held against the file operations or the command of the same approval.
 * Path questions go through the rules of the given platform, so the answer doesn't depend on the
 * system that runs the check.
 */
import nodePath, { type PlatformPath } from "node:path";
import { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { PermissionOption, PermissionResource } from "../../../shared/approvals/permission-access.ts";
import { hostPlatform } from "../platform.ts";

type FileResource = Extract<PermissionResource, { kind: "file" }>;
type CommandResource = Extract<PermissionResource, { kind: "command" }>;

/** For an approval read back from disk or from a log: only one that passes may be acted on. */
export function isApprovalRequest(
  value: unknown,
  sessionId: string,
  platform: NodeJS.Platform = hostPlatform(),
): value is ApprovalRequest {
  const { success, data: approval } = ApprovalRequest.safeParse(value);
  if (!success || approval.sessionId !== sessionId) return false;
  const evidence = approval.providerContinuation?.evidenceSnapshot;
  // Evidence is optional, but when it is there it must name the same session as the approval
  // around it.
  return isApprovalPayload(approval, platform) && (!evidence || evidence.sessionId === sessionId);
}

/** No offered permission may reach beyond the action that the user is asked about. */
function isApprovalPayload(approval: ApprovalRequest, platform: NodeJS.Platform): boolean {
  const staysWithin = ({ resource }: PermissionOption) =>
    resource.kind === "file"
      ? isFileOfApproval(resource, approval, platform)
      : isCommandOfApproval(resource, approval, platform);
  // An approval that offers nothing passes, as does one with an empty list; a single option that
  // reaches too far refuses the whole approval.
  return approval.permissionApproval?.options.every(staysWithin) ?? true;
}

/**
 * An operation in neither list can't justify an offer, and a read can't justify write access.
 */
const operationsByAccess: Record<FileResource["access"], readonly string[]> = {
  read: ["read_file", "view_image", "glob_search", "grep_search"],
  write_generated: ["write_file", "edit_file"],
};

function isFileOfApproval(resource: FileResource, approval: ApprovalRequest, platform: NodeJS.Platform): boolean {
  const paths = pathsOf(platform);
  // Must come before the comparison: resolving a relative path would complete it with the current
  // directory of the process.
  if (!paths.isAbsolute(resource.path) || !paths.isAbsolute(resource.canonicalPath)) return false;
  // Write access is offered for the folder that receives the file, read access for the target itself.
  const offered = (target: string) => (resource.access === "read" ? target : paths.dirname(target));
  const isSame = (left: string, right: string) => comparable(left, platform) === comparable(right, platform);
  // One matching target is enough, but its path and its canonical path must both match. Without a
  // file permission the list is empty and the offer is refused.
  return (approval.filePermission?.operations ?? [])
    .filter(({ operation }) => operationsByAccess[resource.access].includes(operation))
    .flatMap(({ targets }) => targets)
    .some(
      (target) =>
        isSame(resource.path, offered(target.path)) && isSame(resource.canonicalPath, offered(target.canonicalPath)),
    );
}

function isCommandOfApproval(resource: CommandResource, approval: ApprovalRequest, platform: NodeJS.Platform): boolean {
  const permission = approval.commandPermission;
  return (
    pathsOf(platform).isAbsolute(resource.workingDirectory) &&
    permission?.allowSession === true &&
    permission.command === resource.command &&
    permission.commandFingerprint === resource.fingerprint
  );
}

function pathsOf(platform: NodeJS.Platform): PlatformPath {
  return platform === "win32" ? nodePath.win32 : nodePath.posix;
}

function comparable(path: string, platform: NodeJS.Platform): string {
  const resolved = pathsOf(platform).resolve(path);
  return platform === "win32" ? resolved.toLowerCase() : resolved;
}
