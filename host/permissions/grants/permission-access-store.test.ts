/*
 * Exercises the access store against real folders and links on disk, and at the end the check for
 * routine tasks. Every test gets a fresh store, folder and owner, on which the small helpers issue
 * grants, send updates and probe who is permitted what. The revision is asserted along with the
 * grants, since a change has to raise it and a refused one must not.
 */
import { mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type {
  PermissionAccessUpdate,
  PermissionOwner,
  PermissionScope,
} from "../../../shared/approvals/permission-access.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";
import { PermissionAccessStore } from "./permission-access-store.ts";
import { isRoutineLocalTask } from "./routine-local-task.ts";

let store: PermissionAccessStore;
let folder: string;
let owner: PermissionOwner;

beforeEach(() => {
  store = new PermissionAccessStore();
  folder = createTestFolder();
  owner = { sessionId: "session", workspacePath: folder, taskId: "task" };
});

/**
 * Serves as the persisting step and as the validator wherever neither should object.
 */
const nothing = () => {};
const reading = (path: string) =>
  ({ kind: "file", path, canonicalPath: canonicalSecurityPath(path), access: "read" }) as const;
const issue = (scope: PermissionScope, path = folder) => store.issue(owner, reading(path), scope, "approval", nothing);
/**
 * Sends the current revision unless `change` brings its own, which wins because it is spread last;
 * the stale case below relies on that. The owner is null, so grants are found whatever their
 * session.
 */
const update = (change: object, validate = nothing, persist = nothing) =>
  store.update({ expectedRevision: store.revision, ...change } as PermissionAccessUpdate, null, persist, validate);

/** For the same task, another task, another session and another workspace. */
const reach = () =>
  [{}, { taskId: "next" }, { sessionId: "other" }, { workspacePath: "/other" }].map((change) =>
    store.permits({ ...owner, ...change }, reading(join(folder, "a.txt"))),
  );

// The booleans follow the order in `reach`: the same task, another task, another session, another
// workspace. The grant is for the folder and the probe for a file in it, so each true also shows
// that a folder covers its content.
test.each<[PermissionScope, boolean[]]>([
  ["task", [true, false, false, false]],
  ["session", [true, true, false, false]],
  ["workspace", [true, true, true, false]],
])("a grant for the %s reaches that far", (scope, expected) => {
  issue(scope);
  expect(reach()).toEqual(expected);
  // Reading doesn't include writing, even for the very folder that was granted.
  expect(store.permits(owner, { ...reading(folder), access: "write_generated" })).toBe(false);
});

test("grants end with their task or session, and only a dropped grant moves the revision", () => {
  for (const scope of ["task", "session", "workspace"] as const) issue(scope);
  const remaining = () => [store.revision, ...store.snapshot(null).grants.map(({ scope }) => scope)];
  // The other task holds no grants, so the revision stays at the 3 that came from issuing three.
  // The next two calls drop one grant each and lead to 4 and 5.
  store.completeTask("session", "other");
  expect(remaining()).toEqual([3, "task", "session", "workspace"]);
  store.completeTask("session", "task");
  expect(remaining()).toEqual([4, "session", "workspace"]);
  store.closeSession("session");
  expect(remaining()).toEqual([5, "workspace"]);
});

test("a saved rule and the mode survive a restart, a grant does not", () => {
  // The grant is issued while the argument is built, before `update` reads the revision, so the
  // request isn't stale. Grant, rule and mode together make the revision 3 that is expected after
  // the restart.
  update({ action: "save_rule", grantId: issue("session").id, scope: "global", confirm: true });
  update({ action: "set_mode", scope: "global", mode: "auto", confirm: true });
  // The trip through JSON makes sure that the state is rebuilt from plain data and not from
  // objects still shared with the store.
  store.hydrate(JSON.parse(JSON.stringify(store.persisted())));
  expect(store.snapshot(null)).toMatchObject({ revision: 3, globalMode: "auto", grants: [] });
  // Even the other workspace is permitted, which no grant achieves: this is the global rule at
  // work.
  expect(reach()).toEqual([true, true, true, true]);
});

test("a link that was moved permits nothing any more, and voids what was stored", { tags: "posix" }, () => {
  const [link, target] = [join(folder, "link"), join(folder, "target")];
  mkdirSync(target);
  symlinkSync(target, link);
  store.save(owner, reading(link), "workspace", nothing);
  rmSync(link);
  // The path of the rule now leads to the parent folder, while its stored canonical path still
  // names `target`. The rule must not go on permitting the old target.
  symlinkSync(folder, link);
  expect(store.permits(owner, reading(target))).toBe(false);
  store.hydrate(store.persisted());
  // The single rule that no longer holds voids the whole stored state, so even the revision is
  // back at 0.
  expect(store.snapshot(null)).toMatchObject({ revision: 0, savedRules: [] });
});

test("a refused or unsaved change leaves everything as it was", () => {
  const expand = { action: "expand", grantId: issue("session").id, confirm: true };
  const before = store.snapshot(null);
  const refuse = () => expect.fail("refused");
  expect(() => update({ ...expand, confirm: false })).toThrow("requires explicit confirmation");
  expect(() => update({ ...expand, ruleId: "x" })).toThrow("Invalid permission update.");
  expect(() => update({ ...expand, expectedRevision: 0 })).toThrow("Permission revision is stale.");
  expect(() => update({ action: "set_mode", scope: "global", mode: "auto" })).toThrow("requires explicit confirmation");
  expect(() => update(expand, refuse)).toThrow("refused");
  // Here the validator agrees and persisting throws, when the wider grant has already been worked
  // out. The store has to return to the state before it.
  expect(() => update(expand, nothing, refuse)).toThrow("refused");
  expect(store.snapshot(null)).toEqual(before);
  // The grant is still there to be expanded, and then reaches the other session but not the other
  // workspace.
  update(expand);
  expect(reach()).toEqual([true, true, true, false]);
});

test("a task may replace only a file that it wrote and nobody changed", () => {
  const path = join(folder, "out.txt");
  const isSafe = (taskId = "task") => store.generatedTargetIsSafe({ ...owner, taskId }, path);
  // Nothing exists at the path yet, so there is nothing to overwrite and no receipt is needed.
  expect(isSafe()).toBe(true);
  writeFileSync(path, "one");
  // The file holds "one", so this leaves no receipt and the file still counts as somebody else's.
  store.recordGenerated(owner, path, "two");
  expect(isSafe()).toBe(false);
  store.recordGenerated(owner, path, "one");
  expect([isSafe(), isSafe("next")]).toEqual([true, false]);
  // "own" is as long as "one", so the size can't tell them apart and the digest has to.
  writeFileSync(path, "own");
  expect(isSafe()).toBe(false);
});

const article = (articleId: string) => ({ proposalId: "p", articleId, targetPath: "t" });

// A commit needs a message that isn't blank and no editable text. The last `kb_write` row differs
// from the one before it only by its batch, so the articles in there have to be judged as well.
test.each<[object, boolean]>([
  [{ kind: "commit", commitMessage: "Fix" }, true],
  [{ kind: "commit", commitMessage: " " }, false],
  [{ kind: "commit", commitMessage: "Fix", editableText: "Review me" }, false],
  [{ kind: "kb_write", knowledgeBase: article("notes") }, true],
  [
    { kind: "kb_write", knowledgeBase: { ...article("notes"), batch: [article("50_Meetings/20250101-standup")] } },
    false,
  ],
  [{ kind: "command" }, false],
])("%j is routine: %s", (approval, expected) => {
  expect(isRoutineLocalTask(approval as ApprovalRequest)).toBe(expected);
});
