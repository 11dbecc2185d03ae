/*
 * Checks which stored approvals isApprovalRequest accepts for session s1. One small valid approval
 * is the base: offering and fileApproval add a permission offer to it, and the table changes
 * mostly one detail per case, so that a refusal points at one rule. The table runs with POSIX path
 * rules, and a separate test covers the Windows ones.
 */
import { describe, expect, it } from "vitest";
import { isApprovalRequest } from "./approval-request.ts";

const approval = { sessionId: "s1", id: "a1", kind: "command", title: "", detail: "", permissionLabel: "" };

/**
 * Command and fingerprint equal those of commandPermission below. A case that changes one side
 * shows that an offer counts only when both agree.
 */
const commandResource = { kind: "command", command: "git add", fingerprint: "f1", workingDirectory: "/w" };
const commandPermission = {
  workspacePath: "/w",
  policyRevision: 1,
  command: "git add",
  commandFingerprint: "f1",
  allowSession: true,
};

/** A command approval that offers the option, changed as given. */
const offering = (option: object, permission: object = {}) => ({
  ...approval,
  commandPermission: { ...commandPermission, ...permission },
  permissionApproval: {
    revision: 0,
    reason: "uncertain_command",
    options: [{ id: "o1", resource: commandResource, scopes: ["task", "session"], canSave: false, ...option }],
  },
});

/** An approval to run the operation on the target, which offers access to the path. */
const fileApproval = (operation: string, target: string, access: string, path: string) => ({
  ...approval,
  kind: "file_access",
  filePermission: {
    globalSecurityRevision: 0,
    operations: [
      { toolCallId: "t1", operation, inputFingerprint: "f", targets: [{ path: target, canonicalPath: target }] },
    ],
  },
  permissionApproval: {
    revision: 0,
    reason: "sensitive_path",
    options: [
      { id: "o1", resource: { kind: "file", path, canonicalPath: path, access }, scopes: ["session"], canSave: true },
    ],
  },
});

const continuation = { prompt: "", previousAssistantContent: "", previousToolCalls: [] };
/**
 * Belongs to s1 like the approval itself. The case with s2 changes nothing else here, so it is
 * refused because the two session ids differ.
 */
const evidence = {
  schemaVersion: 1,
  sessionId: "s1",
  turnMessageId: "turn-1",
  workspaceResourceRef: "dir1",
  resources: [],
  observations: [],
  resultSets: [],
  selections: [],
  terminalEvidenceRefs: [],
  createdAt: "2026-01-01T00:00:00.000Z",
  updatedAt: "2026-01-01T00:00:00.000Z",
};
/**
 * Has no environment; two cases add one. A null value is accepted for a named variable, while a
 * name made of blanks is refused.
 */
const suggestion = {
  id: "git-status",
  label: "",
  command: "git status",
  executable: "git",
  args: ["status"],
  reason: "",
  permissionLevel: "safe",
};

describe("isApprovalRequest", () => {
  // The file cases follow from how a target is matched. Writing /w/a.txt is matched by its folder
  // /w and not by the file, while reading it is matched by the file and not by the folder. The
  // path /w//a.txt passes because it resolves to /w/a.txt.
  it.each<[string, unknown, boolean]>([
    ["the session's own approval", approval, true],
    ["another session's", { ...approval, sessionId: "s2" }, false],
    ["an unknown kind", { ...approval, kind: "delete_disk" }, false],
    ["a variable to clear", { ...approval, directSuggestion: { ...suggestion, environment: { PAGER: null } } }, true],
    ["a nameless variable", { ...approval, directSuggestion: { ...suggestion, environment: { "  ": "x" } } }, false],
    [
      "evidence of the session",
      { ...approval, providerContinuation: { ...continuation, evidenceSnapshot: evidence } },
      true,
    ],
    [
      "evidence of another session",
      { ...approval, providerContinuation: { ...continuation, evidenceSnapshot: { ...evidence, sessionId: "s2" } } },
      false,
    ],
    ["a command offer", offering({}), true],
    ["an offer with a member too many", offering({ note: "" }), false],
    ["an offer without scopes", offering({ scopes: [] }), false],
    ["a repeated scope", offering({ scopes: ["task", "task"] }), false],
    ["an unknown scope", offering({ scopes: ["global"] }), false],
    ["an offer for a command that must be asked each time", offering({}, { allowSession: false }), false],
    ["an offer for another command", offering({}, { commandFingerprint: "f2" }), false],
    ["a relative working directory", offering({ resource: { ...commandResource, workingDirectory: "w" } }), false],
    ["the folder of a written file", fileApproval("write_file", "/w/a.txt", "write_generated", "/w"), true],
    ["the written file itself", fileApproval("write_file", "/w/a.txt", "write_generated", "/w/a.txt"), false],
    ["the file that is read", fileApproval("read_file", "/w/a.txt", "read", "/w//a.txt"), true],
    ["the folder of a file that is read", fileApproval("read_file", "/w/a.txt", "read", "/w"), false],
    ["write access for a read", fileApproval("read_file", "/w/a.txt", "write_generated", "/w"), false],
    ["a path in other letters", fileApproval("read_file", "/w/a.txt", "read", "/W/a.txt"), false],
  ])("judges %s", (_, value, valid) => {
    // The platform is passed in, so that the paths are judged alike on whatever system the tests
    // run.
    expect(isApprovalRequest(value, "s1", "darwin")).toBe(valid);
  });

  it("ignores letter case and spare separators on Windows", () => {
    // Both spellings resolve and lower to c:\work\a.txt. With POSIX rules neither would even count
    // as an absolute path.
    const sameFile = fileApproval("read_file", "C:\\Work\\a.txt", "read", "c:\\work\\\\A.TXT");
    expect(isApprovalRequest(sameFile, "s1", "win32")).toBe(true);
  });
});
