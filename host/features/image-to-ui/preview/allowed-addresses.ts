import {
  LIBRARY_FILES,
  LIBRARY_ORIGINS,
  type LibraryFile,
  PICTURE_ORIGINS,
} from "../../../../shared/image-to-ui/library-files.ts";
import type { PageRequest } from "../../../../shared/system/hidden-pages.ts";

const files: LibraryFile[] = Object.values(LIBRARY_FILES);
const addressOf = ({ address }: LibraryFile) => new URL(address).href;

/** To this file the style framework's bare address leads. */
const CSS_FRAMEWORK = `${LIBRARY_ORIGINS.cssFramework}/3.4.17`;

const ALLOWED_URLS = new Set(files.map(addressOf));
const SELF_CONTAINED = new Set([CSS_FRAMEWORK, ...files.filter((file) => file.selfContained).map(addressOf)]);

const ionicFolder = RegExp.escape(new URL(".", LIBRARY_FILES.ionicModule.address).href);
const ALLOWED_DYNAMIC_URLS = [
  new RegExp(String.raw`^${RegExp.escape(LIBRARY_ORIGINS.cssFramework)}/\d+\.\d+\.\d+$`),
  // The components and icons that the framework loads when a page uses them.
  new RegExp(String.raw`^${ionicFolder}(?:[\w-]+(?:\.[\w-]+)*\.js|svg/[\w-]+\.svg)$`),
];

const iconFiles =
  /^\/ajax\/libs\/font-awesome\/\d+\.\d+\.\d+\/(?:css\/[a-z-]+(?:\.min)?\.css|webfonts\/fa-[a-z\d-]+\.(?:woff2?|ttf|eot|svg))$/;
const avatarParameters = ["seed", "size", "scale", "backgroundColor", "radius", "flip", "rotate"];
const photoParameters = ["w", "h", "auto", "fit", "crop", "q", "fm", "dpr", "ixid", "ixlib"];

export function isAllowedImageToUiPreviewUrl(address: string): boolean {
  const url = URL.parse(address);
  if (url?.protocol !== "https:" || url.username || url.password || url.search || url.hash) return false;
  return ALLOWED_URLS.has(url.href) || ALLOWED_DYNAMIC_URLS.some((pattern) => pattern.test(url.href));
}

/** What a page may load from an address: a library's file, a stand-in picture or nothing. */
export function offlineResourceType(address: string): "catalog" | "image" | undefined {
  const { protocol, username, password, port, hash, search, searchParams, origin, pathname } = new URL(address);
  if (protocol !== "https:" || username || password || port || hash) return undefined;
  if (isAllowedImageToUiPreviewUrl(address)) return "catalog";
  const hasOnly = (names: readonly string[]) => [...searchParams.keys()].every((name) => names.includes(name));
  switch (origin) {
    case LIBRARY_ORIGINS.libraries:
      return !search && iconFiles.test(pathname) ? "catalog" : undefined;
    case PICTURE_ORIGINS.avatars:
      return /^\/\d+\.x\/[a-z-]+\/svg$/.test(pathname) && hasOnly(avatarParameters) ? "image" : undefined;
    case PICTURE_ORIGINS.photos:
      return /^\/photo-[A-Za-z\d-]+$/.test(pathname) && hasOnly(photoParameters) ? "image" : undefined;
    default:
      return undefined;
  }
}

/** The file that is really loaded for an address. */
export const pinnedAddress = (address: string): string =>
  URL.parse(address)?.href === `${LIBRARY_ORIGINS.cssFramework}/` ? CSS_FRAMEWORK : address;

export const isSelfContainedScript = (address: string): boolean => SELF_CONTAINED.has(address);

/** A page in a preview window may load these files and its own data, and go nowhere. */
export function isAllowedImageToUiPreviewRequest({ address, method, kind }: PageRequest): boolean {
  if (kind === "document" || kind === "frame" || method !== "GET") return false;
  const url = URL.parse(address);
  if (url?.protocol === "data:" || url?.protocol === "blob:") return true;
  if (url?.protocol !== "https:") return false;
  // Style sheets name legacy fonts with an empty query and a fragment, which no server sees.
  url.hash = "";
  const type = offlineResourceType(url.href.replace(/\?$/, ""));
  return type === "catalog" || (type === "image" && kind === "image");
}
