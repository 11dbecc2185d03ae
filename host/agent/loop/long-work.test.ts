/*
 * Checks how long a turn may go on: without a stop while its rounds differ, longer than usual
 * while it may be waiting for news, and not for long once it only repeats itself. The scripted
 * replies drive the real loop, whose counters in progress.ts decide between going on and ending
 * with no_progress. Two tests add a small context window, so that compaction comes between the
 * rounds.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { edit, running, startThread, write } from "../../permissions/approvals/approvals.fixture.ts";
import { calling, modelOnWire } from "../turn/scripted-host.fixture.ts";

vi.setConfig({ testTimeout: 300_000 });

test("work that makes progress goes on for 200 rounds, whatever it consists of", async () => {
  const thread = await startThread({ files: { "count.txt": "0;" } });
  thread.setMode("auto");
  const step = (from: number): ModelReply[] => [
    { toolCalls: [edit("count.txt", `${from};`, `${from + 1};`)] },
    calling("read_file", { path: "count.txt" }),
    // Lookups that find nothing tell something too.
    calling("read_file", { path: `missing-${from}.txt` }),
    calling("grep_search", { pattern: `missing ${from}` }),
    from % 10 === 0 ? running(`echo checked ${from}`) : calling("read_file", { path: `gone-${from}.txt` }),
  ];
  // 40 steps of 5 replies make 200 rounds, and the closing text is request 201. The read of
  // count.txt is the same call in each step, but it finds another number, so its digest is new and
  // the counter stays at 0.
  thread.gateway.scriptReplies(...Array.from({ length: 40 }, (_, from) => step(from)).flat(), {
    text: "Counted to 40.",
  });
  await thread.send("Count");
  for (let rounds = 20; rounds <= 200; rounds += 20) {
    await eventually(() => expect(thread.requests().length).toBeGreaterThan(rounds));
  }
  await thread.rested();
  expect([thread.file("count.txt"), thread.answer(), thread.statuses()]).toEqual([
    "40;",
    "Counted to 40.",
    ["completed"],
  ]);
});

test("a model that asks back gets the user's answer, and is not pushed to act before", async () => {
  const thread = await startThread();
  const question = "我先确认一下：README 用中文还是英文？确认后我就开始写。";
  await thread.ask("写一个 README", { text: question });
  // A single request shows that the host took the question as the answer and sent no demand to
  // act.
  expect([thread.answer(), thread.requests().length, thread.statuses()]).toEqual([question, 1, ["completed"]]);
  await thread.ask("中文", { toolCalls: [write("README.md", "# 茶")] }, { text: "写好了。" });
  await thread.approve();
  expect([thread.file("README.md"), thread.answer()]).toEqual(["# 茶\n", "写好了。"]);
});

const names = Array.from({ length: 33 }, (_, index) => `${index}.txt`);
const reading = (paths: string[]) => ({ toolCalls: paths.map((path) => ({ name: "read_file", input: { path } })) });

async function startSmallWindow() {
  // Each file has 5,000 words, so a round that reads 17 of them asks for 85,000, more than the
  // window of 60,000 set below.
  const files = Object.fromEntries(names.map((name) => [name, `Fact of ${name}. ${"word ".repeat(5_000)}`]));
  const thread = await startThread({ files });
  const { host, gateway } = thread;
  await host.updateDesktopPreferences({ modelContextLimits: { [modelOnWire.chat]: { contextWindow: 60_000 } } });
  gateway.limitWindow(60_000);
  // The fixed summary keeps a compaction from using up a reply that is scripted for the turn.
  host.options.contextCompactionSummarizer = async () => ({ text: "Read so far.", source: "test", itemCount: 0 });
  return thread;
}

test("33 documents that are read in two rounds fit into a small window, and the task is finished", async () => {
  const thread = await startSmallWindow();
  const report = { toolCalls: [write("report.md", "33 facts")] };
  thread.setMode("auto");
  await thread.ask("Sum them up", reading(names.slice(0, 17)), reading(names.slice(17)), report, { text: "Done." });
  expect([thread.file("report.md"), thread.answer(), thread.statuses()]).toEqual([
    "33 facts\n",
    "Done.",
    ["completed"],
  ]);
  expect(thread.host.getBootstrapData(thread.sessionId).compaction?.state).toBe("completed");
  expect(JSON.stringify(thread.requests().at(-1)?.turns)).toContain("Sum them up");
});

test("a model that reads the same again after each compaction is stopped", async () => {
  const thread = await startSmallWindow();
  // allowRepeating forgets the remembered rounds only if one of them is new to compactedRounds.
  // The same reading is therefore excused after its first compaction, and later repeats count up
  // to the limit of 3.
  await thread.ask("Sum them up", ...Array(12).fill(reading(names.slice(0, 17))));
  expect(thread.session().messages.at(-1)?.blocks?.at(-1)).toMatchObject({ code: "no_progress" });
});

test.each([
  ["asks a command", running("ls"), []],
  ["reads what a program in the background will write", calling("read_file", { path: "out.txt" }), ["sleep 600 &"]],
])("a model that %s waits for its news as long as it takes", async (_, look, started) => {
  const thread = await startThread();
  thread.setMode("auto");
  const news = Promise.withResolvers<void>();
  // 16 equal looks make up to 15 repeats. That is far over the usual limit of 3 but under
  // maxRepeatedRounds, 30, which applies because the look is a command or a program is running.
  const looks: ModelReply[] = [...Array(15).fill(look), { ...look, heldUntil: news.promise }];
  thread.gateway.scriptReplies(...started.map(running), ...looks, { text: "Built." });
  await thread.send("Tell me when it is built");
  await eventually(() => expect(thread.requests()).toHaveLength(started.length + looks.length));
  // The text names its own file, so the check below fits both the listing of ls and the content
  // that read_file returns.
  writeFileSync(join(thread.workspace, "out.txt"), "out.txt is whole");
  news.resolve();
  await thread.rested();
  expect(thread.toolResults().at(-1)).toContain("out.txt");
  expect([thread.answer(), ...thread.statuses()]).toEqual(["Built.", "completed"]);
});

test("a search that is repeated without end is stopped", async () => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  // The first search is new and the next three count 1, 2 and 3, which spends the budget as no
  // command or running program raises the limit. The other replies are spare.
  await thread.ask("Look around", ...Array(8).fill(calling("grep_search", { pattern: "alpha" })));
  expect(thread.session().messages.at(-1)?.blocks?.at(-1)).toMatchObject({ code: "no_progress" });
});
