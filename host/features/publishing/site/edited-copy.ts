import { existsSync } from "node:fs";
import { statIfPresent } from "../../knowledge/vault/vault-files.ts";

export const isEditedCopy = (path: string): boolean => /-edited(?:-earlier(?:-\d+)?)?\.html$/.test(path);

export const editedCopyOf = (pagePath: string): string => pagePath.replace(/\.html?$/i, "-edited.html");

/** The page that an edited copy continues. Any other is returned as it is. */
export function originalOf(pagePath: string): string {
  const stem = pagePath.replace(/-edited\.html$/, "");
  const isThere = (path: string) => stem !== pagePath && existsSync(path);
  return [".html", ".htm", ".HTML", ".HTM"].map((ending) => stem + ending).find(isThere) ?? pagePath;
}

/** The edited copy goes on in the page's place, until somebody changes the page itself. */
export function latestVersionOf(pagePath: string): string {
  const copyPath = editedCopyOf(pagePath);
  const [page, copy] = copyPath === pagePath ? [] : [pagePath, copyPath].map(statIfPresent);
  return page && copy?.isFile() && copy.mtimeMs >= page.mtimeMs ? copyPath : pagePath;
}
