/*
 * Checks that progress frames survive any split into chunks, that the byte limit is exact, and
 * which message each kind of bad line gets.
 */
import { expect, test } from "vitest";
import { NdjsonProgress, type VideoCorvantaRenderProgressFrame } from "./progress-frames.ts";

const frame = { stage: "export", completed: 0, total: 1, detail: "frames" };
const line = (changes = {}) => `${JSON.stringify({ ...frame, ...changes })}\n`;

test("frames may be split over chunks, up to the limit of a run", () => {
  const frames: VideoCorvantaRenderProgressFrame[] = [];
  const parser = new NdjsonProgress(frames);
  // Spaces before JSON are harmless, so the padding brings one valid line to exactly 65,536 bytes.
  // The `s` flag lets the dot match the final newline too.
  for (const chunk of line()
    .padStart(65_536)
    .match(/.{1,7}/gs)!)
    parser.push(chunk);
  parser.finish();
  expect(frames).toEqual([frame]);
  // One byte more is too much, even after `finish`.
  expect(() => parser.push(" ")).toThrow("progress exceeds limit");
});

test.each([
  ["\n", "frame is empty"],
  ["{\n", "frame is malformed"],
  [line({ path: "a" }), "schema is invalid"],
  [line({ completed: 2 }), "frame is invalid"],
  [line({ stage: "constructor" }), "frame is invalid"],
  [line({ detail: "steps" }), "units are invalid"],
])("%j is refused", (text, words) => {
  expect(() => new NdjsonProgress([]).push(text)).toThrow(words);
});
