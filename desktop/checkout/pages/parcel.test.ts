import { expect, test } from "vitest";
import { pack } from "./parcel.ts";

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
cycle.push(cycle);

test.each([[new Uint8Array(2)], [new Date(0)], [Number.NaN], [1n], [cycle]])(
  "a value that holds %o, which JSON would change, travels as it is",
  (part) => {
    const value = { list: [{ part }] };
    expect(pack(value)).toEqual({ value });
  },
);
