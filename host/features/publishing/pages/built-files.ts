// What in the folder of a site comes from its build, as opposed to what somebody keeps there.
import { sep } from "node:path";
import { isEditedCopy } from "../site/edited-copy.ts";
import { ownFolders } from "../site/own-folders.ts";

const pageOrScript = /\.(?:html|m?js|css)(?:\.map)?$/i;
/** The names that frameworks give to the data of pages, feeds and searches. Their own names begin with "_". */
const siteData =
  /(?:^|[\\/])(?:_.*|(?:page|app)-data.*|(?:feed|rss|atom|sitemap|search|manifest)[^\\/]*)\.(?:json|txt|xml|webmanifest)$/i;
const dataEnding = /\.(?:json|txt|xml|data)$/i;

/**
 * Recognises what a build writes itself among the files of a site. Any other may hold what somebody has stored there
 * since.
 */
export function builtFileTest(names: Iterable<string>): (name: string) => boolean {
  const all = new Set(names);
  // "about.txt" beside "about.html" holds the page's texts once more.
  const isOfPage = (name: string) => dataEnding.test(name) && all.has(name.replace(dataEnding, ".html"));
  return (name) =>
    (pageOrScript.test(name) || siteData.test(name) || isOfPage(name)) &&
    !isEditedCopy(name) &&
    !name.split(sep).some((part) => part === ".git" || ownFolders.has(part));
}
