/*
 * Checks that a file's line gives its path and counts, with bars drawn to scale, binary files and
 * zero changes included, and that other lines give null.
 */
import { expect, it } from "vitest";
import { parseDiffStatLine } from "./diff-stat.ts";

it.each([
  [" src/main.ts | 8 +++++---", { path: "src/main.ts", added: 5, removed: 3 }],
  [" long.ts     | 400 +++++++++++++++-----", { path: "long.ts", added: 300, removed: 100 }],
  [" logo.png    | Bin 0 -> 12 bytes", { path: "logo.png", added: 0, removed: 0 }],
  [" run.sh      | 0", { path: "run.sh", added: 0, removed: 0 }],
  [" 3 files changed, 5 insertions(+), 3 deletions(-)", null],
  [" | 2 ++", null],
])("reads %j", (line, file) => {
  expect(parseDiffStatLine(line)).toEqual(file);
});
