import { expect, test, vi } from "vitest";
import type { ModelReply } from "../../../dev/gateway/model-call.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { edit, running, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { calling } from "../turn/scripted-host.fixture.ts";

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
    running(from % 10 === 0 ? `echo checked ${from}` : "cat count.txt"),
  ];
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
