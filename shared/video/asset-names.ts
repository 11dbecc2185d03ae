export const PICTURE_EXTENSIONS = [".png", ".jpg", ".jpeg", ".webp", ".gif", ".svg"] as const;

/** The kinds of file that a scene can use. */
export const ASSET_EXTENSIONS = [
  ...PICTURE_EXTENSIONS,
  ...[".mp4", ".webm", ".mov", ".mp3", ".wav", ".m4a", ".woff", ".woff2", ".ttf", ".otf"],
] as const;

export const hasAssetExtension = (name: string): boolean =>
  ASSET_EXTENSIONS.some((extension) => name.toLowerCase().endsWith(extension));

/** Lower-case letters, digits and hyphens. */
export function slug(text: string, fallback: string): string {
  const words = text.toLowerCase().match(/[a-z0-9]+/g);
  return words?.join("-").slice(0, 96) ?? fallback;
}

/** The name by which a scene refers to the bound material at `index` (from 0), such as "asset-001-ui-image". */
export function assetAlias(index: number, role: string): string {
  return `asset-${String(index + 1).padStart(3, "0")}-${slug(role, "material")}`;
}
