/*
 * Drives a request door through fake channels, where `answer` plays a request and `deliver` a
 * signal, and checks who gets in, how failures are worded and what happens without a handler. The
 * fake reports a result as `value` and a thrown error as `failure`, with the error turned into
 * text, hence the leading "Error: ". The wording comes from `inPlainWords`, which is also tested
 * directly.
 */
import { expect, test, vi } from "vitest";
import { request, signal } from "../../../bridge/members.ts";
import { createRequestChannels } from "../../../desktop/checkout/pages/request-channels.ts";
import { inPlainWords } from "../../core/storage/storage-failure.ts";
import { createRequestDoor } from "./register.ts";

/**
 * One member of each kind that needs a handler: a request has an answer, a signal has none.
 */
const table = { rename: request<[name: string], string>("a:rename"), ready: signal<[]>("a:ready") };
const ownPage = { windowId: 1, isTopFrame: true, address: "corvanta-app://page/index.html" };

test("nobody but the trusted page gets past the door", async () => {
  const { channels, answer, deliver } = createRequestChannels();
  const door = createRequestDoor(channels, (sender) => sender.isTopFrame);
  const handlers = { rename: vi.fn((name: string) => name.toUpperCase()), ready: vi.fn() };
  door.answer(table, handlers);

  await expect(answer(ownPage, "a:rename", ["x"])).resolves.toEqual({ value: "X" });
  deliver(ownPage, "a:ready", []);
  const inner = { ...ownPage, isTopFrame: false };
  await expect(answer(inner, "a:rename", ["x"])).resolves.toEqual({ failure: "Error: Unauthorized renderer" });
  // A signal has no answer to carry a refusal, so it is dropped in silence.
  deliver(inner, "a:ready", []);
  expect(handlers.rename).toHaveBeenCalledOnce();
  expect(handlers.ready).toHaveBeenCalledOnce();
});

test("a feature can refuse in a form of its own", async () => {
  const { channels, answer } = createRequestChannels();
  const handlers = { rename: () => "", ready() {} };
  // With nobody trusted, the handler isn't reached, and the value of the refusal is sent as an
  // ordinary answer.
  createRequestDoor(channels, () => false).answer(table, handlers, () => ({ ok: false }));
  await expect(answer(ownPage, "a:rename", ["x"])).resolves.toEqual({ value: { ok: false } });
});

// Three ways in which a failure arrives: thrown with a code, thrown with the feature's own
// sentence before the system's text, or returned as an object. The feature's sentence stays in
// front.
test.each([
  [Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC" }), "Error: "],
  [new Error("Not saved: ENOSPC: no space left on device, open '/a b/c.json'"), "Error: Not saved: "],
  [{ ok: false, error: "Not saved: ENOSPC: no space left on device, rename '/a' -> '/b'" }, "Not saved: "],
])("a full disk is told in plain words, also where a feature has its own sentence (%#)", async (outcome, lead) => {
  const { channels, answer } = createRequestChannels();
  const explain = (outcome: unknown) => inPlainWords(outcome, "en-US");
  const rename = async () => {
    if (outcome instanceof Error) throw outcome;
    return outcome as never;
  };
  createRequestDoor(channels, () => true, explain).answer(table, { rename, ready() {} });
  const told = `${lead}The disk is full. Free some space and try again.`;
  await expect(answer(ownPage, "a:rename", ["x"])).resolves.toEqual(
    outcome instanceof Error ? { failure: told } : { value: { ok: false, error: told } },
  );
});

test("other failures of a disk are told in plain words too", () => {
  const told = (message: string) => (inPlainWords(new Error(message), "en-US") as Error).message;
  expect(told("EROFS: read-only file system, open '/data/a.json'")).toMatch(/^The disk is read-only now.*again\.$/);
  expect(told("EIO: i/o error, write")).toMatch(/^The disk reports an error.*again\.$/);
  // What Node says of a new folder on a read-only disk.
  expect(told("Not imported: ENOENT: no such file or directory, mkdir '/data/a'")).toMatch(
    /^Not imported: A folder can't/,
  );
  expect(told("EACCES: permission denied, open '/data/a.json'")).toMatch(/^“\/data\/a\.json” can't be read or written/);
  expect(told("ENOTDIR: not a directory, scandir '/data/a'")).toBe("“/data/a” can't be read or written (ENOTDIR).");
  // The ending of a temporary name, which the told path must not show.
  const own = "11111111-2222-4333-8444-555555555555.tmp";
  expect(told(`EACCES: permission denied, open '/Ann's/a.txt.${own}'`)).toMatch(/^“\/Ann's\/a\.txt” can't be read/);
  // A rename out of such a temporary folder names only the target, without an arrow between two
  // paths.
  expect(told(`EPERM: operation not permitted, rename '/a.${own}/a' -> '/a'`)).toMatch(/^“\/a” can't be read/);
  expect(told("EACCES: permission denied, rename '/a' -> '/b/a'")).toMatch(/^“\/a” → “\/b\/a” can't be read/);
  // This code isn't one that is reworded, so the message stays as it was.
  expect(told("EPIPE: broken pipe, write")).toBe("EPIPE: broken pipe, write");
});

test("a member without its handler is noticed at the start", () => {
  const { channels } = createRequestChannels();
  const door = createRequestDoor(channels, () => true);
  // `rename` comes first in the table, so it is the one named.
  expect(() => door.answer(table, {} as never)).toThrow("Nothing answers the bridge member rename");
  expect(() => door.expectAnswered(table)).toThrow("Nothing answers the bridge member rename");
  // With both handlers given, neither call throws, and that is the check.
  door.answer(table, { rename: () => "", ready() {} });
  door.expectAnswered(table);
});
