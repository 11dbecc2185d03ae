/*
 * Runs whole turns through a host whose model gives scripted replies, and checks what the host put
 * into the requests to that model. Each test starts a host of its own, hands `ask` a prompt with
 * the replies in order, and then reads the newest request. Actions that need consent are followed
 * by `decide`. Where a restart is tested, `saved` is awaited before it, so that the later turn is
 * compared with what was stored.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { calling, startScriptedHost } from "../agent/turn/scripted-host.fixture.ts";

test("the second prompt carries the first with its calls and results in order, also after a restart", async () => {
  const thread = await startScriptedHost({ files: { "a.txt": "Apples" } });
  // Has to be a function, because every prompt adds requests: each call looks at the newest one.
  const told = () => thread.requests().at(-1)?.turns ?? [];
  await thread.ask("What is in a.txt?", calling("read_file", { path: "a.txt" }), { text: "Fruit." });
  await thread.ask("Which?", { text: "Apples." });
  const before = told();
  // Only the last five turns are compared, so whatever the host places ahead of the first prompt
  // is free to change. That prompt is matched by a part of its text, as the host may add to it.
  expect(before.slice(-5)).toMatchObject([
    { role: "user", text: expect.stringContaining("What is in a.txt?") },
    { kind: "call", name: "read_file" },
    { kind: "result", text: expect.stringContaining("Apples") },
    { role: "assistant", text: "Fruit." },
    { role: "user", text: "Which?" },
  ]);

  await thread.host.saved();
  await thread.restart();
  await thread.ask("Sure?", { text: "Yes." });
  // The third prompt adds two turns, the answer "Apples." and the question "Sure?". Without them
  // the list must equal the earlier one exactly, including what precedes the first prompt.
  expect(told().slice(0, -2)).toEqual(before);
});

test("the workspace's documents reach the model, and a confirmed memory comes back in another thread", async () => {
  const thread = await startScriptedHost({ files: { "CLAUDE.md": "Use tabs.", "MEMORY.md": "We ship on Fridays." } });
  const { host, sessionId, workspace } = thread;
  const told = () => JSON.stringify(thread.requests().at(-1)?.turns);
  async function askInNewThread() {
    // A new session in the same workspace shares no conversation with the first, so a memory found
    // there must have come by way of the workspace.
    const { id } = host.createSessionDraft(workspace);
    await host.enqueuePrompt({
      sessionId: id,
      mutationId: `${Math.random()}`,
      prompt: "Write the setup.",
      attachments: [],
    });
    // Without this wait the newest request could still be one from before this prompt.
    await host.inferenceScheduler.waitForIdle();
    return told();
  }

  const proposal = { key: "database", value: "sqlite", title: "Storage", summary: "Our choice" };
  await thread.ask("Remember our choice", calling("propose_memory", proposal), { text: "Please confirm." });
  // JSON writes line breaks as escapes, so the text is one line and `.*` can reach from one
  // document to the other. The pattern also fixes their order: rules before memories.
  expect(told()).toMatch(/Use tabs\..*We ship on Fridays\./);
  // Checked before the confirmation, so that the same question afterwards shows that the
  // confirmation made the difference.
  expect(await askInNewThread()).not.toContain("sqlite");

  const [candidate] = host.getBootstrapData(sessionId).semanticMemoryCandidates;
  await host.confirmSemanticMemoryCandidate({ sessionId, receiptId: candidate?.receiptId ?? "" });
  expect(await askInNewThread()).toContain("- database: sqlite (Our choice)");
});

test("all files of a thread are named to it, and none of the host's own", async () => {
  const thread = await startScriptedHost();
  const paths = Array.from({ length: 12 }, (_, index) => `${index}.md`);
  const calls = paths.map((path) => calling("write_file", { path, content: "Hello" }));
  // `tee` sends the 9999 lines both to n.csv and to the command's own output. The file is named
  // only inside the command, not in a `path` argument.
  calls.push(calling("run_command", { operation: "command", command: "seq 1 9999 | tee n.csv" }));
  for (const call of calls) {
    await thread.ask("Go on", call, { text: "Done." });
    await thread.decide("approve");
  }
  await thread.ask("What is there?", { text: "Files." });
  await thread.host.saved();
  await thread.restart({ atSamePath: true });
  await thread.ask("Read it", calling("read_file", { path: "0.md" }), { text: "Hello." });
  // Calls are blanked, so a path can't be found merely because it stood in the arguments of a
  // call.
  const told = (thread.requests().at(-1)?.turns ?? []).map((turn) => (turn.kind === "call" ? "" : turn.text)).join();
  // The greedy start skips to the last state block, the current one. Without any block `state` is
  // empty, `match` gives null and the comparison fails.
  const [, state = ""] = /.*<session_state>(.*?)<\/session_state>/s.exec(told) ?? [];
  // Thirteen lines in the order of writing, 0.md to 11.md and then n.csv. One more line that
  // begins with "- " would fail the test.
  expect(state.match(/^- .*$/gm)).toEqual([...paths, "n.csv"].map((path) => `- ${join(thread.workspace, path)}`));
});

test("of a page that the user has edited, the model hears which version they see", async () => {
  const thread = await startScriptedHost();
  await thread.ask("A page", calling("write_file", { path: "tea.html", content: "<h1>Tea</h1>" }), { text: "Done." });
  await thread.decide("approve");
  const sourceHtmlPath = join(thread.workspace, "tea.html");
  const { editableHtmlPath } = await thread.host.saveHtmlStudioEdit({ sourceHtmlPath, html: "<h1>Green tea</h1>" });
  // The prompt names no file, so the path expected below can only come from the host.
  await thread.ask("Make it blue", { text: "Done." });
  expect(JSON.stringify(thread.requests().at(-1)?.turns)).toContain(`sees ${editableHtmlPath} in its place`);
});

test("a command leaves no credential in its receipt, and its file is remembered after a restart", async () => {
  const thread = await startScriptedHost();
  // The key stands in the command and, through `echo` and `tee`, in its output as well, so a
  // receipt could pick it up from either.
  const command = "echo OPENAI_API_KEY=sk-live-123 | tee out.csv";
  await thread.ask("Export the settings", calling("run_command", { operation: "command", command }), { text: "Done." });
  await thread.decide("approve");
  const receipts = thread.host.workspaceMemory.list();
  // Shows that there are receipts at all; an empty list would pass the next check without proving
  // anything.
  expect(receipts.map(({ kind }) => kind)).toContain("artifact");
  expect(JSON.stringify(receipts)).not.toContain("sk-live-123");

  await thread.host.saved();
  await thread.restart();
  await thread.ask("How long is the last csv?", { text: "One line." });
  const told = JSON.stringify(thread.requests().at(-1)?.turns);
  expect(told).toContain(`Referenced CSV artifact: ${join(thread.workspace, "out.csv")}`);
  expect(told).toMatch(/Artifacts produced in this session:.*out\.csv/);
  // The model gets the path of the file, but none of the host's internal identifiers or its folder
  // for outputs.
  expect(told).not.toMatch(/receipt-|approval_id|command-outputs/);
});

test("a read under a wrong folder is answered with the right one, and the answer lists what was read", async () => {
  const thread = await startScriptedHost({ files: { "docs/report.md": "Sales rose." } });
  const at = (path: string) => join(thread.workspace, path);
  await thread.ask(
    "How are sales?",
    calling("grep_search", { pattern: "Sales" }),
    calling("read_file", { path: "wrong/report.md" }),
    calling("read_file", { path: "docs/report.md" }),
    { text: `I would put it into ${at("new/report.md")}.` },
  );
  // Three calls give three results, so the last but one belongs to the read under "wrong". It
  // names the path in "docs" before the script's third call goes there.
  expect(thread.toolResults().at(-2)).toContain(`"path": "${at("docs/report.md")}"`);
  // A path that doesn't exist yet stays in the answer just as the model wrote it.
  expect(thread.answer()).toBe(`I would put it into ${at("new/report.md")}.`);
  expect(thread.session().messages.at(-1)?.blocks).toContainEqual(
    expect.objectContaining({ path: at("docs/report.md"), label: "Actually read" }),
  );
});
