import { domainFromUrl } from "../../../../shared/approvals/domain-rules.ts";
import { MAX_LABEL_LENGTH, type TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import { normalizedWebSourceUrl, siteIconServiceHost } from "../../web-address.ts";
import { type EntryResult, toolTimelineKind } from "./action-kinds.ts";

/** A page that a search found or a fetch read. */
export interface ToolTimelineWebSource {
  url: string;
  title: string;
  domain: string;
  /** Empty until the call has succeeded. */
  faviconUrl: string;
  /** Empty when no service has icons for sites without one. */
  faviconFallbackUrl: string;
}

// The links of a text with their labels, and its bare addresses. No address ends in punctuation.
const linkOrAddress =
  /\[([^[\]]+)\]\((https?:\/\/[^\s)]*[^\s),.;])|https?:\/\/[^\s<>"')\]，。、；：！？（）《》「」【】“”]*[^\s<>"')\]，。、；：！？（）《》「」【】“”,.;]/gi;

/** Every page that an entry names, each once: what its summary lists first, then what its text links to or mentions. */
export function toolTimelineWebSources(entry: TaskTimelineEntry, result?: EntryResult): ToolTimelineWebSource[] {
  return [...pagesOf(entry, result).values()];
}

/** The page that a row stands for with its link and icon: the one that was fetched. */
export function toolTimelineEntryWebSource(
  entry: TaskTimelineEntry,
  result?: EntryResult,
): ToolTimelineWebSource | undefined {
  if (toolTimelineKind(entry, result) !== "fetch") return undefined;
  const pages = fetchedPages(entry, result);
  const target = normalizedWebSourceUrl(fetchTarget(entry));
  return pages.find(({ url }) => url === target?.href) ?? pages[0];
}

/** The pages listed in an open row, without one that its title links to. */
export function toolTimelineExpandedWebSources(
  entry: TaskTimelineEntry,
  result: EntryResult,
  title: string,
): ToolTimelineWebSource[] {
  const isFetch = toolTimelineKind(entry, result) === "fetch";
  const sources = isFetch ? fetchedPages(entry, result) : toolTimelineWebSources(entry, result);
  return sources.filter(({ url }) => !title.includes(url));
}

/** A page that was read is full of links, which are no sources of the answer. */
function fetchedPages(entry: TaskTimelineEntry, result: EntryResult): ToolTimelineWebSource[] {
  const pages = pagesOf(entry, result);
  const named = [...(result?.resultSummary?.sources ?? []).map(({ url }) => url), fetchTarget(entry)];
  const addresses = named.flatMap((url) => normalizedWebSourceUrl(url) ?? []);
  return [...new Set(addresses.flatMap((address) => pages.get(pageKey(address)) ?? []))];
}

type Pages = ReadonlyMap<string, ToolTimelineWebSource>;

/** Each row asks on every render, and a page that was read can name a thousand others. */
const pagesByEntry = new WeakMap<TaskTimelineEntry, { result: EntryResult; pages: Pages }>();

function pagesOf(entry: TaskTimelineEntry, result: EntryResult): Pages {
  const held = pagesByEntry.get(entry);
  if (held && held.result === result) return held.pages;
  const pages = readPages(entry, result);
  pagesByEntry.set(entry, { result, pages });
  return pages;
}

function readPages(entry: TaskTimelineEntry, result: EntryResult): Pages {
  const pages = new Map<string, ToolTimelineWebSource>();
  const kind = toolTimelineKind(entry, result);
  if (kind !== "search" && kind !== "fetch") return pages;
  const summarized = result?.resultSummary?.sources ?? [];
  const text = [entry.detail, entry.text, result?.command?.stdout].filter(Boolean).join("\n");
  const mentioned = [...text.matchAll(linkOrAddress)].map(([whole, title, url = whole]) => ({ url, title }));
  const fetched = kind === "fetch" ? [{ url: fetchTarget(entry), title: summarized[0]?.title }] : [];
  for (const { url, title } of [
    ...summarized,
    ...mentioned.filter((link) => link.title),
    ...mentioned.filter((link) => !link.title),
    ...fetched,
  ]) {
    const address = normalizedWebSourceUrl(url);
    if (!address) continue;
    const key = pageKey(address);
    // Asking for an icon reaches the site too, which the network rules may just have refused.
    const icons = entry.status !== "completed" && { faviconUrl: "", faviconFallbackUrl: "" };
    pages.set(key, { ...webSource(address, title, pages.get(key)), ...icons });
  }
  return pages;
}

/** Empty for a longer address, of which the entry holds only the beginning. */
function fetchTarget({ toolRef }: TaskTimelineEntry): string {
  const target = toolRef?.target ?? "";
  return target.length < MAX_LABEL_LENGTH ? target : "";
}

function webSource(
  { href, origin }: URL,
  title: string | null | undefined,
  known: ToolTimelineWebSource | undefined,
): ToolTimelineWebSource {
  const domain = domainFromUrl(href);
  const knownTitle = known && known.title !== domain ? known.title : undefined;
  const iconQuery = `domain_url=${encodeURIComponent(origin)}&sz=64`;
  return {
    url: href,
    title: knownTitle ?? (title?.trim() || domain),
    domain,
    faviconUrl: `${origin}/favicon.ico`,
    faviconFallbackUrl: siteIconServiceHost && `https://${siteIconServiceHost}/s2/favicons?${iconQuery}`,
  };
}

/** Places within one page share it. */
function pageKey({ origin, pathname, search }: URL): string {
  return origin + pathname + search;
}
