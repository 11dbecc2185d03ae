/*
 * Runs the gate on a small sample project and on copies with something damaged, then checks how
 * the resulting texts are classed, how two of them compare as before and after a repair, and what
 * the repair prompt says. The evidence is rendered from the sample pack, so prompt and project
 * agree until a test changes one of them.
 */
import { expect, test } from "vitest";
import { renderTargetEvidencePackForPrompt } from "../pack/render-pack.ts";
import { generatedFiles, samplePack, sampleProject, withReplaced } from "../sample-project.fixture.ts";
import {
  isBlockingWebsiteClonerFidelityFailure,
  isWebsiteClonerFidelityRepairRegression,
  websiteClonerFidelityFailureCategories,
} from "./failures.ts";
import { validateWebsiteClonerFidelity } from "./fidelity-gate.ts";
import { buildWebsiteClonerFidelityRepairPrompt, websiteClonerFidelityRepairBatch } from "./repair-batch.ts";
import { buildWebsiteClonerInMemoryFidelityRepairContract } from "./repair-contract.ts";

const prompt = renderTargetEvidencePackForPrompt(samplePack);
const [data, page, footer] = ["src/lib/site-data.ts", "src/app/page.tsx", "src/components/Footer.tsx"];

/**
 * Maps a path to its new content; undefined takes the file out of the project.
 */
type Changes = Record<string, string | undefined>;
const failureOf = (changes: Changes, evidence = prompt) =>
  validateWebsiteClonerFidelity(generatedFiles({ ...sampleProject, ...changes }), evidence);

test("a faithful project passes, and a stray class name only warns", () => {
  expect(failureOf({})).toBeNull();
  // One unstyled name is below the four that make a mismatch, so the gate returns a text although
  // nothing blocks. A result other than null therefore doesn't yet mean that the project failed.
  const warning = failureOf(withReplaced(footer, "<footer>", '<footer className="end">'))!;
  expect([warning, isBlockingWebsiteClonerFidelityFailure(warning)]).toEqual([
    "Structural failures: class names without a selector: end",
    false,
  ]);
});

// Each damage is cut so that it trips one category and no neighbour. Emptying one image path, for
// example, leaves 3 of 4 images in use, which still meets the minimum, and the hidden strip
// borrows the class "bar" because the sheet has a selector for it.
test.each<[string, Changes]>([
  ["missing target evidence groups", withReplaced(data, "Order a box", "Buy")],
  ["forbidden hallucination terms", withReplaced(data, "© Tea & Co", "Lorem ipsum")],
  ["evidence v3 artifacts missing from collected files", { "BEHAVIORS.md": undefined }],
  ['next.config.mjs must set output to "export"', { "next.config.mjs": "export default {}" }],
  ["package.json must pin next/react/typescript", withReplaced("package.json", '"next": "', '"next": "^')],
  ["missing section component", { [footer]: undefined }],
  ["src/app/page.tsx must render all evidenced sections", withReplaced(page, "<Teas />", "")],
  ["unreferenced generated component", { "src/components/Spare.tsx": "export default null" }],
  ["import path casing mismatch", withReplaced(page, "components/Header", "components/header")],
  [
    "hidden target-term strip",
    withReplaced(footer, "<footer>", `<footer><p className="bar" hidden>${samplePack.targetTerms.join(" ")}</p>`),
  ],
  ["jsx/css class mismatch", withReplaced(footer, "<footer>", '<footer className="flex p-4 mt-2 md:block">')],
  ["copied local assets must be referenced", withReplaced(data, "/images/a.png", "")],
  ["stateful asset variants must not be rendered as ordinary content", withReplaced(data, "hoverImage", "cardImage")],
  [
    "stateful asset variants must not be rendered as ordinary content",
    withReplaced("src/app/globals.css", "flex", "flex; background: url(/images/b-lit.png)"),
  ],
])("a damaged project fails with exactly: %s", (category, changes) => {
  expect([...websiteClonerFidelityFailureCategories(failureOf(changes))]).toEqual([category]);
});

test("a hero video must be played, and without a summary in the prompt the project's snapshot serves", () => {
  const video = { ...samplePack.assets[1]!, localPath: "public/videos/hills.mp4" };
  const evidence = renderTargetEvidencePackForPrompt({ ...samplePack, assets: [video] });
  // The data names the film here but no element plays it, which is still a failure. Adding a video
  // element to the footer is what makes the project pass.
  const named = withReplaced(data, "footer:", 'film: "/videos/hills.mp4", footer:');
  expect(failureOf(named, evidence)).toContain("hero video evidence must be rendered");
  expect(failureOf({ ...named, ...withReplaced(footer, "<footer>", "<footer><video />") }, evidence)).toBeNull();
  // Removing both paths leaves 2 of 4 images in use, below the minimum of 3.
  expect(failureOf(withReplaced(data, /\/images\/[ab]\.png/g, ""), "")).toContain("2/4 referenced");
});

const usage = (used: number) =>
  `Structural failures: copied local image utilization below threshold: ${used}/10 referenced`;

// In order: using fewer images, 5 after 6, is a regression, and so is a new failure category even
// though the count rises from 5 to 6. Losing a category while gaining a mere warning is not.
// Without texts the two counts decide, here 1 of 3 after 2. A repair that clears the failure is no
// regression.
test.each<[Parameters<typeof isWebsiteClonerFidelityRepairRegression>, boolean]>([
  [[usage(6), usage(5)], true],
  [[usage(5), `${usage(6)}; JSX/CSS class mismatch: a`], true],
  [[`${usage(5)}; JSX/CSS class mismatch: a`, `${usage(5)}; a mere warning`], false],
  [[null, null, { used: 2, total: 3 }, { used: 1, total: 3 }], true],
  [[usage(5), null], false],
])("repair %# is a regression or not", (sides, isRegression) => {
  expect(isWebsiteClonerFidelityRepairRegression(...sides)).toBe(isRegression);
});

test("a repair is told the assets and class names, and asks for components before the page", () => {
  const repairContract = buildWebsiteClonerInMemoryFidelityRepairContract(generatedFiles(sampleProject), prompt);
  // The page and the sheet have to wait, so this batch holds the footer alone.
  const files = websiteClonerFidelityRepairBatch([page, footer, "src/app/globals.css"]);
  const repair = {
    basePrompt: prompt,
    projectLabel: "Clone",
    projectDirectory: "/site",
    fidelityFailure: "x",
    repairContract,
  };
  // The footer was returned before under another spelling but is in this batch again, so the
  // completed list names the data module alone.
  expect(
    buildWebsiteClonerFidelityRepairPrompt({
      ...repair,
      files,
      returnedFiles: [data, "SRC\\components\\Footer.tsx"],
    }).split("\n"),
  ).toEqual(
    expect.arrayContaining([
      "- /images/b-lit.png (section: section-3; role: page asset; name: asset-5; state: hover)",
      "Minimum copied-local image usage: 3 of 4",
      "Current CSS selectors already present: bar, cards, hero",
      `Already completed: ${data}`,
      `Files of this response: ${footer}`,
    ]),
  );
});
