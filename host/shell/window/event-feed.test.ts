import { expect, test } from "vitest";
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { createEventFeed } from "./event-feed.ts";

test("what streams while the page is busy waits as one event for each thread, and nothing is lost", async () => {
  const taken: RuntimeEvent[] = [];
  let goOn = () => {};
  const isReady = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const feed = createEventFeed(async (event) => {
    taken.push(event);
    await isReady;
  });
  const texts: Record<string, string> = { one: "", other: "" };
  for (let sequence = 1; sequence <= 1_000; sequence++) {
    const sessionId = sequence % 2 === 0 ? "one" : "other";
    const textDelta = `${sequence} `;
    texts[sessionId] += textDelta;
    const assistantDelta = { streamId: sessionId, turnMessageId: "turn", phase: "answer", textDelta, done: false };
    feed({ sequence, sessionId, assistantDelta } as RuntimeEvent);
  }
  feed({ sequence: 1_001, sessionId: "one" } as RuntimeEvent);

  const beforeReady = taken.length;
  goOn();
  await expect.poll(() => taken.at(-1)?.sequence).toBe(1_001);
  expect(taken.length - beforeReady).toBe(3);
  const textOf = (id: string) =>
    taken.map(({ sessionId, assistantDelta }) => (sessionId === id ? assistantDelta?.textDelta : "")).join("");
  expect({ one: textOf("one"), other: textOf("other") }).toEqual(texts);
});

test("a queue that changed while the page was busy reaches it, though only one event brings it", async () => {
  const taken: RuntimeEvent[] = [];
  const ready = Promise.withResolvers<void>();
  const feed = createEventFeed(async (event) => {
    taken.push(event);
    await ready.promise;
  });
  // The others tell an older one, without its prompts.
  for (let sequence = 1; sequence <= 40; sequence++) {
    const assistantDelta = { streamId: "one", turnMessageId: "turn", phase: "answer", textDelta: "a", done: false };
    const queue = sequence === 30 ? { revision: 7, items: [{ prompt: "Next" }] } : { revision: -1, items: [] };
    feed({ sequence, sessionId: "one", assistantDelta, sessionProjection: { queue } } as unknown as RuntimeEvent);
  }
  ready.resolve();
  await expect.poll(() => taken.at(-1)?.sequence).toBe(40);
  expect(taken.map(({ sessionProjection }) => sessionProjection?.queue.revision)).toContain(7);
});
