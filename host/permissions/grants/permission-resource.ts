/*
 * Decides whether a resource is still what its record says, and whether one that was granted
 * covers one that is requested. Both rest on the same check, which resolves the path again and
 * compares it with the canonical path on record, so a grant stops counting once its path leads
 * elsewhere.
 */
import { isDeepStrictEqual } from "node:util";
import { PermissionResource } from "../../../shared/approvals/permission-access.ts";
import { isRecord } from "../../../shared/rules.ts";
import { canonicalSecurityPath, isAtOrBeneath } from "../security/canonical-path.ts";

/** Returns a copy of a resource whose paths still stand for what they did, or throws. */
export function validatedResource(value: unknown): PermissionResource {
  if (!isRecord(value)) throw new Error("Invalid permission resource.");
  const resource = PermissionResource.safeParse(value).data;
  if (!resource || !isIntact(resource)) throw new Error("Invalid or changed permission resource.");
  return resource;
}

/**
 * Commands must be equal in every field. A file grant also reaches downwards: one on /a covers
 * /a/b, if the access is the same.
 */
export function resourceCovers(granted: PermissionResource, requested: PermissionResource): boolean {
  if (granted.kind === "command" || requested.kind === "command") return isDeepStrictEqual(granted, requested);
  return (
    granted.access === requested.access &&
    isAtOrBeneath(requested.canonicalPath, granted.canonicalPath) &&
    isIntact(granted)
  );
}

function isIntact(resource: PermissionResource): boolean {
  if (resource.kind === "file") return canonicalSecurityPath(resource.path) === resource.canonicalPath;
  const { fingerprint, workingDirectory } = resource;
  return /^[0-9a-f]{64}$/.test(fingerprint) && canonicalSecurityPath(workingDirectory) === workingDirectory;
}
