/*
 * Checks that plain data becomes JSON text with a list of its undefined places, and that a value
 * JSON would alter is handed on whole. The sliced form is then held against the unsliced one.
 */
import { expect, test } from "vitest";
import { type PlainParcel, pack, packInSlices } from "./parcel.ts";

test("plain data travels as text, with the places of what is undefined", () => {
  expect(pack({ a: [1, undefined], b: { c: undefined, d: null } })).toEqual({
    json: '{"a":[1,null],"b":{"d":null}}',
    undefinedAt: [
      ["a", 1],
      ["b", "c"],
    ],
  });
});

const cycle: unknown[] = [];
// pack gives up on it once the path is longer than 64 keys.
cycle.push(cycle);

test.each([[new Uint8Array(2)], [new Date(0)], [Number.NaN], [1n], [cycle]])(
  "a value that holds %o, which JSON would change, travels as it is",
  (part) => {
    const value = { list: [{ part }] };
    expect(pack(value)).toEqual({ value });
  },
);

/**
 * Sliced by 50, so the undefined at 70 is number 20 of the second slice and its place is told as
 * 50 + 20.
 */
const numbers = Array.from({ length: 120 }, (_, at) => (at === 70 ? undefined : at));

test.each([
  [null],
  [""],
  ["图𠮷".repeat(2 ** 18)],
  [[]],
  [{}],
  [{ a: undefined, b: { c: [undefined, { d: undefined }] } }],
  [{ numbers, deep: { numbers } }],
  [{ a: { b: { c: { d: [{ text: "图".repeat(2 ** 18 + 1), none: undefined }, undefined] } } } }],
])("an answer in slices says the same as one in one piece (%#)", async (value) => {
  // The list around the value puts a 0 before each path, which the last check takes off again.
  const whole = pack([value]) as PlainParcel;
  const sliced = (await packInSlices(value)) as { texts: string[] } & PlainParcel;
  // The places of undefined members are null in the text.
  const parsed = JSON.parse(sliced.texts.join(""));
  // toEqual tells null from undefined, but not undefined from missing, so deleting is enough.
  for (const path of sliced.undefinedAt)
    delete path.slice(0, -1).reduce((part, key) => part[key], parsed)[path.at(-1)!];
  expect(parsed).toEqual(value);
  expect(sliced.undefinedAt).toEqual(whole.undefinedAt.map(([, ...path]) => path));
});

test("no answer is an answer too", async () => {
  expect(await packInSlices(undefined)).toEqual({ value: undefined });
});
