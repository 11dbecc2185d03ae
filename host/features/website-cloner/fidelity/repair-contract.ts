/*
 * Turns the evidence and the project's current files into instructions that a repair prompt can
 * carry. The copied assets and the image count come from the summary, the class names and
 * selectors from the files as they stand. Class names are listed in full, because the text asks
 * for a selector for each of them, while the list of selectors stops at 120.
 */
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { minimumImageUsage, usableImages } from "./copied-assets.ts";
import { type CopiedAsset, copiedLocalAssetsFromSummary, summaryOfProject } from "./evidence-summary.ts";
import { appSourceOf, cssClassSelectors, jsxClassNames, styleTextOf } from "./project-texts.ts";

const mostListedAssets = 40;

/**
 * An empty list reads as "(none)", so the phrase before it isn't left hanging.
 */
const listed = (names: string[]) => names.join(", ") || "(none)";

function assetLine(asset: CopiedAsset): string {
  const labels = (["section", "role", "name", "state"] as const).flatMap((member) => {
    // A ";" separates the labels in the finished line, so one inside a value becomes a space. Line
    // breaks do too, as they would split the list item. A value that ends up empty drops its
    // label.
    const value = asset[member]
      .replace(/[\s;]+/g, " ")
      .trim()
      .slice(0, 60);
    return value ? `${member}: ${value}` : [];
  });
  return `- ${asset.writtenPath} (${labels.join("; ")})`;
}

/** What the files of a repair must agree on with each other and with the files that stay. */
export function buildWebsiteClonerInMemoryFidelityRepairContract(
  files: readonly GeneratedFile[],
  evidencePrompt: string,
): string {
  const summary = summaryOfProject(files, evidencePrompt);
  const assets = copiedLocalAssetsFromSummary(summary);
  // With 45 assets, 40 are listed and one more line says that 5 were left out. Below the limit
  // this is negative, which counts as nothing omitted.
  const omitted = assets.length - mostListedAssets;
  const images = usableImages(summary).length;
  // Null means that there are too few images for the rule to apply; 4 images give a minimum of 3.
  const minimum = minimumImageUsage(images);
  return [
    "Website Cloner in-memory fidelity repair contract:",
    "Repair against the current collected project as one cross-file contract. Do not invent isolated file-local replacements.",
    assets.length > 0
      ? "Copied-local public asset paths already present in the project (use these exact paths with the matching section/role):"
      : "No copied-local asset paths are present in the current evidence pack.",
    ...assets.slice(0, mostListedAssets).map(assetLine),
    ...(omitted > 0
      ? [
          `Copied-local asset contract truncated: ${omitted} additional assets remain recorded in TARGET_SNAPSHOT.json and ASSET_MANIFEST.json.`,
        ]
      : []),
    minimum === null
      ? `Copied-local image utilization gate inactive: ${images} images (fewer than 4).`
      : `Minimum copied-local image usage: ${minimum} of ${images}`,
    "State variants marked hover or active do not count as standalone visible cards. Keep them on the same content item under explicit fields such as hoverImage or activeImage, or reference them from matching CSS interaction selectors; never put them in ordinary visible asset arrays.",
    "Assets marked hidden were not visible at the exact capture instant. They may be inactive tab/carousel panels or lazy content: preserve them through the evidenced section interaction or layout, but do not invent duplicate cards/products.",
    `Current JSX class names requiring CSS selectors: ${listed(jsxClassNames(appSourceOf(files)))}`,
    `Current CSS selectors already present: ${listed(cssClassSelectors(styleTextOf(files)).slice(0, 120))}`,
    "When regenerating JSX, keep class names coherent with the current project. When regenerating src/app/globals.css, define selectors for every class in the current JSX class list.",
  ].join("\n");
}
