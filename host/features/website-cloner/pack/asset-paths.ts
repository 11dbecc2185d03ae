import { posix } from "node:path";
import { withoutDeviceName } from "../../../../shared/paths.ts";

const knownExtension = /^\.(?:png|jpe?g|webp|gif|svg|avif|mp4|webm|mov|woff2?|ttf|otf|eot|ico)$/;
const extensionsByType = "svg png jpg jpeg webp gif avif mp4 webm woff2 woff ttf".split(" ");

const withoutQuery = (address: string) => address.replace(/[?#].*/s, "");

/** The last segment of an address or path, without query and fragment. */
export const assetFileName = (address: string): string => withoutQuery(address).split(/[\\/]/).at(-1)!;

export function extensionForWebsiteClonerAsset(source: string, mimeType = ""): string {
  const own = posix.extname(assetFileName(source)).toLowerCase();
  if (knownExtension.test(own)) return own;
  const named = extensionsByType.find((extension) => mimeType.toLowerCase().includes(extension));
  return `.${named?.replace("jpeg", "jpg") ?? "bin"}`;
}

export function localWebsiteClonerAssetPath(source: string, index: number, mimeType = ""): string {
  const base = posix
    .parse(assetFileName(source))
    .name.replace(/[^a-zA-Z\d._-]+/g, "-")
    .replace(/^-+|-+$/g, "")
    .toLowerCase()
    // File systems take 255 bytes.
    .slice(0, 200);
  const name = withoutDeviceName(base || `asset-${index + 1}`) + extensionForWebsiteClonerAsset(source, mimeType);
  return `public/${directoryFor(source, mimeType.toLowerCase())}/${name}`;
}

function directoryFor(source: string, mimeType: string): string {
  const path = withoutQuery(source);
  if (/\.(?:mp4|webm|mov)$/i.test(path) || mimeType.includes("video")) return "videos";
  if (/\.(?:woff2?|ttf|otf|eot)$/i.test(path) || mimeType.includes("font")) return "fonts";
  return /favicon|apple-touch-icon|mask-icon|seo|og-image/i.test(`${source} ${mimeType}`) ? "seo" : "images";
}

/** A small drawing of the page's own markup. Its section names it, and a faithful page may draw it in another way. */
export const isSmallIcon = (path: string): boolean => /(?:^|\/)inline-icon-\w+\.svg$/i.test(path);

/** The address under which the site serves a file of its "public" folder. */
export const publicPathOf = (localPath: string): string => localPath.replaceAll("\\", "/").replace(/^public\//i, "/");
