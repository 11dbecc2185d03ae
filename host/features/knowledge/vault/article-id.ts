import { join, relative, sep } from "node:path";
import { withoutDeviceName } from "../../../../shared/paths.ts";
import { statsOf } from "../../../core/path-identity.ts";

/** An id that stays inside the vault, out of its hidden folders, and is a valid path on every platform. */
export function sanitizeArticleId(requested: string): string {
  const articleId = requested
    .normalize("NFC")
    .trim()
    .replace(/\.md$/, "")
    .split(/[/\\]/)
    .map((segment) => segment.replace(/[\p{Cc}<>:"|?*]/gu, "-").replace(/^[.\s]+|[.\s]+$/g, ""))
    .filter(Boolean)
    .map(withoutDeviceName)
    .join("/");
  if (!articleId) throw new Error(`Invalid knowledge-base article id: ${JSON.stringify(requested)}`);
  return articleId;
}

/** An article that is there keeps its name, also one that another system couldn't store, such as "Why?". */
export function presentOrSafeId(vaultDir: string, requested: string): string {
  const given = requested.trim().replace(/\.md$/, "");
  const isInVault = !/[\\\p{Cc}]/u.test(given) && given.split("/").every((segment) => /^[^.]/.test(segment));
  return isInVault && statsOf(pathForArticle(vaultDir, given))?.isFile() ? given : sanitizeArticleId(requested);
}

export function pathForArticle(vaultDir: string, articleId: string): string {
  return join(vaultDir, `${articleId.replaceAll("\\", "/").replace(/^\.\//, "")}.md`);
}

export function articleIdOfPath(vaultDir: string, path: string): string {
  return relative(vaultDir, path).replaceAll(sep, "/").replace(/\.md$/, "");
}

export const lastSegment = (articleId: string): string => articleId.slice(articleId.lastIndexOf("/") + 1);

/** Keeps the letters of every script: without them all Chinese titles would share one id. */
export function slugForArticle(text: string): string {
  const dashed = text
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, "-")
    .replace(/^-/, "");
  return [...dashed].slice(0, 60).join("").replace(/-$/, "") || "note";
}

/** The base if it is free, else the first free one of "base-2", "base-3" and so on. */
export function firstFreeName(base: string, isTaken: (name: string) => boolean): string {
  let name = base;
  for (let number = 2; isTaken(name); number++) name = `${base}-${number}`;
  return name;
}
