/*
 * Checks how paths turn into cards: which can be published and as what, how files are split
 * between project cards, full, compact and hidden ones, and which paths hold an image-to-UI
 * result. The plan is computed with the actual publish rules, so a change to those can move its
 * expectations too.
 */
import { expect, test } from "vitest";
import { cloudflarePublishSourceForArtifact } from "../../../shared/publishing/publish-source.ts";
import { artifactCardDisplayPlan, relativeArtifactPath } from "./card-plan.ts";
import { imageToUiArtifactTarget } from "./image-to-ui-target.ts";

const planOf = (...paths: string[]) => artifactCardDisplayPlan(paths.map((path) => ({ path })));

// With two src folders the first one marks the root, so the third path gives "a". A marker with no
// folder above it gives null.
test.each([
  ["site/Dist/INDEX.HTML", "html-file site/Dist/INDEX.HTML"],
  ["app/src/index.html", "html-file app/src/index.html"],
  ["a\\src\\b\\src\\c.ts", "node-project a"],
  ["app/vite.config.mts", "node-project app"],
  ["package.json", null],
  ["/src/x.ts", null],
])("%s is published as %s", (path, expected) => {
  const source = cloudflarePublishSourceForArtifact(path);
  expect(source && `${source.kind} ${source.sourcePath}`).toBe(expected);
});

test("three files of a project share a card; a folder that only begins alike isn't part of it", () => {
  // README.md alone doesn't make "site" a project, so src/a.ts becomes publishPath. SITE joins
  // because case and slash direction are ignored.
  const { projectGroups, files } = planOf("site/README.md", "site/src/a.ts", "site2/b.md", "SITE\\package.json");
  expect(projectGroups[0]).toMatchObject({ displayName: "site", publishPath: "site/src/a.ts" });
  expect(projectGroups[0]?.files.map(({ path }) => relativeArtifactPath("site", path))).toEqual([
    "README.md",
    "src/a.ts",
    "package.json",
  ]);
  expect(files.map(({ path }) => path)).toEqual(["site2/b.md"]);
});

test("pages come first, four cards are full, four compact and the rest hidden", () => {
  // z.html ranks first, so it and a to c fill the four full cards.
  const { files, hiddenFiles } = planOf(...[..."abcdefghi"].map((name) => `${name}.txt`), "z.html");
  expect(files.map(({ path, compact }) => (compact ? path[0] : path[0]?.toUpperCase())).join("")).toBe("ZABCdefg");
  expect(hiddenFiles.map(({ path }) => path)).toEqual(["h.txt", "i.txt"]);
});

/**
 * The fourth case turns "-469f" into "-069f", a version digit outside 1 to 5.
 */
const id = "0f8fad5b-d9cb-469f-a165-70867728950e";

test.each([
  [`C:\\x\\artifacts\\${id}\\${id}\\index.html`, { documentId: id, revisionId: id }],
  [`/x/documents/${id}.JSON`, { documentId: id }],
  [`/x/artifacts/${id}/index.html`, null],
  [`/x/documents/${id.replace("-4", "-0")}.json`, null],
])("the image-to-UI result at %s", (path, target) => expect(imageToUiArtifactTarget(path)).toEqual(target));
