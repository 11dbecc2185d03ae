/*
 * Runs two tables against the lease rules: which pairs of requests get in each other's way, and
 * which request an action plan turns into. Paths are judged by the form they are written in, so
 * the Windows rows give the same answers on every platform.
 */
import { expect, test } from "vitest";
import { conflicts, type ResourceLeaseRequest, resourceLeaseForActionPlan } from "./resource-leases.ts";

const lease = (workspacePath: string, access: ResourceLeaseRequest["access"], ...ownedPaths: string[]) => ({
  workspacePath,
  access,
  ownedPaths,
});

// A separator is added before prefixes are compared: "src" becomes "/w/src/", which begins
// "/w/src/a.ts/" but not "/w/src-old/a/". The workspace is compared first, so even "unknown"
// doesn't reach into another one.
test.each([
  ["a folder and a file inside it", lease("/w", "write", "src"), lease("/w/", "write", "/w/src/a.ts"), true],
  ["a folder and one whose name begins alike", lease("/w", "write", "src"), lease("/w", "write", "src-old/a"), false],
  ["names that differ in case", lease("/w", "write", "src/A"), lease("/w", "write", "src/a"), false],
  ["the root and anything", lease("/w", "write", "/"), lease("/w", "write", "a"), true],
  ["a folder reached by a detour", lease("/w", "write", "src/../lib"), lease("/w", "read", "lib/a"), true],
  ["Windows names that differ in case", lease("C:\\W", "write", "Src"), lease("c:/w", "write", "C:/w/src/a.ts"), true],
  ["Windows folders that begin alike", lease("C:\\w", "write", "src"), lease("C:\\w", "write", "src2"), false],
  ["two drives", lease("C:\\w", "write", "D:\\a"), lease("C:\\w", "write", "E:\\a"), false],
  [
    "a path on a network share and its short form",
    lease("\\\\nas\\w", "write", "src/a.ts"),
    lease("\\\\nas\\w", "write", "\\\\nas\\w\\src"),
    true,
  ],
  ["two model calls", lease("/w", "read"), lease("/w", "read"), false],
  ["a model call and a write", lease("/w", "read"), lease("/w", "write", "a"), false],
  ["a model call and work of unknown reach", lease("/w", "read"), lease("/w", "unknown"), true],
  ["work in two workspaces", lease("/w", "unknown"), lease("/v", "unknown"), false],
])("tells whether %s conflict", (_, left, right, expected) => {
  // Asked both ways round, since the answer must not depend on which work came first.
  expect([conflicts(left, right), conflicts(right, left)]).toEqual([expected, expected]);
});

// Only copies and moves own their source too; the edit leaves "a" out. A plan without a usable
// path still asks for "write", but owns nothing.
test.each([
  [{ kind: "shell", readOnly: true }, lease("/w", "read")],
  [{ kind: "shell" }, lease("/w", "unknown")],
  [{ kind: "move_file", sourcePath: "a", destinationPath: "/b" }, lease("/w", "write", "/w/a", "/b")],
  [{ kind: "edit_file", sourcePath: "a", destinationPath: "b" }, lease("/w", "write", "/w/b")],
  [{ kind: "write_file" }, lease("/w", "write")],
])("leases what the plan %j touches", (plan, expected) => {
  expect(resourceLeaseForActionPlan("/w", plan)).toEqual(expected);
});
