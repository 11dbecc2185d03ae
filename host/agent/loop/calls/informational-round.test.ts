/*
 * Puts 300 file reads into one reply while a second loop counts the runtime steps that arrive
 * between two passes of the event loop. Fewer than 100 in one gap shows that the round gave way to
 * other work instead of starting its calls in one go.
 */
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { startScriptedHost } from "../../turn/scripted-host.fixture.ts";

test("hundreds of calls in one reply let other threads work in between", async () => {
  const names = Array.from({ length: 300 }, (_, number) => `${number}.txt`);
  const thread = await startScriptedHost({ files: Object.fromEntries(names.map((name) => [name, name])) });
  let isOver = false;
  let mostAtOnce = 0;
  const otherWork = (async () => {
    while (!isOver) {
      const before = thread.events.length;
      await setImmediate();
      const steps = thread.events.slice(before).filter(({ type }) => type === "runtime_step");
      mostAtOnce = Math.max(mostAtOnce, steps.length);
    }
  })();
  const toolCalls = names.map((path) => ({ name: "read_file", input: { path } }));
  await thread.ask("Read them all", { toolCalls }, { text: "Read." });
  isOver = true;
  // The flag has to be set before this wait, or the counting loop would never end.
  await otherWork;
  expect(thread.toolResults()).toHaveLength(300);
  expect(mostAtOnce).toBeLessThan(100);
});
