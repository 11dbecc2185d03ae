/*
 * Checks that an answer fetched ahead is used once, dropped after an event, and passes on its
 * failure, and that other requests go straight to the host. The fake host numbers its answers,
 * which shows whether a reply was stored or fetched anew.
 */
import { expect, test, vi } from "vitest";
import { readAhead } from "./read-ahead.ts";

function openReading() {
  let report = () => {};
  const request = vi.fn(async (...question: unknown[]) => `${question.join(" ")}: answer ${request.mock.calls.length}`);
  const { transport, ask } = readAhead(
    {
      request,
      send() {},
      listen(_channel, listener) {
        report = () => listener({});
        return () => {};
      },
      pathForFile: async () => "",
    },
    "changed",
  );
  // Wrapped, because `report` is replaced only when `ask` subscribes; returned directly, it would
  // stay the function that does nothing.
  return { transport, ask, request, report: () => report() };
}

test("the first answer to a question asked ahead is there already, the next is the host's newest", async () => {
  const { transport, ask, request } = openReading();
  ask([["read", "a"]]);
  expect(await transport.request("read", "b")).toBe("read b: answer 2");
  // Call 1 was made by `ask` and call 2 by the question "b", so this reply comes from the store.
  // It is then gone, and the same question makes call 3.
  expect(await transport.request("read", "a")).toBe("read a: answer 1");
  expect(await transport.request("read", "a")).toBe("read a: answer 3");
  expect(request).toHaveBeenCalledTimes(3);
});

test("an answer that an event has outdated is asked for anew", async () => {
  const { transport, ask, report } = openReading();
  ask([["read"]]);
  report();
  expect(await transport.request("read")).toBe("read: answer 2");
});

test("a failure reaches whoever asks for the answer", async () => {
  const { transport, ask, request } = openReading();
  // Applies to the next call only, which is the one that `ask` makes.
  request.mockRejectedValueOnce(new Error("The disk is full"));
  ask([["read"]]);
  await expect(transport.request("read")).rejects.toThrow("The disk is full");
});

test("a request that nobody asked ahead isn't read through", () => {
  const { transport, ask } = openReading();
  ask([["read"]]);
  const toJSON = vi.fn();
  // With an answer waiting, only the channel check keeps this request from being serialized, which
  // would call `toJSON`.
  void transport.request("import", { toJSON });
  expect(toJSON).not.toHaveBeenCalled();
});
