/*
 * Tests the capture from request to written file against a browser made of two in-memory streams
 * and an event emitter. The fake answers each command from a table, and a test can replace the
 * answer to one method to provoke one failure. Spawn, kill and the file write are mocks, so a test
 * can tell whether the browser was started and ended and whether a picture was written.
 */
import type { ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import { expect, test, vi } from "vitest";
import type { CaptureRequest } from "./capture-request.ts";
import { ChromeCdpVideoCorvantaCapturePort } from "./player-capture.ts";

const request: CaptureRequest = {
  url: "file:///preview/index.html?corvantaProbeFrame=3",
  frame: 3,
  selector: "#target",
  ...{ readyAttribute: "ready", readyValue: "true", frameAttribute: "frame", frameValue: "3" },
  output: "frame.png",
};

/**
 * The evaluated value sits in a result of its own, inside the result of the command. A width of 0
 * makes the rectangle invalid.
 */
const ready = (width: number) => ({ result: { value: { ready: true, rect: { x: 0, y: 0, width, height: 9 } } } });
/**
 * The null and the worker stand before the page, to show that they are skipped. The page has no
 * url, so it is found as the first page and not by its address. A method that is not listed is
 * answered with an empty result.
 */
const RESULTS: Record<string, unknown> = {
  "Target.getTargets": { targetInfos: [null, { type: "worker", targetId: "w" }, { type: "page", targetId: "p" }] },
  "Target.attachToTarget": { sessionId: "s" },
  "Runtime.evaluate": ready(16),
  "Page.captureScreenshot": { data: btoa("png") },
};
const framed = (message: object) => `${JSON.stringify(message)}\0`;

type Misbehave = (answer: object, output: PassThrough) => string;

/** A browser that answers each command after an event, except that it misbehaves for one method. */
function setUp(method = "", misbehave?: Misbehave, timeoutMs = 30_000) {
  const [input, output] = [new PassThrough(), new PassThrough()];
  const browser = new EventEmitter();
  // The close comes in a later turn, so the capture really has to wait for it.
  const kill = vi.fn(() => setImmediate(() => browser.emit("close")));
  input.on("data", (chunk: Buffer) => {
    // Takes each chunk for one whole command and cuts off its NUL. This holds because the capture
    // waits for an answer before it sends the next command.
    const { id, sessionId, method: asked } = JSON.parse(chunk.subarray(0, -1).toString());
    const answer = { id, sessionId, result: RESULTS[asked] ?? {} };
    // The event and the answer share one chunk, so the client has to split them and pass over the
    // event.
    output.write(framed({ method: "Page.event" }) + (asked === method ? misbehave!(answer, output) : framed(answer)));
  });
  const spawn = vi.fn(
    () => Object.assign(browser, { kill, stdio: [null, null, null, input, output] }) as unknown as ChildProcess,
  );
  const writeFile = vi.fn(async () => {});
  return {
    port: new ChromeCdpVideoCorvantaCapturePort("browser", { spawn, writeFile, timeoutMs }),
    spawn,
    kill,
    writeFile,
    browser,
  };
}

test("a capture waits for its frame, writes it and ends the browser", async () => {
  // The first two answers carry no value and count as not ready, so the third poll is the one that
  // succeeds.
  let polls = 0;
  const { port, writeFile, kill, browser } = setUp("Runtime.evaluate", (answer) =>
    framed(++polls < 3 ? { ...answer, result: {} } : answer),
  );
  await port.capturePlayerTarget(request);
  expect(writeFile).toHaveBeenCalledWith("frame.png", Buffer.from("png"));
  // No event names left on the browser means that the shutdown took off its close and error
  // listeners.
  expect([polls, kill.mock.calls.length, browser.eventNames()]).toEqual([3, 1, []]);
});

/**
 * A change to undefined removes the member, since JSON leaves it out. So an error with an
 * undefined result is a proper refusal, while an error alone stands beside the result and makes
 * the frame malformed.
 */
const answerWith = (changes: object) => (answer: object) => framed({ ...answer, ...changes });
const endAfter =
  (text: string): Misbehave =>
  (_, output) => {
    // Ends the pipe one turn later, after the text has been written. A lone brace is then left in
    // the buffer and reads as malformed, while no text at all reads as a closed pipe.
    setImmediate(() => output.end());
    return text;
  };

test.each<[string, string, Misbehave]>([
  ["page target is unavailable", "Target.getTargets", answerWith({ result: {} })],
  ["response id is invalid", "Page.enable", answerWith({ id: 99 })],
  ["response session is invalid", "Page.enable", answerWith({ sessionId: "other" })],
  ["command failed", "Page.navigate", answerWith({ result: undefined, error: {} })],
  ["frame is malformed", "Page.navigate", answerWith({ error: {} })],
  ["frame is malformed", "Page.captureScreenshot", (answer) => `${framed(answer)}\0`],
  ["frame is malformed", "Page.enable", endAfter("{")],
  ["pipe closed", "Page.enable", endAfter("")],
  ["rectangle is invalid", "Runtime.evaluate", answerWith({ result: ready(0) })],
  ["screenshot exceeds limit", "Page.captureScreenshot", answerWith({ result: { data: "" } })],
])("a capture fails with %s at %s, and ends the browser", async (words, method, misbehave) => {
  const { port, kill, writeFile } = setUp(method, misbehave);
  await expect(port.capturePlayerTarget(request)).rejects.toThrow(words);
  expect(kill).toHaveBeenCalledOnce();
  expect(writeFile).not.toHaveBeenCalled();
});

test("a silent browser is given up, at the time limit or at a stop", async () => {
  // The limit of 20 ms ends the first capture. The second keeps the default of 30 seconds, so only
  // the stop can end it in time.
  await expect(setUp("Page.enable", () => "", 20).port.capturePlayerTarget(request)).rejects.toThrow("timed out");
  const stop = new AbortController();
  const capturing = setUp("Page.enable", () => "").port.capturePlayerTarget(request, stop.signal);
  stop.abort();
  await expect(capturing).rejects.toThrow("was cancelled");
});

// The rows break one rule each: another scheme, a host that the URL parser drops, the frame given
// twice, and a frame value that is not the plain number 3.
test.each([
  { url: "https://a.example/?corvantaProbeFrame=3" },
  { url: "file://localhost/index.html?corvantaProbeFrame=3" },
  { url: `${request.url}&corvantaProbeFrame=3` },
  { frameValue: "03" },
])("no browser starts for %j", async (changes) => {
  const { port, spawn } = setUp();
  await expect(port.capturePlayerTarget({ ...request, ...changes })).rejects.toThrow("Player request is invalid");
  expect(spawn).not.toHaveBeenCalled();
});
