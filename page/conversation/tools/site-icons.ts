// The icons of cited sites. One that has failed is never requested again.
import type { ToolTimelineWebSource } from "../../runtime/timeline/tools/web-sources.ts";
import { element, icon } from "../element.ts";

interface FaviconState {
  status: "loading" | "loaded" | "failed";
  /** The address that is being tried, or is known to work. */
  url: string;
  fallbackUrl: string;
}

const favicons = new Map<string, FaviconState>();

const faviconStateKey = ({ url }: ToolTimelineWebSource): string => new URL(url).origin;

/** Fills a holder with a site's icon, where there is one, and the icon that shows until that has loaded. */
export function renderToolTimelineIcon(holder: HTMLElement, iconClass: string, source?: ToolTimelineWebSource): void {
  if (source) {
    const image = element("img", { alt: "", loading: "lazy", referrerpolicy: "no-referrer" });
    holder.classList.add("thread-tool-icon-site");
    if (bindCachedFavicon(image, holder, source)) holder.append(image);
    else holder.classList.add("is-fallback");
  }
  holder.append(icon(iconClass));
}

/** Returns false when there is no icon to ask for, or it is known to fail. */
export function bindCachedFavicon(image: HTMLImageElement, holder: Element, source: ToolTimelineWebSource): boolean {
  const key = faviconStateKey(source);
  const favicon = favicons.get(key) ?? {
    status: "loading",
    url: source.faviconUrl,
    fallbackUrl: source.faviconFallbackUrl,
  };
  if (favicon.status === "failed" || !source.faviconUrl) return false;
  favicons.set(key, favicon);
  holder.classList.toggle("is-fallback", favicon.status !== "loaded");
  image.dataset.site = key;
  image.src = favicon.url;
  image.addEventListener("load", () => noteLoaded(image));
  image.addEventListener("error", () => noteFailed(image));
  return true;
}

/** Reads the image itself: by now a render may have given it another site, or a newer attempt another address. */
function currentAttempt(image: HTMLImageElement): FaviconState | undefined {
  const favicon = favicons.get(image.dataset.site ?? "");
  return favicon?.url === image.getAttribute("src") ? favicon : undefined;
}

function noteLoaded(image: HTMLImageElement): void {
  const favicon = currentAttempt(image);
  if (!favicon) return;
  favicon.status = "loaded";
  image.parentElement?.classList.remove("is-fallback");
}

function noteFailed(image: HTMLImageElement): void {
  const favicon = currentAttempt(image);
  if (!favicon) return;
  image.parentElement?.classList.add("is-fallback");
  if (favicon.fallbackUrl && favicon.url !== favicon.fallbackUrl) {
    favicon.status = "loading";
    favicon.url = favicon.fallbackUrl;
    image.src = favicon.url;
  } else {
    favicon.status = "failed";
    image.remove();
  }
}
