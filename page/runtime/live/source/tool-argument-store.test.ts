/*
 * Feeds made-up argument streams to the two stores. The first test mixes the pieces of two calls
 * in one stream; the second follows which stream a turn shows while streams are fed, finished and
 * cleared.
 */
import { expect, test } from "vitest";
import { argumentStream } from "./argument-stream.fixture.ts";
import { ProcessVizStore, SessionProcessVisualizationStore } from "./tool-argument-store.ts";

test("the calls of one answer grow apart and come largest first", () => {
  const store = new ProcessVizStore();
  const small = argumentStream("read_file", { path: "a" }, { pieceLength: 4 });
  const large = argumentStream("write_file", { path: "b", content: "text" }, { pieceLength: 4, toolCallIndex: 1 });
  // After each piece of the large call comes the small call's piece of the same index. The slice
  // is empty once the small call has run out.
  for (const [index, delta] of large.entries())
    for (const next of [delta, ...small.slice(index, index + 1)]) store.ingest(next);
  expect(store.getTools("stream").map(({ toolName, pathField }) => [toolName, pathField.value])).toEqual([
    ["write_file", "b"],
    ["read_file", "a"],
  ]);
  expect(store.getTools("other")).toEqual([]);
});

test("a turn shows the stream that was fed last, until it ends", () => {
  const store = new SessionProcessVisualizationStore();
  const feed = (streamId: string) => {
    for (const delta of argumentStream("write_file", {}, { streamId })) store.ingest("session", delta);
  };
  const shown = () => store.get("session", "turn")?.streamId;
  // Feeding "first" again gives it the highest sequence, so it is shown although "second" was
  // opened later.
  for (const stream of ["first", "second", "first"]) feed(stream);
  expect(shown()).toBe("first");
  expect(store.finish("session", "turn", "first")).toBe(true);
  expect(shown()).toBe("second");
  // The stream is gone already, so nothing is removed and the answer is false.
  expect(store.finish("session", "turn", "first")).toBe(false);

  store.clearTurn("session", "other");
  expect(shown()).toBe("second");
  store.clearTurn("session", "turn");
  expect(shown()).toBeUndefined();
  feed("third");
  store.clearSession("session");
  expect(shown()).toBeUndefined();
});
