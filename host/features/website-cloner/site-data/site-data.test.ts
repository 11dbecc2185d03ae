import { expect, test } from "vitest";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { sampleProject, withReplaced } from "../sample-project.fixture.ts";
import { validateWebsiteClonerProjectDataContract } from "./site-data-contract.ts";
import { websiteClonerSiteDataSectionKeys } from "./site-data-rules.ts";

function failuresOf(files: Record<string, string>): string[] {
  const [host, folder] = [createTestHost(), folderWith(files)];
  const failure = validateWebsiteClonerProjectDataContract(folder, (path, most) =>
    host.readProjectFileSync(folder, path, most),
  );
  return failure?.split("\n- ").slice(1) ?? [];
}

const types = (content: string) => ({ "src/types/index.ts": content });

test.each<[Record<string, string>, string[]]>([
  [{ "node_modules/a/index.js": "siteData as any" }, []],
  [types("export interface SiteData { a: { [key: string]: unknown } }"), []],
  [types("export interface SiteData extends B { a: { [k : string]: any[] } }"), ["weakens SiteData"]],
  [types("export type SiteData = Record< string, any >"), ["weakens SiteData"]],
  [types("interface SiteData {}"), ["must export"]],
  [withReplaced("src/lib/site-data.ts", /import.*/, "interface SiteData {}"), ["declares a local", "must import"]],
  [withReplaced("src/lib/site-data.ts", "@/types", "../types/index.ts"), []],
  [withReplaced("src/lib/site-data.ts", "@/types", "@/types/site"), ["must import"]],
  [
    { "src/b.tsx": "(siteData as any).x; siteData.sections.faq", "src/a.mjs": "siteData?.sections?.['faq']" },
    ["src/b.tsx casts", "consumed by components: faq (src/a.mjs, src/b.tsx)."],
  ],
])("the contract of project %#", (changes, failures) => {
  expect(failuresOf({ ...sampleProject, ...changes })).toEqual(failures.map((text) => expect.stringContaining(text)));
});

test("a project without a data module has no contract", () => {
  expect(failuresOf({ "src/a.ts": "siteData as any" })).toEqual([]);
});

test.each([
  [`{ sections: { a: 1, "b": { c: [1, { d: 2 }] }, 'e-f': f(1, 2) } }`, ["a", "b", "e-f"]],
  // biome-ignore lint/suspicious/noTemplateCurlyInString: source text for the scanner.
  ['{ t: "}//\\"", /* } */ sections: { // }\n a: `}${`}`}`, b: 1 } }', ["a", "b"]],
  ["{ sections: { a, b } }", []],
  ["{ sections: [{ a: 1 }] }", null],
  ["make({ sections: { a: 1 } })", null],
  ["{ sections: { a: 1 }", null],
])("the section keys of %s", (literal, keys) => {
  const found = websiteClonerSiteDataSectionKeys(`export const siteData: SiteData = ${literal}`);
  expect(found && [...found]).toEqual(keys);
});
