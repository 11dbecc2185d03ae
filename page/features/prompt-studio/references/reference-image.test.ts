/*
 * Checks the parts of the references that need no page: reading stored lists, drafting a
 * continuation from a result, and the sizes that compression works with. The functions take plain
 * values, so no studio or host is set up.
 */
import { expect, test } from "vitest";
import { computePromptCorvantaResizeDimensions, promptCorvantaCompressionAttempts } from "./compress-image.ts";
import { buildPromptCorvantaContinuationDraft, normalizePromptCorvantaReferenceImages } from "./reference-image.ts";

test("stored references of every age are read, without the invalid ones and without a ninth", () => {
  const stored = [
    " /a/cat.png ",
    { path: "  " },
    7,
    { id: "kept", path: "/b.png", name: "B", role: "style", dataUrl: "data:," },
    { path: "/c.png", name: " ", role: "smart" },
    ...Array.from({ length: 7 }, (_, index) => `/more/${index}.png`),
  ];
  const images = normalizePromptCorvantaReferenceImages(stored);
  expect(images.slice(0, 3)).toEqual([
    {
      id: expect.stringMatching(/^prompt-corvanta-reference-/),
      path: "/a/cat.png",
      name: "cat.png",
      dataUrl: null,
      role: "other",
    },
    { id: "kept", path: "/b.png", name: "B", dataUrl: "data:,", role: "style" },
    expect.objectContaining({ name: "c.png", role: "other" }),
  ]);
  // Twelve entries go in. The blank path and the 7 drop out, which leaves ten, and the limit keeps
  // eight. Three of these come from the head of the list, so the last one is the fifth generated
  // path, /more/4.png.
  expect([images.length, images.at(-1)?.path]).toEqual([8, "/more/4.png"]);
});

test("a continuation takes the references of its result from whichever members it has", () => {
  const continued = (info: object) =>
    buildPromptCorvantaContinuationDraft({
      id: "1",
      path: "/p.png",
      status: "completed",
      prompt: " a cat ",
      promptCorvanta: info,
    });
  const single = { referenceImagePath: "/one.png", referenceImageName: "One", referenceImagePaths: [] };
  expect(continued(single)).toMatchObject({ prompt: "a cat", referenceImages: [{ path: "/one.png", name: "One" }] });
  // A list with entries wins over the single members; /one.png isn't added to it as a third.
  expect(continued({ ...single, referenceImagePaths: ["/a.png", "/b.png"] })?.referenceImages).toHaveLength(2);
  expect(continued({})?.referenceImages).toEqual([]);
  expect(buildPromptCorvantaContinuationDraft({ id: "1", path: "/p", status: "completed", prompt: "x" })).toBeNull();
});

test("compression tries every quality at each size, down to the smallest", () => {
  const attempts = promptCorvantaCompressionAttempts();
  expect([...new Set(attempts.map(({ maxEdge }) => maxEdge))]).toEqual([2048, 1536, 1152, 1024]);
  // Four sizes with three qualities each.
  expect(attempts).toHaveLength(12);
  // With a first argument below the second, 800 against 1024, one size is still tried: the 800
  // itself.
  expect(new Set(promptCorvantaCompressionAttempts(800, 1024).map(({ maxEdge }) => maxEdge))).toEqual(new Set([800]));
});

test.each([
  [
    [4000, 3000],
    [2048, 1536],
  ],
  [
    [300, 200],
    [300, 200],
  ],
  [
    [90_000, 10],
    [2048, 1],
  ],
  [
    [0, 0],
    [1, 1],
  ],
])("a picture of %j pixels becomes one of %j", ([width = 0, height = 0], [newWidth, newHeight]) => {
  // The longer edge shrinks to 2048 and the other by the same factor: 3000 × 2048 / 4000 = 1536.
  // For 90,000 by 10 the short edge would come to about 0.23, so it is held at 1. A picture that
  // fits already isn't enlarged.
  expect(computePromptCorvantaResizeDimensions(width, height, 2048)).toEqual({ width: newWidth, height: newHeight });
});
