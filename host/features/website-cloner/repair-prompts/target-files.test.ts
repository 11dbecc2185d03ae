import { expect, test } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { buildBuildFailureRepairPrompt } from "./prompts.ts";
import { websiteClonerBuildRepairTargetFiles } from "./target-files.ts";

const files = ["next.config.mjs", "src/app/page.tsx", "src/components/Tea.tsx", "src/components/TeaSet.tsx"];
const start = "▲ Next.js 16.5.3 (Turbopack)\n✓ Running next.config.mjs took 47ms\n";

test.each([
  ["a type error", "src/components/Tea.tsx(38,7): error TS2322: Type 'string' is not assignable", ["Tea"]],
  [
    "a module that is missing, with the way to its import",
    "./src/components/Tea.tsx:1:1\nModule not found: Can't resolve './Gone'\nImport trace:\n  ./src/components/Tea.tsx\n  ./src/app/page.tsx",
    ["Tea"],
  ],
  [
    "errors in two files",
    "src\\components\\TeaSet.tsx(1,1): error\n./src/Components/Tea.tsx:2:1\nerror",
    ["Tea", "TeaSet"],
  ],
  [
    "an error with the whole path",
    "Error: no such tea\n    at PROJECT/src/components/Tea.tsx:3:4\nImport trace:\n  ./src/app/page.tsx",
    ["Tea"],
  ],
  [
    "an error whose position is on the next line",
    "./src/components/Tea.tsx\n12:5  Error: unescaped sign\n\nImport trace:\n  ./src/app/page.tsx",
    ["Tea"],
  ],
  ["an error without a position", "Error: src/app/page.tsx has no default export", ["page"]],
  ["an error that names no file", 'Error occurred prerendering page "/"', []],
])("after %s only the file at fault is repaired", (_name, output, expected) => {
  const directory = folderWith(Object.fromEntries(files.map((path) => [path, "x"])));
  const project = { directory, readFile: createTestHost().readProjectFileSync.bind(null, directory) };
  const targets = websiteClonerBuildRepairTargetFiles(
    project,
    buildBuildFailureRepairPrompt(project, start + output.replace("PROJECT", directory)),
  );
  expect(targets.map((path) => /(\w+)\.\w+$/.exec(path)![1])).toEqual(expected);
});
