/*
 * Checks the expanded catalog as a whole, so a slip in any family's short entries shows up here.
 */
import { expect, test } from "vitest";
import { videoReelmarkCatalogData } from "./catalog.ts";
import { editableSchemaOf } from "./schemas.ts";

const { styles } = videoReelmarkCatalogData;

test("the catalog has the 152 cards that the gallery insists on, and no style key twice", () => {
  // Variants carry the key of their card, so this set counts cards, not styles.
  expect(new Set(styles.map((style) => style.card.key)).size).toBe(152);
  expect(new Set(styles.map((style) => style.key)).size).toBe(styles.length);
  expect(styles.filter((style) => !/^[a-z0-9-]+$/.test(style.key))).toEqual([]);
});

// 168 frames are 5.6 seconds, which a binary fraction cannot hold exactly, so the way back depends
// on rounding.
test("every length survives the trip from frames to seconds and back, which a render request makes", () => {
  const lengths = styles.map((style) => style.editableSchema.timing.durationInFrames);
  expect(lengths.filter((frames) => (frames / 30) * 30 !== frames)).toEqual([]);
});

test("a name that every object has is no style", () => {
  expect(editableSchemaOf("constructor")).toBeUndefined();
});
