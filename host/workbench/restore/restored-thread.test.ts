/*
 * Runs scripted conversations, spoils the thread's log or the saved document, restarts, and looks
 * at what the model is told next. The scripted gateway records each request, so the last one shows
 * the history that the restored thread really uses. Most of the tests keep their prompts and
 * answers to single words, which lets them be picked out of a request and compared in order. A
 * save comes before each spoiling, so that the files are complete when they are changed.
 */
import { readFileSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { calling, onePixel, startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";

type Thread = Awaited<ReturnType<typeof startScriptedHost>>;

/** The one-word prompts and answers in the model's last request. */
function toldLines({ requests }: Thread) {
  const { turns } = requests().at(-1)!;
  const told = turns.flatMap((turn) => (turn.kind === "message" ? turn.text : []));
  // Takes whole lines of one word that end in a question mark or a full stop: "First?" counts,
  // "What is this?" doesn't. With no such line the result is null, which fails the comparison.
  return told.join("\n").match(/^\w+[?.]$/gm);
}

// Each function gives the byte offset at which the log ends. A search finds the first occurrence,
// so the cut falls inside the line that holds the word and leaves that line torn.
test.each<[string, (log: Buffer) => number]>([
  ["inside a turn", (log) => log.indexOf("Beta.")],
  ["between two turns", (log) => log.indexOf("Second?")],
  ["behind the last answer", (log) => log.length - 10],
])("when a power cut ends a log %s, the model is told every prompt and answer once", async (_, end) => {
  const thread = await startScriptedHost();
  // The first and third answers are the same on purpose: a history that dropped repeated texts
  // would lose one of them.
  await thread.ask("First?", { text: "Done." });
  await thread.ask("Second?", { text: "Beta." });
  await thread.ask("Third?", { text: "Done." });
  await thread.host.saved();
  const { path } = thread.host.getSessionEventLog(thread.sessionId);
  truncateSync(path, end(readFileSync(path)));

  // Only the first start can tell that the log was cut.
  await thread.restart();
  await thread.host.saved();
  await thread.restart();
  await thread.ask("Fourth?", { text: "Delta." });
  // The request was made before its answer came, so "Delta." isn't in it.
  expect(toldLines(thread)).toEqual(["First?", "Done.", "Second?", "Beta.", "Third?", "Done.", "Fourth?"]);
});

/**
 * Overwrites each matching line with zero characters and keeps the line breaks, so the lines
 * around it stay readable. The pattern must not have the g flag, because its test would then
 * remember a position from one line to the next.
 */
function damageLines({ host, sessionId }: Thread, damaged: RegExp) {
  const { path } = host.getSessionEventLog(sessionId);
  const lines = readFileSync(path, "utf8").split("\n");
  // A pattern that hits nothing would leave the log whole, and the test would pass without testing
  // anything.
  expect(lines.some((line) => damaged.test(line))).toBe(true);
  writeFileSync(path, lines.map((line) => (damaged.test(line) ? "\0".repeat(line.length) : line)).join("\n"));
}

// Patterns that begin with "context.items" spare other lines that hold the same words. The one for
// a whole turn hits every line with either word, whatever its kind.
test.each([
  ["the first prompt", /"context\.items".*First\?/],
  ["a later prompt", /"context\.items".*Second\?/],
  ["an answer", /"context\.items".*Beta\./],
  ["a whole turn", /Second\?|Beta\./],
  ["the last answer", /"context\.items".*Gamma\./],
  ["nothing of the history", /"message\./],
])("when damaged lines take %s, the model is told every prompt and answer once", async (_, damaged) => {
  const thread = await startScriptedHost();
  await thread.ask("First?", { text: "Alpha." });
  await thread.ask("Second?", { text: "Beta." });
  await thread.ask("Third?", { text: "Gamma." });
  await thread.host.saved();
  damageLines(thread, damaged);

  await thread.restart();
  // Adds a turn behind the damage, so the second restart has to join the repaired history with one
  // that was logged normally.
  await thread.ask("Fourth?", { text: "Delta." });
  await thread.host.saved();
  await thread.restart();
  await thread.ask("Fifth?", { text: "Epsilon." });
  const before = ["First?", "Alpha.", "Second?", "Beta.", "Third?", "Gamma."];
  expect(toldLines(thread)).toEqual([...before, "Fourth?", "Delta.", "Fifth?"]);
});

test("a prompt that comes back from the transcript names what was attached to it", async () => {
  const thread = await startScriptedHost({ files: { "p.png": onePixel } });
  const path = join(thread.workspace, "p.png");
  const size = onePixel.length;
  const picture = {
    id: "p",
    kind: "image" as const,
    name: "p.png",
    path,
    size,
    source: "picker" as const,
    mimeType: "image/png",
  };
  const { host, sessionId, gateway } = thread;
  gateway.scriptReplies({ text: "Alpha." });
  await host.enqueuePrompt({ sessionId, mutationId: "one", prompt: "What is this?", attachments: [picture] });
  await thread.rested();
  await host.saved();
  // Only the context lines with this prompt are lost; its text and attachment have to come from
  // elsewhere.
  damageLines(thread, /"context\.items".*What is this\?/);
  await thread.restart();
  await thread.ask("And now?", { text: "Beta." });
  expect(JSON.stringify(thread.requests().at(-1))).toContain(`Attached image: p.png @ ${path}`);
});

test.each([
  [
    "cut",
    ({ host, sessionId }: Thread) => {
      const { path } = host.getSessionEventLog(sessionId);
      truncateSync(path, readFileSync(path).indexOf("Second?"));
    },
  ],
  ["damaged", (thread: Thread) => damageLines(thread, /"context\.items".*(Alpha|Second\?)/)],
])("a %s log doesn't bring back the answer that a compaction has summed up", async (_, spoil) => {
  const thread = await startScriptedHost();
  const { host, sessionId } = thread;
  await thread.ask("First?", { text: "Alpha." });
  // The summary is the model's reply to the compaction, so it has to be scripted before that
  // starts.
  thread.gateway.scriptReplies({ text: "Summary." });
  host.compactContext({ sessionId, mutationId: "compact", reason: "manual" });
  await host.inferenceScheduler.waitForIdle();
  await thread.ask("Second?", { text: "Beta." });
  await host.saved();
  spoil(thread);

  await thread.restart();
  await thread.ask("Third?", { text: "Gamma." });
  // "Summary." stands where "Alpha." was. If the answer were brought back from the transcript, the
  // model would get both.
  expect(toldLines(thread)).toEqual(["First?", "Summary.", "Second?", "Beta.", "Third?"]);
});

test.each(["executionHistory", "messages"])("a broken entry of %s fails none of the thread's turns", async (list) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const thread = await startScriptedHost();
  const write = (path: string) => calling("write_file", { path, content: "text" });
  await thread.ask("Make something", write("a.txt"), { text: "Made." });
  await thread.decide("approve");
  const { storageFile } = thread.host;
  await thread.host.saved();
  const document = JSON.parse(readFileSync(storageFile, "utf8"));
  // An empty object has neither role nor content and isn't an execution record, so it is broken in
  // either list.
  document.sessions.find(({ id }: { id: string }) => id === thread.sessionId)[list].push({});
  writeFileSync(storageFile, JSON.stringify(document));

  await thread.restart();
  // The second turn runs on the restored lists, with a tool call and an approval, which is where a
  // broken entry would do harm.
  await thread.ask("Make more", write("b.txt"), { text: "Made more." });
  await thread.decide("approve");
  expect(warn).toHaveBeenCalledWith(expect.stringContaining(`1 of ${list}`));
  expect(thread.statuses()).toEqual(["completed", "completed"]);
  // One record for each written file; the broken entry is no longer among them.
  expect(thread.session().executionHistory).toHaveLength(2);
});

test("a restored thread doesn't show the workbench's first plan and activity as its own", async () => {
  const thread = await startScriptedHost();
  await thread.ask("Hello", { text: "Hi." });
  await thread.host.saved();
  await thread.restart();
  expect(thread.host.getBootstrapData(thread.sessionId)).toMatchObject({ planPhases: [], activity: [] });
});
