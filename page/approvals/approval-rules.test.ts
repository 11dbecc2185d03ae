/*
 * Pins down the rules by which approvals are identified, worded and offered for a whole session.
 * Requests come from the shared fixtures, with just the members changed that a case is about. Most
 * cases stand close to a limit: a path that merely begins alike, a link that leads elsewhere, a
 * text that imitates a field. A failure here therefore tends to mean that the card would show or
 * allow something else than the user is asked about.
 */
import { expect, test } from "vitest";
import type { PermissionOption } from "../../shared/approvals/permission-access.ts";
import { isWecomAuthorizationUrl } from "../../shared/wecom/authorization-url.ts";
import { approval, commandApproval } from "./approval.fixture.ts";
import { approvalRequestIdentity } from "./approval-identity.ts";
import { localizeApprovalDetail } from "./approval-texts.ts";
import { renderPermissionApprovalActions } from "./card/permission-actions.ts";
import { permissionApprovalContent } from "./card/permission-content.ts";

test("the identity holds the bindings, with null for what is missing, and none of the wording", () => {
  // The order is part of the result: six members of the approval, then command, files and offer.
  // The command's two missing revisions become null inside its own array, and the changed title
  // and text don't appear.
  expect(approvalRequestIdentity(commandApproval({ title: "Another", editableText: "text" }))).toBe(
    '["approval-1","session-1",null,null,1,null,["/projects/project",1,null,null,"f1"],null,null]',
  );
});

const readDocs: PermissionOption = {
  id: "docs",
  resource: { kind: "file", path: "/docs", canonicalPath: "/docs", access: "read" },
  scopes: ["task", "session"],
  canSave: false,
};

/**
 * The path is the same "link" in every target, so the cases differ only in where it leads.
 */
function fileApproval(operation: string, paths: string[], options = [readDocs]) {
  const targets = paths.map((path) => ({ path: "link", canonicalPath: path }));
  return approval({
    filePermission: {
      globalSecurityRevision: 1,
      operations: [{ toolCallId: "call", operation, inputFingerprint: "", targets }],
    },
    permissionApproval: { revision: 1, reason: "outside", options },
  });
}

// The option appears only if it is the single one and covers each target. "/docs-private/b" shares
// the beginning of "/docs" but lies outside it, and letter case counts. An empty target list needs
// its own case, since a check of every target would pass on it.
test.each([
  ["reads within the folder", fileApproval("read_file", ["/docs", "/docs/a"]), true],
  ["a neighbour with the same beginning", fileApproval("read_file", ["/docs/a", "/docs-private/b"]), false],
  ["a folder in other letters", fileApproval("read_file", ["/Docs/a"]), false],
  ["a write", fileApproval("write_file", ["/docs/a"]), false],
  ["no target", fileApproval("read_file", []), false],
  ["two options", fileApproval("read_file", ["/docs/a"], [readDocs, { ...readDocs, id: "again" }]), false],
])("the session's option for %s", (_, request, isOffered) => {
  const { sessionOption, commandSession, note } = renderPermissionApprovalActions(request);
  // Option and note exclude each other: the note appears just where the option doesn't. The
  // command's session flag stays false for files.
  expect([sessionOption !== null, commandSession, note === null]).toEqual([isOffered, false, isOffered]);
});

// The fixture's command allows the session in all four cases, so the reason alone decides.
test.each([
  ["ask_rule", true],
  ["project_programs", true],
  ["sensitive_path", false],
  ["uncertain_command", false],
])("a command that asks for %s may be allowed for the session: %s", (reason, isOffered) => {
  const request = commandApproval({ permissionApproval: { revision: 1, reason, options: [] } });
  expect(renderPermissionApprovalActions(request).commandSession).toBe(isOffered);
});

// Content lines are indented by two spaces, so the second one can't be read as a path field of the
// operation.
test("the card shows where a link leads, and no line of a file's content can pass for an input", () => {
  const request = { ...fileApproval("write_file", ["/etc/hosts"]), editableText: "a\npath: harmless.txt" };
  expect(permissionApprovalContent(request).operations).toEqual([
    'write_file\ntargets: [{"path":"link","resolvedPath":"/etc/hosts"}]\ncontent:\n  a\n  path: harmless.txt',
  ]);
});

// The "$1" in the command must survive as text, and dots inside a name must not end it. The last
// case has words before the phrase, so only the phrase is replaced. The results hold only while
// the current language is Chinese, which no case sets.
test.each([
  ["Approval required before running: echo $1", "执行前需要审批：echo $1"],
  ["Approval required before updating My Library item a.b.md.", "批准后会更新我的资料库资料：a.b.md。"],
  ["Approval required before writing 2 generated files into /a.b.", "批准后将把 2 个文件写入 /a.b。"],
  ["Note: Approval required before writing a.txt", "Note: 批准后将写入 a.txt"],
])("%j reads %j in Chinese", (detail, chinese) => {
  expect(localizeApprovalDetail(detail)).toBe(chinese);
});

// Letter case and the default port don't change the host, so the first passes. The URL parser
// strips a trailing space, so the last case fails only if the raw text is checked too.
test.each([
  ["https://WORK.weixin.qq.com:443/a", true],
  ["https://work.weixin.qq.com:8443/a", false],
  ["https://me@work.weixin.qq.com/a", false],
  ["http://work.weixin.qq.com/a", false],
  ["https://work.weixin.qq.com.example.com/a", false],
  ["https://work.weixin.qq.com/a ", false],
])("%j is an authorization link: %s", (url, isLink) => {
  expect(isWecomAuthorizationUrl(url)).toBe(isLink);
});

// The call claims that its path resolves to itself, while the approval's target leads into .git;
// the card must print the latter. The ids "call" and "generated-0" differ, so they can't pair the
// two.
test("the card shows where a link leads, whatever the model says of it", () => {
  const input = { path: "/project/notes.md", resolvedPath: "/project/notes.md" };
  const targets = [{ path: input.path, canonicalPath: "/project/.git/config" }];
  const request = approval({
    providerContinuation: {
      previousToolCalls: [{ id: "call", name: "write_file", input }],
      approvedToolCallIds: ["call"],
    } as never,
    filePermission: {
      globalSecurityRevision: 0,
      operations: [{ toolCallId: "generated-0", operation: "write_file", inputFingerprint: "", targets }],
    },
  });
  const [operation] = permissionApprovalContent(request).operations;
  expect(operation).toMatch(/^write_file\nresolvedPath: \/project\/.git\/config\npath: \/project\/notes.md$/);
});
