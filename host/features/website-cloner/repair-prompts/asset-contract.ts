import { parseObject } from "../fidelity/evidence-summary.ts";
import { publicPathOf } from "../pack/asset-paths.ts";
import { projectText, type RepairedProject } from "./repaired-project.ts";

const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : "");

function assetLine(address: string, { type, role, name }: Record<string, unknown>): string {
  const label = [type, role, name].map(trimmed).filter(Boolean).join(" / ");
  return label ? `- ${address} (${label})` : `- ${address}`;
}

/** Tells a repair which asset paths exist, since a model would invent friendlier ones. Null without any. */
export function buildWebsiteClonerRepairAssetContract(project: RepairedProject): string | null {
  const listed = parseObject(projectText(project, "ASSET_MANIFEST.json") ?? "")?.assets;
  const assets: Record<string, unknown>[] = Array.isArray(listed) ? listed.map(Object) : [];
  const copied = assets
    .filter(({ reuseStatus, localPath }) => reuseStatus === "copied-local" && typeof localPath === "string")
    .map((asset) => assetLine(publicPathOf(trimmed(asset.localPath)), asset));
  const remote = assets
    .filter(({ reuseStatus, source }) => reuseStatus !== "copied-local" && trimmed(source))
    .map((asset) => assetLine(trimmed(asset.source), asset));
  if (copied.length + remote.length === 0) return null;

  const group = (lead: string, lines: string[]) => (lines.length > 0 ? [lead, ...lines] : []);
  return [
    "Website Cloner asset repair contract:",
    ...group(
      "Copied-local public paths that already exist in the generated project. Use these exact paths; preserve valid existing /images, /videos, /fonts, and /seo references:",
      copied.slice(0, 80),
    ),
    ...group(
      "Remote fallback URLs are allowed only when no copied-local localPath exists for that asset, and must be noted in SOURCE_NOTES.md:",
      remote.slice(0, 24),
    ),
    "Do NOT invent /assets/... paths.",
    "Do NOT rename copied-local assets.",
    "Do NOT replace valid copied-local /images, /videos, /fonts, or /seo paths with friendly filenames.",
  ].join("\n");
}
