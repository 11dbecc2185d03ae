// Whether the page uses the files that were copied from the site. `renderCode` and `dataText` are in lower case.
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import { isSmallIcon } from "../pack/asset-paths.ts";
import {
  type CopiedAsset,
  copiedLocalAssetsFromSummary,
  type EvidenceSummary,
  isStateVariant,
  summaryOfProject,
} from "./evidence-summary.ts";
import { dataTextOf, websiteClonerGeneratedRenderCodeText } from "./project-texts.ts";

export interface ImageUsage {
  used: number;
  total: number;
}

const readsSections = (renderCode: string) => /sitedata\.sections/i.test(renderCode);

export function copiedLocalAssetFailuresFromSummary(
  summary: EvidenceSummary,
  renderCode: string,
  dataText: string,
): string[] {
  const reached = /\bsite(?:data|assets)\b/i.test(renderCode) ? `${renderCode}\n${dataText}` : renderCode;
  const unused = copiedLocalAssetsFromSummary(summary).filter(
    (asset) => !isStateVariant(asset) && !reached.includes(asset.publicPath),
  );
  return firstDistinct(
    unused.map(({ writtenPath }) => writtenPath),
    12,
  );
}

export function usableImages(summary: EvidenceSummary): CopiedAsset[] {
  return copiedLocalAssetsFromSummary(summary).filter(
    (asset) =>
      !isStateVariant(asset) &&
      !isSmallIcon(asset.publicPath) &&
      (asset.type.includes("image") || /\.(?:png|jpe?g|webp|gif|svg|avif|ico)$/.test(asset.publicPath)),
  );
}

/** Null for so few images that no share is demanded. */
export const minimumImageUsage = (total: number): number | null => (total < 4 ? null : Math.ceil((total * 7) / 10));

export function copiedLocalImageUsageFromSummary(
  summary: EvidenceSummary,
  renderCode: string,
  dataText: string,
): ImageUsage {
  const reached = readsSections(renderCode) ? `${renderCode}\n${dataText}` : renderCode;
  const images = usableImages(summary);
  return { used: images.filter(({ publicPath }) => reached.includes(publicPath)).length, total: images.length };
}

export function websiteClonerCopiedLocalImageUsageFromFiles(
  files: readonly GeneratedFile[],
  evidencePrompt: string,
): ImageUsage {
  const summary = summaryOfProject(files, evidencePrompt);
  return copiedLocalImageUsageFromSummary(summary, websiteClonerGeneratedRenderCodeText(files), dataTextOf(files));
}

export function copiedLocalImageUtilizationFailureFromSummary(
  summary: EvidenceSummary,
  renderCode: string,
  dataText: string,
): string | null {
  const { used, total } = copiedLocalImageUsageFromSummary(summary, renderCode, dataText);
  if (used >= (minimumImageUsage(total) ?? 0)) return null;
  return `copied local image utilization below threshold: ${used}/${total} referenced (need at least 70%)`;
}

export function heroVideoFailureFromSummary(
  summary: EvidenceSummary,
  renderCode: string,
  dataText: string,
): string | null {
  const heroVideos = copiedLocalAssetsFromSummary(summary)
    .filter(({ publicPath, type }) => /\.(?:mp4|webm|mov)$/.test(publicPath) || type.includes("video"))
    .filter(({ section, role, name }) => section === "hero" || /hero|banner|background/.test(`${role} ${name}`));
  const isNamed = heroVideos.some(({ publicPath }) => renderCode.includes(publicPath) || dataText.includes(publicPath));
  if (heroVideos.length === 0 || (isNamed && /<video\b/i.test(renderCode))) return null;
  return "hero video evidence must be rendered with <video> using the captured local /videos path";
}

export function siteDataSectionsConsumptionFailure(
  summary: EvidenceSummary,
  renderCode: string,
  dataText: string,
): string | null {
  const hasSections =
    Array.isArray(summary?.pageTopology) && summary.pageTopology.length >= 3 && /\bsections\s*:/i.test(dataText);
  if (!hasSections || readsSections(renderCode)) return null;
  return "section components must consume siteData.sections instead of local hardcoded card arrays";
}
