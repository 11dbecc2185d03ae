// What a piece of work touches in a workspace, and whether two pieces would get in each other's way.
import { posix, win32 } from "node:path";
import { isText } from "../../../shared/rules.ts";

export interface ResourceLeaseRequest {
  workspacePath: string;
  /** Absolute, or relative to the workspace. */
  ownedPaths: readonly string[];
  /** "unknown" may touch anything in the workspace. */
  access: "read" | "write" | "unknown";
}

/** A granted request, its paths in canonical form. */
export interface ResourceLease extends ResourceLeaseRequest {
  jobId: string;
}

/** What a filesystem action plan tells about the paths that it touches. */
export interface LeasedActionPlan {
  kind: string;
  readOnly?: boolean;
  sourcePath?: unknown;
  destinationPath?: unknown;
}

/** A model call reads the workspace, but owns nothing in it. */
export function resourceLeaseForProviderCall(workspacePath: string): ResourceLeaseRequest {
  return { workspacePath, ownedPaths: [], access: "read" };
}

export function resourceLeaseForActionPlan(workspacePath: string, plan: LeasedActionPlan): ResourceLeaseRequest {
  if (plan.kind === "shell") {
    return plan.readOnly
      ? resourceLeaseForProviderCall(workspacePath)
      : { workspacePath, ownedPaths: [], access: "unknown" };
  }
  const hasSource = plan.kind.startsWith("copy_") || plan.kind.startsWith("move_");
  const touched = hasSource ? [plan.sourcePath, plan.destinationPath] : [plan.destinationPath];
  const ownedPaths = touched.filter(isText).map((path) => canonicalPath(workspacePath, path));
  return { workspacePath, ownedPaths, access: "write" };
}

export function conflicts(left: ResourceLeaseRequest, right: ResourceLeaseRequest): boolean {
  if (canonicalPath(left.workspacePath, ".") !== canonicalPath(right.workspacePath, ".")) return false;
  if (left.access === "read" && right.access === "read") return false;
  if (left.access === "unknown" || right.access === "unknown") return true;
  return left.ownedPaths.some((leftPath) =>
    right.ownedPaths.some((rightPath) =>
      overlaps(canonicalPath(left.workspacePath, leftPath), canonicalPath(right.workspacePath, rightPath)),
    ),
  );
}

/** True when the absolute paths are one, or one lies inside the other. */
export function overlaps(left: string, right: string): boolean {
  const rules = rulesOf(left, right);
  const [first, second] = [left, right]
    .map((path) => resolved(rules, path))
    .map((path) => (path.endsWith(rules.sep) ? path : path + rules.sep)) as [string, string];
  return first.startsWith(second) || second.startsWith(first);
}

/** The path in the one spelling that comparisons use, by the rules of its own platform and not of the running one. */
export function canonicalPath(workspacePath: string, path: string): string {
  return resolved(rulesOf(workspacePath, path), workspacePath, path);
}

function rulesOf(...paths: string[]) {
  return paths.some((path) => /^[a-z]:[\\/]|\\/i.test(path)) ? win32 : posix;
}

function resolved(rules: typeof posix, ...paths: string[]): string {
  const path = rules.resolve(...paths);
  return rules === win32 ? path.toLowerCase() : path;
}
