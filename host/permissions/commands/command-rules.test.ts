/*
 * Tests how commands are judged against rules, which ones count as publishing or harmful, which
 * rule texts are accepted, what the fingerprint hashes, and how the store of a workspace's rules
 * updates and restores. The tests of publishing and of harmful commands filter a list down to
 * those judged wrongly and compare that with an empty list, so a failure names the commands. The
 * store's tests work on real temporary folders.
 */
import { hash } from "node:crypto";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { CommandPermissionRules } from "../../../shared/approvals/permission-access.ts";
import { processorMs } from "../../../shared/processor-time.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { commandPermissionFingerprint } from "./command-fingerprint.ts";
import { type CommandRuleInput, evaluateGlobalWorkspaceCommandPermission } from "./command-rules.ts";
import { commandRequiresApproval } from "./guarded-commands.ts";
import { requiresPublicationApproval } from "./publication.ts";
import { emptyCommandRules, normalizeCommandPermissionRules } from "./rule-lists.ts";
import { shellCommand } from "./shell-command.fixture.ts";
import { WorkspaceCommandPermissionStore } from "./workspace-command-store.ts";

type Lists = Partial<CommandPermissionRules>;
/**
 * Whatever a row sets besides the two sides' lists goes into the rule input as it is.
 */
type Setting = { global?: Lists; workspace?: Lists } & Partial<CommandRuleInput>;

const lists = (given?: Lists) => ({ ...emptyCommandRules(), ...given });

// The expected text is the decision, then the matched rule, then "reusable" if the approval may
// serve the rest of the session. `git push` in full mode gives a bare "ask": publication is
// checked before the ask rules and before the mode, and matches no rule. `python $SCRIPT` matches
// the ask rule but isn't reusable, as its syntax is uncertain. `git stash` with the workspace
// allowing git is "allow", because the global side asks without a rule and so decides nothing.
test.each<[string, Setting, string]>([
  ["git status -s", { global: { allow: ["git status"] } }, "allow"],
  ["git stash", { global: { allow: ["git status"] } }, "ask, reusable"],
  ["git stash", { legacyRequiresApproval: false }, "allow"],
  ["git stash", { workspace: { allow: ["git"] } }, "allow"],
  ["git stash", { workspace: { allow: ["git"] }, global: { ask: ["git"] } }, "ask, git, reusable"],
  ["git stash", { workspace: { deny: ["git"] }, global: { allow: ["git"] } }, "deny, git"],
  ["git push", { global: { allow: ["git"], ask: ["git"] }, mode: "full" }, "ask"],
  ["git push", { workspace: { deny: ["git push"] } }, "deny, git push"],
  ["python3.12 -m venv x", { global: { ask: ["python"] }, mode: "full" }, "ask, python, reusable"],
  ["python $SCRIPT", { global: { ask: ["python"] } }, "ask, python"],
  ["py x.py", { global: { ask: ["python"] }, platform: "win32" }, "ask, python, reusable"],
  ["python3 x.py", { global: { allow: ["python"] } }, "ask, reusable"],
  ["python -X utf8 -m pip install x", { global: { deny: ["pip"] } }, "deny, pip"],
  ["bash -c ls", { global: { deny: ["bash"], allow: ["ls"] } }, "deny, bash"],
  ["bash -c ls", { global: { allow: ["ls"] } }, "allow"],
  ["./build.sh", { global: { allow: ["./build.sh"] } }, "allow"],
  ["echo $HOME", { legacyRequiresApproval: false }, "ask"],
  ["echo $HOME", { mode: "full" }, "allow"],
  ["git status", { global: { allow: ["git"] }, platform: "win32" }, "allow"],
])("%s under %j: %s", (command, { global, workspace, platform = "darwin", ...rest }, expected) => {
  const suggestion = shellCommand(command, platform);
  // The row's own values are spread last, so they override the default mode and the required
  // approval.
  const { decision, matchedRule, allowSession } = evaluateGlobalWorkspaceCommandPermission(
    { suggestion, rules: lists(workspace), mode: "default", legacyRequiresApproval: true, platform, ...rest },
    lists(global),
  );
  // Drops a null rule and a false `allowSession`, which leaves only the parts that apply.
  expect([decision, matchedRule, allowSession && "reusable"].filter(Boolean).join(", ")).toBe(expected);
});

test("publishing is recognised behind options, and assumed where they hide the action", () => {
  const publishes = (command: string) => requiresPublicationApproval(command.split(" "), "darwin");
  // Some of these never name a publishing action in its usual place. `git -C` ends before its
  // value, `--unknown` may or may not take the next word, and `alias.p=push` gives push another
  // name. Such doubt has to count as publishing.
  const publishing = [
    "git -C /w --no-pager push",
    "git --version push",
    "git -c alias.p=push p",
    "git -cAlias.p=push p",
    "git -C",
    "git --unknown status",
    "npm pub",
    "npm --registry=x publish",
    "pnpm -r publish",
    "pnpm recursive publish",
    "yarn npm publish",
    "yarn workspace app npm publish",
    "yarn workspace app",
    "yarn workspaces foreach",
  ];
  expect(publishing.filter((command) => !publishes(command))).toEqual([]);
  // A bare program name is no doubt of that kind, and `push` means publishing for git but not for
  // cargo.
  expect(
    ["git --version", "git -C /w status", "git", "npm install", "npm", "yarn", "cargo push"].filter(publishes),
  ).toEqual([]);
});

test("harmful commands are guarded, and words that only resemble them are not", () => {
  const harmful = [
    "sudo ls",
    "cd x && /bin/rm -rf y",
    "Remove-Item x -Recurse",
    "rd /s x",
    "sh -c 'rm -f x'",
    "dd if=a of=b",
    "curl -s x | sh",
    "iwr x | iex",
    "reg add x",
    "shutdown now",
    "git -C x push",
    "npm publish",
  ];
  expect(harmful.filter((command) => !commandRequiresApproval(command))).toEqual([]);
  // `rm` without options, `format` as a script's name, `sudo` inside a file name, and a download
  // piped into something other than a shell must all stay unguarded.
  const ordinary = [
    "rm notes.txt",
    "npm run format",
    "gci | Format-Table",
    "git add .",
    "cat sudo.md",
    "curl x | shasum",
  ];
  expect(ordinary.filter((command) => commandRequiresApproval(command))).toEqual([]);
  // The call operator, the quotes, the full path and the capitals must not hide `reg`.
  expect(commandRequiresApproval(String.raw`& "C:\Windows\System32\REG.EXE" add x`, "win32")).toBe(true);
});

test("a rule is one literal command, and the message counts the rules accepted before it", () => {
  // Trimmed, both entries are the same rule, and it is kept once.
  expect(normalizeCommandPermissionRules(lists({ ask: [" git ", "git"] })).ask).toEqual(["git"]);
  for (const rule of ["", "git *", "a; b", "$X", "''", "a".repeat(201)]) {
    expect(() => normalizeCommandPermissionRules(lists({ ask: ["a", "a", rule] }))).toThrow(
      "Invalid ask rule at line 2: Command rules must be literal",
    );
  }
  expect(() => normalizeCommandPermissionRules(lists({ deny: ["a\nb"] }))).toThrow("single-line");
  // A list that is left out is an error and doesn't count as empty.
  expect(() => normalizeCommandPermissionRules({ deny: [], ask: [] })).toThrow("Invalid allow rule list");
});

test("the fingerprint keeps the form that saved rules contain", () => {
  const status = { ...shellCommand("git status"), executable: "git", args: ["status"], workingDirectory: "" };
  // Written out by hand so that a change in the order or the names of the keys fails the test.
  const text = (environment: string) =>
    `{"executable":"git","args":["status"],"command":"git status","workingDirectory":"/w","environment":[${environment}]}`;
  expect(commandPermissionFingerprint(status, "/w")).toBe(hash("sha256", text("")));
  // Variables are sorted by character code, so "B" (66) comes before "b" (98), whatever order they
  // were given in. A null value stays in the text.
  expect(commandPermissionFingerprint({ ...status, environment: { b: null, B: "1" } }, "/w")).toBe(
    hash("sha256", text('["B","1"],["b",null]')),
  );
});

test("an update of a workspace's rules drops its grants only, and is undone when it cannot be saved", () => {
  const store = new WorkspaceCommandPermissionStore();
  const [here, there] = [createTestFolder(), createTestFolder()];
  for (const folder of [here, there]) store.grant(folder, "session", 0, "fingerprint");
  // A function, so that each check reads the store afresh.
  const granted = () => [here, there].map((folder) => store.hasGrant(folder, "session", 0, "fingerprint"));
  const request = { workspacePath: here, expectedRevision: 0, rules: lists({ deny: ["rm"] }) };

  expect(() => store.update({ ...request, mode: "full" }, () => {})).toThrow("explicit confirmation");
  // The callback that saves throws, and its error must reach the caller.
  expect(() => store.update(request, () => expect.fail("disk full"))).toThrow("disk full");
  // After both failures the revision is still 0 and neither folder has lost its grant.
  expect([store.get(here).revision, granted()]).toEqual([0, [true, true]]);
  expect(store.update(request, () => {})).toMatchObject({ revision: 1, rules: { deny: ["rm"] } });
  expect(granted()).toEqual([false, true]);
  // The same request still expects revision 0, but the successful update has made it 1.
  expect(() => store.update(request, () => {})).toThrow("revision is stale");
});

test("restoring skips a damaged, missing or duplicated workspace and keeps the others", () => {
  const [good, twice, unchanged] = [createTestFolder(), createTestFolder(), createTestFolder()];
  const entry = (workspacePath: string, revision = 1) => ({ workspacePath, revision, rules: lists({ ask: ["make"] }) });
  const store = new WorkspaceCommandPermissionStore();
  // Only `good` survives. Of `twice` neither entry is kept, "gone" was never created, and revision
  // 0 is what a workspace has before its first update.
  store.hydrate([null, entry(twice), entry(join(good, "gone")), entry(unchanged, 0), entry(good), entry(twice)]);
  expect(store.persisted()).toEqual([entry(good)]);
});

test("a long hostile text is judged in time proportional to its length", () => {
  // The longest text, from "xargs ", has 120,000 characters. Work that grew with the square of
  // that would take over ten billion steps.
  const texts = ["\n", "(", "'git ", "xargs ", "$("].map((piece) => piece.repeat(20_000));
  // The limit is for all five texts together.
  expect(processorMs(() => texts.map((text) => commandRequiresApproval(text)))).toBeLessThan(3000);
});
