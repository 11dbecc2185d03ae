/*
 * Checks that an unfinished deck can be cut after a complete slide and closed into a whole
 * document, first on plain text and then through the store and view that a streamed tool call
 * passes. It needs a real DOMParser.
 */
import { expect, test } from "vitest";
import { argumentStream } from "./argument-stream.fixture.ts";
import { sliceDeck } from "./deck-preview.ts";
import { deriveProcessVizView } from "./process-view.ts";
import { ProcessVizStore } from "./tool-argument-store.ts";

const head = "<!doctype html><html><body><main><img src=a.png>";
/**
 * The p and li elements are left for the parser to close, and the end tag has capitals and a
 * space, so a plain search for "</section>" would miss it.
 */
const slide = "<section><p>Text<ul><li>One</ul></SECTION >";

test("a deck shows its complete slides as a complete document", () => {
  const deck = `${head}${slide}${slide}<section><h1>Thi`;
  expect(sliceDeck(deck, 1)).toBe(`${head}${slide}</main></body></html>`);
  expect(sliceDeck(deck, 2)).toBe(`${head}${slide}${slide}</main></body></html>`);
  for (const [text, count] of [
    [deck, 3],
    [deck, 0],
    ["", 1],
  ] as const) {
    expect(sliceDeck(text, count)).toBe(text);
  }
});

test("a deck is previewed slide by slide while it is written", () => {
  const store = new ProcessVizStore();
  const write = (text: string) => {
    for (const delta of argumentStream("write_file", text)) store.ingest(delta);
    return deriveProcessVizView(store, "stream", "deck");
  };
  expect(write(`{"content":"${head}`)).toMatchObject({ sourceKind: "html-deck", previewHtml: null });
  // The pieces add up in one store, so this slide follows the head written before.
  expect(write(slide)).toMatchObject({ previewHtml: `${head}${slide}</main></body></html>`, pageCount: 1 });
  expect(write('"}')).toMatchObject({ previewHtml: `${head}${slide}`, pageCount: 1 });
});
