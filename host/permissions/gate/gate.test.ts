// @module-tag posix
import { rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { isApprovalRequest } from "../../core/records/approval-request.ts";
import { retainedOutputFolder } from "../../core/session-log/session-log-names.ts";
import { sessionEventRoot } from "../../sessions/state/session-events.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { shellCommand } from "../commands/shell-command.fixture.ts";
import { commandApprovalTicketContext, fileApprovalTicketContext } from "./call-contexts.ts";
import { boundCommandNeedsApproval } from "./commands/bound-command.ts";
import { type Gate, openGate, toolCall } from "./gate.fixture.ts";

/**
 * The host adds the permission parts by the rules in force at the moment of the call, so a test
 * has to set its rules before it stages anything. The members come last and may replace defaults
 * such as the kind.
 */
function staged({ host, session }: Gate, members: Partial<ApprovalRequest>): ApprovalRequest {
  const texts = { title: "", detail: "", permissionLabel: "" };
  const approval = { id: "approval", sessionId: session.id, kind: "command" as const, turnMessageId: "turn", ...texts };
  return host.withCurrentPermissions({ ...approval, ...members }, session);
}

const commandApproval = (gate: Gate, command: string) => staged(gate, { directSuggestion: shellCommand(command) });

/**
 * Ties the approval to the call in two ways: by its operation, and by the call itself with its id
 * as the one previous tool call. A call that yields no operation makes this throw.
 */
function fileApproval(gate: Gate, call: ToolCallUse): ApprovalRequest {
  const operations = [gate.host.fileOperation(call, gate.workspace)!.operation];
  return staged(gate, {
    kind: "file_access",
    filePermission: { globalSecurityRevision: gate.host.securityCenterSettings.revision, operations },
    providerContinuation: { prompt: "", previousAssistantContent: "", previousToolCalls: [call] },
  });
}

/**
 * Picks the first option that the approval offers, so it throws for one that offers none.
 */
function allowForSession({ host, session }: Gate, approval: ApprovalRequest): ApprovalRequest {
  const optionId = approval.permissionApproval!.options[0]!.id;
  return host.grantFromApproval(approval, session, { permissionChoice: { optionId, scope: "session" } });
}

/**
 * Called without paths it still saves the rules. Tests use that to bring about a change of the
 * rules that names no file or command.
 */
const askFirst = (gate: Gate, ...ask: string[]) => gate.setRules({ files: { allow: [], ask } });

test("a command allowed for the session asks once, in that thread, until a rule denies it", () => {
  const gate = openGate();
  const { host, session } = gate;
  const decide = (command: string, thread = session) => host.commandPermission(thread, shellCommand(command))?.decision;
  const approval = commandApproval(gate, "make");
  expect(isApprovalRequest(approval, session.id)).toBe(true);

  expect(host.commandApprovalIsCurrent(allowForSession(gate, approval), session)).toBe(true);
  const other = addTestSession(host, "other", gate.workspace);
  // The grant is exact: make install isn't covered by make, and neither is make in another thread
  // of the same workspace.
  expect([decide("make"), decide("make install"), decide("make", other)]).toEqual(["allow", "ask", "ask"]);
  // The rule comes after the grant and wins over it, so the decision goes from allow to deny and
  // not back to ask.
  gate.setRules({ commands: { deny: ["make"], ask: [], allow: [] } });
  expect(decide("make")).toBe("deny");
});

test("the plain session choice ends with any change of the rules", () => {
  const gate = openGate();
  const decide = () => gate.host.commandPermission(gate.session, shellCommand("make"))?.decision;
  // Gives only a scope and no option, unlike allowForSession. Such a choice is bound to the rules
  // as they stood, so even a change to the file rules, which say nothing of make, brings the
  // question back.
  gate.host.grantFromApproval(commandApproval(gate, "make"), gate.session, { scope: "session" });
  expect(decide()).toBe("allow");
  askFirst(gate);
  expect(decide()).toBe("ask");
});

test.each(["git push", "rm -rf build", "echo $HOME"])("%s is approved one run at a time", (command) => {
  const gate = openGate();
  const approval = commandApproval(gate, command);
  expect(approval).toMatchObject({ commandPermission: { allowSession: false }, permissionApproval: { options: [] } });
  // Two attempts to get a lasting grant all the same. The plain choice is accepted but leaves the
  // command at ask, and an option that the approval never offered is refused with an error.
  gate.host.grantFromApproval(approval, gate.session, { scope: "session" });
  const permissionChoice = { optionId: "command", scope: "session" } as const;
  expect(() => gate.host.grantFromApproval(approval, gate.session, { permissionChoice })).toThrow("unavailable");
  expect(gate.host.commandPermission(gate.session, shellCommand(command))?.decision).toBe("ask");
});

test("a ticket is good for one run of its own command under the rules of its answer", () => {
  const gate = openGate();
  const { host, session } = gate;
  const approval = commandApproval(gate, "make");
  const ticket = host.commandApprovalTicket(approval, session)!;
  // Holds the given ticket as the current one during the check. By default that is the ticket for
  // make, asked about make.
  const isValid = (held = ticket, command = "make") =>
    commandApprovalTicketContext.run(held, () => host.validCommandApprovalTicket(session, shellCommand(command)));
  // In this order: its own command, another command under the same ticket, and its own command
  // with a ticket that is already used up.
  expect([isValid(), isValid(ticket, "make clean"), isValid({ ...ticket, consumed: true })]).toEqual([
    true,
    false,
    false,
  ]);

  const rules = { deny: [], ask: ["cargo"], allow: [] };
  // The new rule is about cargo, yet the ticket for make ends too, because a ticket is bound to
  // the rules as a whole and not only to those that match its command.
  host.workspaceCommandPermissions.update({ workspacePath: gate.workspace, expectedRevision: 0, rules }, () => {});
  expect([isValid(), host.commandApprovalIsCurrent(approval, session)]).toEqual([false, false]);
});

test("the card shows what really starts when that is not the command's text", () => {
  const gate = openGate();
  // The text says ls, but the executable and its arguments would start git. The user has to see
  // the latter, with the arguments in quotes, to know what the approval is for.
  const directSuggestion = { ...shellCommand("ls"), executable: "git", args: ["-C", "/w", "add"] };
  expect(staged(gate, { directSuggestion }).commandPermission?.command).toBe('git "-C" "/w" "add"');
});

test("a model's command is judged by the rules even when it claims to be an action of the host", () => {
  const { host, session } = openGate();
  const native = { ...shellCommand("x"), executable: "__quenvara_host__", args: ["inspect-image"] };
  // Null means that no permission is needed, as the call counts as an action of the host. The two
  // lines below change one thing each, first the id to that of a model's command, then the
  // arguments to ones that aren't such an action, and both are asked about.
  expect(host.commandPermission(session, native)).toBeNull();
  expect(host.commandPermission(session, { ...native, id: "tool-run-command-1" })?.decision).toBe("ask");
  expect(host.commandPermission(session, { ...native, args: ["other"] })?.decision).toBe("ask");
});

test("binding an interpreter keeps an approval, adding an argument does not", () => {
  const { host, session } = openGate();
  const unbound = { ...shellCommand("python a.py"), executable: "python", args: ["a.py"] };
  // Compares the command before and after python was replaced by the managed interpreter, each
  // with the decision that the host gives for it.
  const needsApproval = (args: string[], approved = true) => {
    const bound = { ...unbound, executable: "/managed/bin/python3", args };
    const [before, after] = [unbound, bound].map((suggestion) => host.commandPermission(session, suggestion)!);
    return boundCommandNeedsApproval(unbound, before!, bound, after!, approved);
  };
  // In the first case only the executable changed, so the approval carries over. In the second
  // nobody approved -x, and in the third there was no approval to carry over.
  expect([needsApproval(["a.py"]), needsApproval(["a.py", "-x"]), needsApproval(["a.py"], false)]).toEqual([
    false,
    true,
    true,
  ]);
});

test("a file approval lets exactly its call through, in its own thread, while its target stays what it was", {
  tags: "posix",
}, () => {
  const gate = openGate();
  const { host, context } = gate;
  askFirst(gate, "~/private/");
  // The path goes through a link: links/out/diary.txt is really private/diary.txt in the home
  // folder, which the ask rule covers.
  const call = toolCall("read_file", { path: "links/out/diary.txt" });
  const approval = fileApproval(gate, call);
  // Thread and approval both reach the policy through contexts. The parameters let the lines below
  // change the call or the thread while the approval stays the same.
  const run = (asked = call, sessionId = "thread") =>
    executionContext.run(sessionId, () =>
      fileApprovalTicketContext.run(approval, () => host.fileCallPolicy(asked, context)),
    );

  const ownOutputs = retainedOutputFolder(sessionEventRoot(host), "thread");
  // The approved path is listed as it was asked for, through the link. The folder with the
  // thread's own retained outputs is open besides, without an approval.
  expect(run().fileAccessPaths).toEqual([join(gate.workspace, "links/out/diary.txt"), ownOutputs]);
  // The same path under another id is another call, so the approval doesn't cover it.
  expect(() => run({ ...call, id: "again" })).toThrow("requires approval");
  expect(() => run(call, "other")).toThrow("requires approval");
  // Swaps the link after the approval. The call's text stays links/out/diary.txt but now leads
  // into .ssh, so an approval compared by text alone would open a folder that the user never saw.
  rmSync(join(gate.workspace, "links/out"));
  symlinkSync(join(gate.home, ".ssh"), join(gate.workspace, "links/out"));
  expect(host.filePermissionIsCurrent(approval)).toBe(false);
  expect(() => run()).toThrow("requires approval");
});

test("an ask rule holds under full access and yields to a grant; a sensitive path gets no grant", () => {
  const gate = openGate();
  askFirst(gate, "~/project/src/");
  gate.allowFullAccess();
  const call = toolCall("read_file", { path: "src/a.txt" });
  const read = () => gate.inSession(() => gate.host.fileCallPolicy(call, gate.context));
  // Full access is already on here, so the refusal can only come from the ask rule.
  expect(read).toThrow("requires approval");
  allowForSession(gate, fileApproval(gate, call));
  expect(read).not.toThrow();
  // The key file can still be put before the user, but without an option there is nothing that
  // could be granted for longer.
  expect(fileApproval(gate, toolCall("read_file", { path: "../.ssh/id_rsa" })).permissionApproval).toMatchObject({
    reason: "sensitive_path",
    options: [],
  });
});

test("a write grant covers new files in its folder, and only full access replaces the user's own", () => {
  const gate = openGate();
  const mayWrite = (folder: string, filename: string) => {
    const file = { destinationDirectory: join(gate.workspace, folder), filename, content: "x", contentKind: "text" };
    return gate.host.generatedPlanAllowed(gate.session, { type: "write_file", ...file }, "turn");
  };
  // Three probes: a new file in src, the existing file there, and a new file in the workspace
  // itself.
  const reach = () => [mayWrite("src", "new.txt"), mayWrite("src", "a.txt"), mayWrite(".", "new.txt")];
  expect(reach()).toEqual([false, false, false]);
  // The grant is given for b.txt, which doesn't exist, and the checks below show how far it
  // reaches beyond that name.
  const approval = fileApproval(gate, toolCall("write_file", { path: "src/b.txt", content: "x" }));
  expect(isApprovalRequest(approval, "thread")).toBe(true);
  allowForSession(gate, approval);
  // Only the new file in src is covered. The existing a.txt holds text of the user's, and the
  // workspace folder lies above the one that was granted.
  expect(reach()).toEqual([true, false, false]);
  gate.allowFullAccess();
  // Full access opens all three, but links/keys leads into .ssh, which stays closed even then.
  expect([...reach(), mayWrite("links/keys", "authorized_keys")]).toEqual([true, true, true, false]);
});

test("the approval being carried out covers the same operation under a new call id", () => {
  const gate = openGate();
  const { host, session } = gate;
  const call = toolCall("read_file", { path: "src/a.txt" });
  host.approvalContinuationsBySession.set(session.id, fileApproval(gate, call));
  const isCovered = (path: string) =>
    host.continuationCoversFileOperation(
      session,
      host.fileOperation(toolCall("read_file", { path }, "new"), gate.workspace)!,
    );
  // Both spellings of the path mean the same file, and the approved call had another id, so it is
  // the operation that counts here. Another file isn't covered.
  expect([isCovered("./src/a.txt"), isCovered("secret.txt")]).toEqual([true, false]);
  // Saves rules without naming a path, which is enough to end the cover.
  askFirst(gate);
  expect(isCovered("src/a.txt")).toBe(false);
});

test("rules, mode and saved access come back after a restart, and a deleted thread's grants go", () => {
  const gate = openGate();
  const { host } = gate;
  allowForSession(gate, commandApproval(gate, "make"));
  const { revision, grants } = host.getPermissionAccess("thread");
  const save = { action: "save_rule", grantId: grants[0]!.id, scope: "workspace", confirm: true } as const;
  host.updatePermissionAccess({ ...save, expectedRevision: revision });
  gate.setRules({ commands: { deny: ["make"], ask: [], allow: [] } });
  // The first save raised the revision by one. Passing the new number makes sure that the refusal
  // is due to the deny rule for make and not to an outdated revision.
  expect(() => host.updatePermissionAccess({ ...save, expectedRevision: revision + 1 })).toThrow(
    "cannot receive saved",
  );
  gate.allowFullAccess();

  // Opens the same storage with a second host, so whatever it knows was read back. The rules were
  // changed once, hence revision 1.
  const restarted = createTestHost(gate.storage);
  expect(restarted.getSecurityCenterSettings()).toMatchObject({ revision: 1, commands: { deny: ["make"] } });
  expect(restarted.getPermissionAccess()).toMatchObject({
    globalMode: "auto",
    grants: [],
    savedRules: [{ resource: { command: "make" } }],
  });
  // This is the first host again, where the session grant for make was given. It has to go with
  // its thread.
  host.deleteSession({ sessionId: "thread" });
  expect(host.getPermissionAccess().grants).toEqual([]);
});

test("the network rules reach the web tools as soon as they are saved", async () => {
  const gate = openGate();
  gate.setRules({ network: { blockAll: true, allow: [], deny: [] } });
  // The expected message shows that the rule stopped the request; a mere failure to connect would
  // give another error.
  await expect(gate.host.providerService.fetchWeb("http://127.0.0.1:9/")).rejects.toThrow("Security Center blocked");
});
