import { statIfPresent } from "../../knowledge/vault/vault-files.ts";

export const isEditedCopy = (path: string): boolean => /-edited(?:-earlier(?:-\d+)?)?\.html$/.test(path);

export const editedCopyOf = (pagePath: string): string => pagePath.replace(/\.html?$/i, "-edited.html");

/** The edited copy goes on in the page's place, until somebody changes the page itself. */
export function latestVersionOf(pagePath: string): string {
  const copyPath = editedCopyOf(pagePath);
  const [page, copy] = copyPath === pagePath ? [] : [pagePath, copyPath].map(statIfPresent);
  return page && copy?.isFile() && copy.mtimeMs >= page.mtimeMs ? copyPath : pagePath;
}
