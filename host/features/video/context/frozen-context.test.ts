/*
 * Tests the parser of frozen contexts from two sides. Copies with one altered value keep their old
 * hashes, which shows that the hashes pin each text and number. Forged projections have their
 * hashes computed anew around a changed payload, which shows that the parts are also compared with
 * each other. Both start from one frozen selection, which is copied and never changed, and a last
 * case sends a long chat through the same parser.
 */
import { expect, test } from "vitest";
import {
  attachment,
  collectionOf,
  correctedLongChat,
  freezeAvatarGrid,
} from "../../../../dev/video/selection.fixture.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { projection } from "../../../../shared/video/context/frozen-context.ts";
import { parseFrozenContext } from "./parse-frozen-context.ts";

const picture = attachment("team.png");
const frozen = freezeAvatarGrid(
  collectionOf(["Make it blue", "Shall I add a title?", "ok"], [picture]).envelope,
  picture.id,
);

/** Copies of the value, each with one of its texts or numbers changed. */
function* alterations(value: unknown): Generator<unknown> {
  // The last character becomes "0", or "1" if it was "0" already, so the copy is sure to differ:
  // "abc" gives "ab0", and "ab0" gives "ab1". Booleans, null and undefined yield no copy.
  if (typeof value === "string") yield `${value.slice(0, -1)}${value.endsWith("0") ? "1" : "0"}`;
  else if (typeof value === "number") yield value + 1;
  else if (Array.isArray(value)) {
    for (const [index, entry] of value.entries())
      for (const changed of alterations(entry)) yield value.with(index, changed);
  } else if (isRecord(value)) {
    for (const [key, member] of Object.entries(value))
      for (const changed of alterations(member)) yield { ...value, [key]: changed };
  }
}

test("a frozen context passes, and none that differs from it in one character", () => {
  expect(parseFrozenContext(frozen)).toEqual(frozen);
  const altered = [...alterations(frozen)];
  // Without a lower bound, a generator that yields nothing would let the next expectation pass on
  // an empty list.
  expect(altered.length).toBeGreaterThan(100);
  expect(altered.filter(parseFrozenContext)).toEqual([]);
});

/** A forger who computes every hash anew. */
function forged(generationChanges: object, hostChanges: object = {}) {
  // Drops the old hash and text, so that `projection` computes both from the payload alone.
  const payloadOf = <Projection extends { projectionHash: string; serialized: string }>({
    projectionHash: _hash,
    serialized: _text,
    ...payload
  }: Projection) => payload;
  const generation = projection({ ...payloadOf(frozen.generation), ...generationChanges });
  // The new generation hash is put in before `hostChanges`. Otherwise the stale link between the
  // two projections would refuse each forgery, and no other rule would be reached.
  const hostPrivate = projection({
    ...payloadOf(frozen.hostPrivate),
    generationProjectionHash: generation.projectionHash,
    ...hostChanges,
  });
  const projectionHashes = {
    ...frozen.projectionHashes,
    generation: generation.projectionHash,
    hostPrivate: hostPrivate.projectionHash,
  };
  // The envelope keeps its own hash although its `projectionHashes` change, so the first row below
  // can pass only if that hash doesn't cover them.
  return { ...frozen, envelope: { ...frozen.envelope, projectionHashes }, projectionHashes, generation, hostPrivate };
}

// The first row must pass: it proves that the forging itself isn't what refuses the others. Where
// a row changes the style key or the spec on both sides, the two stay equal, so a mismatch between
// them isn't the reason for its refusal.
test.each<[object, object, boolean]>([
  [{ additionalDirection: "24/7 in 9:16" }, {}, true],
  [{ additionalDirection: "see /Users/lin/plan.md" }, {}, false],
  [{ objective: "Another" }, {}, false],
  [{ decisions: ["Never said"] }, {}, false],
  [{ materials: [] }, {}, false],
  [{ materials: [...frozen.generation.materials, { attachmentId: "foreign", role: "image" }] }, {}, false],
  [{ clipCustomization: undefined }, { clipCustomizationSpecHash: undefined }, false],
  [{ styleKey: "constructor" }, { selectedStyleKey: "constructor" }, false],
  [{}, { confirmationPairs: [] }, false],
  [{}, { sourceIds: ["foreign"] }, false],
])("well-hashed projections with %j and %j pass: %s", (generation, host, passes) => {
  expect(parseFrozenContext(forged(generation, host)) !== undefined).toBe(passes);
});

test("a chat of 200 messages passes, after a refresh and with a decision dismissed", () => {
  expect(parseFrozenContext(freezeAvatarGrid(correctedLongChat()))).toBeDefined();
});
