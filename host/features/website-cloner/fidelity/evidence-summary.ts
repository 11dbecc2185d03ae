// Reads the evidence pack back from a prompt. Whatever is missing or of another type reads as empty.
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import { assetFileName, publicPathOf } from "../pack/asset-paths.ts";
import { PACK_SCHEMA, SUMMARY_MARKER } from "../pack/pack-records.ts";
import { findWebsiteClonerMatchingBrace } from "../site-data/source-scanner.ts";
import { websiteClonerFileText } from "./project-texts.ts";

export type EvidenceSummary = Record<string, unknown> | null;

export interface CopiedAsset {
  /** In lower case, as the texts in which it is searched. */
  publicPath: string;
  /** With the letter case of its file. */
  writtenPath: string;
  type: string;
  role: string;
  name: string;
  section: string;
  state: string;
}

export function parseObject(json: string): EvidenceSummary {
  try {
    const value = JSON.parse(json);
    return typeof value === "object" ? value : null;
  } catch {
    // Each caller treats this as a missing record.
    return null;
  }
}

export function extractStructuredWebsiteEvidenceSummary(evidencePrompt: string): EvidenceSummary {
  const marker = evidencePrompt.indexOf(SUMMARY_MARKER);
  const opening = marker < 0 ? -1 : evidencePrompt.indexOf("{", marker);
  const closing = opening < 0 ? null : findWebsiteClonerMatchingBrace(evidencePrompt, opening);
  return closing === null ? null : parseObject(evidencePrompt.slice(opening, closing + 1));
}

/** The prompt's summary, or else the one that the project recorded. */
export function summaryOfProject(files: readonly GeneratedFile[], evidencePrompt: string): EvidenceSummary {
  const prompted = extractStructuredWebsiteEvidenceSummary(evidencePrompt);
  if (prompted?.schema === PACK_SCHEMA) return prompted;
  const recorded = parseObject(websiteClonerFileText(files, "TARGET_SNAPSHOT.json"));
  return recorded?.schema === PACK_SCHEMA ? recorded : prompted;
}

const textOf = (value: unknown) => (typeof value === "string" ? value : "");

export function evidenceLabelsFromUnknown(value: unknown): string[] {
  if (!Array.isArray(value)) return [];
  return value.map((item) => (textOf(item) || textOf(item?.name)).trim()).filter(Boolean);
}

export function meaningfulEvidenceTokens(labels: readonly string[]): string[] {
  const pieces = new Set(labels.flatMap((label) => label.split(/[^a-zA-Z\d\u4e00-\u9fff]+/)));
  return [...pieces].filter(
    (piece) => piece.length >= 3 && !/^(?:the|and|for|with|your|you|our|home|more)$/i.test(piece),
  );
}

function assetsOf(summary: EvidenceSummary): Record<string, unknown>[] {
  return summary?.schema === PACK_SCHEMA && Array.isArray(summary.assets) ? summary.assets.map(Object) : [];
}

const isCopied = (asset: Record<string, unknown>) =>
  asset.reuseStatus === "copied-local" && typeof asset.localPath === "string";

export const isStateVariant = ({ state }: Pick<CopiedAsset, "state">): boolean =>
  state === "hover" || state === "active";

export function copiedLocalAssetsFromSummary(summary: EvidenceSummary): CopiedAsset[] {
  return assetsOf(summary)
    .filter(isCopied)
    .map((asset) => {
      const lower = (member: string) => textOf(asset[member]).toLowerCase();
      const writtenPath = publicPathOf(textOf(asset.localPath));
      return {
        publicPath: writtenPath.toLowerCase(),
        writtenPath,
        type: lower("type"),
        role: lower("role"),
        name: lower("name"),
        section: lower("section"),
        state: lower("assetState") || "default",
      };
    });
}

/** Texts of which a faithful page mentions at least one. */
export function evidenceAssetNeedlesFromSummary(summary: EvidenceSummary): string[] {
  const needles = assetsOf(summary).flatMap((asset) => {
    if (isCopied(asset) && isStateVariant({ state: textOf(asset.assetState) })) return [];
    const [source, localPath] = [textOf(asset.source), textOf(asset.localPath)];
    const isUseful =
      /logo|brand|hero|banner|cloud|phone|game|card/i.test(
        [source, localPath, textOf(asset.name), textOf(asset.role)].join(" "),
      ) || /\.(?:png|jpe?g|webp|gif|svg|avif|ico|mp4|webm|woff2?|ttf|otf)(?:[?#]|$)/i.test(source);
    return isUseful ? [source, localPath, assetFileName(source)] : [];
  });
  return firstDistinct(needles, 12);
}
