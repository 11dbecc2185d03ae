/*
 * These tests follow a proposed fact from its validation through confirmation or refusal to
 * recall, saving and restart. Some drive WorkspaceMemoryRecall alone, and others go through a test
 * host, where a second host opened on the same storage root shows what was really saved. Receipts
 * of command runs stand beside the candidates to test ranking, conflicts and the reading of files.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { buildStructuredReceiptFromSettlement } from "../receipts/receipt-builders.ts";
import { artifact, runOf } from "../receipts/run.fixture.ts";
import { declineSemanticMemoryCandidate, forgetWorkspaceMemory } from "./confirmation.ts";
import { buildSemanticMemoryCandidate } from "./proposal.ts";
import { WorkspaceMemoryRecall } from "./recall.ts";
import { terms } from "./selection.ts";

const workspacePath = "/app";
const proposal = { key: "database", value: "sqlite", title: "数据库选型", summary: "Chosen" };

/**
 * The receipt id comes from the owner, not from the proposal. Two calls with the same `toolUseId`
 * therefore give the same id, and a test that needs two receipts must pass different ones.
 */
function candidateOf(changes: object = {}, toolUseId = "call") {
  const turn = { operationId: "operation", turnMessageId: `turn-${toolUseId}`, createdAt: "2026-01-01T00:00:00.000Z" };
  return buildSemanticMemoryCandidate(
    { ...proposal, ...changes },
    { sessionId: "a", workspacePath, toolUseId, ...turn },
  );
}

// Each row breaks one rule. The newline sits inside the value because trimming would remove it at
// the ends, 161 is one above the title's limit, and the mixed case shows that reserved keys are
// compared in lower case.
test.each([
  [{ extra: "x" }, "proposal contains unsupported fields"],
  [{ value: 1 }, "value must be a string"],
  [{ value: " " }, "value must not be empty"],
  [{ value: "a\nb" }, "value must not contain control characters"],
  [{ title: "x".repeat(161) }, "title exceeds its maximum length"],
  [{ key: "Skill_ID" }, "proposal key is reserved for Host metadata"],
])("a proposal with %j is refused", (changes, message) => {
  expect(() => candidateOf(changes)).toThrow(message);
});

test("a fact counts once it is confirmed, in its own workspace, until another contradicts it", () => {
  const [first, second] = [candidateOf(), candidateOf({ value: "postgres" }, "later")];
  const memory = new WorkspaceMemoryRecall({ receipts: [first, second] });
  const recall = (prompt: string, request = {}) => memory.buildPacketSync({ workspacePath, prompt, ...request });
  expect(recall("database").receipts).toEqual([]);

  memory.confirmCandidate(first.receiptId);
  // The prompt shares no Latin word with the fact. It matches through a Chinese word that also
  // stands in the title.
  expect(recall("我们用什么数据库").facts).toContain("database: sqlite");
  // Terms of one character are dropped, although this one occurs in the title.
  expect(recall("库").facts).toEqual([]);
  expect(recall("database", { workspacePath: "/other" }).facts).toEqual([]);

  // Confirming directly on the memory removes no older fact, unlike confirming through the host,
  // so sqlite and postgres now contradict each other.
  memory.confirmCandidate(second.receiptId);
  expect(recall("database").userNotice).toBe("Confirmation required for conflicting fact: database");
  // Allowing the conflict only drops the question to the user. The conflict is still reported, and
  // neither value becomes a fact.
  const allowed = recall("database", { allowConflictingMemory: true });
  expect(allowed).toMatchObject({ requiresConfirmation: false, conflict: { key: "database" } });
  expect(allowed.facts.filter((fact) => fact.startsWith("database"))).toEqual([]);
});

test("the receipts of many commands neither conflict nor crowd out what the user confirmed", () => {
  // Thirty runs exceed the default limit of 20 receipts, and they finish a month after the
  // candidate was made. Only the higher rank of a confirmed receipt brings it to the front.
  const runs = Array.from({ length: 30 }, (_, index) =>
    runOf({ executionId: `run-${index}`, commandId: `database-${index}`, finishedAt: "2026-02-01T00:00:00.000Z" }),
  );
  const receipts = runs.map((record) =>
    buildStructuredReceiptFromSettlement({ sessionId: "a", workspacePath, record }),
  );
  const memory = new WorkspaceMemoryRecall({ receipts: [...receipts, candidateOf()] });
  // Building the candidate again gives the same id, so this confirms the one already held.
  memory.confirmCandidate(candidateOf().receiptId);
  const { facts, conflict } = memory.selectReceipts({ workspacePath, prompt: "database" });
  expect([facts[0], conflict]).toEqual(["database: sqlite", null]);
});

test("recall reads whole text files of the workspace that need no approval, and only while the network is off", async () => {
  const [root, outside] = [createTestFolder(), createTestFolder()];
  // With 1000 characters to spend, a.md takes 800 and b.md no longer fits into the remaining 200,
  // but d.md does. The other files are small enough to fit, so their absence has to come from the
  // approval rule, the zero byte or the place outside the workspace.
  const files = { "a.md": "a".repeat(800), "b.md": "b".repeat(300), ".env": "KEY=1", "c.bin": "\0", "d.md": "d" };
  for (const [name, content] of Object.entries(files)) writeFileSync(join(root, name), content);
  writeFileSync(join(outside, "e.md"), "e");
  const paths = [...Object.keys(files).map((name) => join(root, name)), join(outside, "e.md")];
  const record = runOf({ artifacts: paths.map((path) => artifact(path)) });
  const host = createTestHost();
  const { workspaceMemory, securityCenterSettings } = host;
  const expectedRevision = securityCenterSettings.get().revision;
  host.updateSecurityCenterSettings({ expectedRevision, files: { allow: [], ask: [join(root, ".env")] } });
  workspaceMemory.append(buildStructuredReceiptFromSettlement({ sessionId: "a", workspacePath: root, record }));

  const request = {
    workspacePath: root,
    prompt: "build",
    maxArtifactChars: 1000,
    needArtifact: true,
    allowFullArtifact: true,
  };
  const { artifacts } = await workspaceMemory.buildPacket({ ...request, noNetwork: true });
  expect(artifacts.map(({ content }) => content?.length)).toEqual([800, 1]);
  expect((await workspaceMemory.buildPacket(request)).artifacts).toEqual([]);
  // Without the network switched off, the synchronous packet still names the file but carries no
  // content, whereas the asynchronous one above leaves it out.
  expect(workspaceMemory.buildPacketSync(request).artifacts[0]).toEqual({
    path: paths[0],
    content: null,
    injected: false,
  });
});

test("only its own thread confirms a candidate, and only when that can be saved", async () => {
  const host = createTestHost();
  // Both threads share the workspace, so the refusal for "b" rests on the session id alone.
  for (const id of ["a", "b"]) addTestSession(host, id, workspacePath);
  const { receiptId } = candidateOf();
  host.workspaceMemory.append(candidateOf());
  const confirm = async (sessionId: string) =>
    (await host.confirmSemanticMemoryCandidate({ sessionId, receiptId })).status;

  expect(await confirm("b")).toBe("not_found");
  vi.spyOn(host, "saved").mockRejectedValueOnce(new Error("disk full"));
  await expect(confirm("a")).rejects.toThrow("disk full");
  // The first confirmation succeeds only because the failed save turned the receipt back into a
  // candidate. The second finds it already confirmed.
  expect([await confirm("a"), await confirm("a")]).toEqual(["confirmed", "not_candidate"]);
  expect(createTestHost(host.storageRoot).workspaceMemory.list()).toMatchObject([{ semanticCandidate: false }]);
});

test("a declined candidate and the memories of a removed project are gone, also after a restart", async () => {
  const host = createTestHost();
  addTestSession(host, "a", workspacePath);
  // It needs a workspace and an id of its own to show that forgetting one project spares the
  // others.
  const kept = { ...candidateOf({}, "elsewhere"), workspacePath: createTestFolder(), receiptId: "kept" };
  const [declined, confirmed] = [candidateOf(), candidateOf({ key: "port" }, "other")];
  for (const receipt of [declined, confirmed, kept]) host.workspaceMemory.append(receipt);
  const request = ({ receiptId }: { receiptId: string }) => ({ sessionId: "a", receiptId });
  await host.confirmSemanticMemoryCandidate(request(confirmed));
  await declineSemanticMemoryCandidate(host, request(declined));
  // Declining a confirmed receipt must change nothing.
  await declineSemanticMemoryCandidate(host, request(confirmed));
  // A new host on the same storage sees only what was saved, as after a restart.
  const remembered = () =>
    createTestHost(host.storageRoot)
      .workspaceMemory.list()
      .map(({ receiptId }) => receiptId);
  expect(remembered()).toEqual([confirmed.receiptId, "kept"]);
  await forgetWorkspaceMemory(host, workspacePath);
  expect(remembered()).toEqual(["kept"]);
});

test("a fact that the user confirms takes the place of what they confirmed before, once it is saved", async () => {
  const host = createTestHost();
  addTestSession(host, "a", workspacePath);
  // The first and third share the key "database", so the third should replace the first and leave
  // the port alone.
  const candidates = [
    candidateOf(),
    candidateOf({ key: "port", value: "80" }, "other"),
    candidateOf({ value: "postgres" }, "later"),
  ];
  const recalled = () => host.workspaceMemory.selectReceipts({ workspacePath, prompt: "database port" });
  for (const candidate of candidates) host.workspaceMemory.append(candidate);
  const confirm = ({ receiptId }: { receiptId: string }) =>
    host.confirmSemanticMemoryCandidate({ sessionId: "a", receiptId });
  await confirm(candidates[0]!);
  await confirm(candidates[1]!);

  // Only the postgres candidate is still open. It lists the facts of the sqlite receipt it would
  // replace, including the host's own, but not the port.
  const [shown] = host.getBootstrapData("a").semanticMemoryCandidates;
  expect(shown?.replacedFacts).toMatchObject([{ value: "sqlite" }, { key: "turn_message_id" }]);

  vi.spyOn(host, "saved").mockRejectedValueOnce(new Error("disk full"));
  await expect(confirm(candidates[2]!)).rejects.toThrow("disk full");
  // After the failed save the old value must be recalled again, not the new one or a conflict.
  expect(recalled().facts).toEqual(expect.arrayContaining(["database: sqlite", "port: 80"]));
  await confirm(candidates[2]!);
  expect(recalled()).toMatchObject({
    conflict: null,
    facts: expect.arrayContaining(["database: postgres", "port: 80"]),
  });
});

test("a prompt of megabytes is read where the user writes, before and behind the pasted text", () => {
  // The pasted part alone has 3.5 million characters. The words to find stand at both ends of it.
  const wanted = terms(`Answer the invoice: ${"pasted ".repeat(500_000)} 关于预算`);
  expect(wanted).toEqual(expect.arrayContaining(["invoice", "pasted", "预算"]));
});
