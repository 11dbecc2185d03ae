/*
 * Checks that an abort doesn't cut a request off at once, but ends the wait for one that never
 * settles.
 */
import { expect, test } from "vitest";
import { waitForAbortableProvider } from "./wait-for-abortable-provider.ts";

const after = <Value>(ms: number, value: Value) => new Promise<Value>((resolve) => setTimeout(resolve, ms, value));

test("an aborted request may still settle for a moment, then the wait ends with the abort's reason", async () => {
  const reason = new Error("stopped");
  const aborted = AbortSignal.abort(reason);
  // The answer comes after 10 ms, within the 100 ms of grace, so it wins although the signal was
  // aborted beforehand.
  await expect(waitForAbortableProvider(after(10, "answer"), aborted)).resolves.toBe("answer");
  await expect(waitForAbortableProvider(new Promise(() => {}), aborted)).rejects.toBe(reason);

  const controller = new AbortController();
  const waiting = waitForAbortableProvider(new Promise(() => {}), controller.signal);
  controller.abort(reason);
  await expect(waiting).rejects.toBe(reason);
});
