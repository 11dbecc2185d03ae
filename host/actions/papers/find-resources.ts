// Finds a paper's resources among the addresses in its text and among search results.

import type { PaperResourceCandidate } from "./resource-request.ts";
import {
  classifyPaperResourceUrl,
  isOnResourceHost,
  labelFromResourceUrl,
  normalizeGithubRepoUrl,
  normalizePaperResourceScanText,
  normalizePaperResourceUrl,
} from "./resource-urls.ts";

interface SearchSource {
  url: string;
  canonicalUrl?: string | null;
  title?: string | null;
  snippet?: string | null;
  query?: string | null;
}

/**
 * Each of the three lists has to match somewhere in the prompt. "Download the paper pdf" names a
 * paper and the wish to fetch, but no resource, so it yields false.
 */
export function wantsPaperResourceDownload(prompt: string): boolean {
  return [
    /论文|文献|paper|article|pdf/i,
    /下载|download|clone|克隆|拉取|保存到|workspace|本地|目录/i,
    /开源|数据集|dataset|仓库|代码库|github|repo|项目主页|资源|artifact/i,
  ].every((words) => words.test(prompt));
}

export function extractPaperResourceCandidatesFromText(text: string): PaperResourceCandidate[] {
  const matches = normalizePaperResourceScanText(text).match(/https?:\/\/[^\s"'<>]+/gi) ?? [];
  const candidates = matches.flatMap((match): PaperResourceCandidate[] => {
    const url = normalizeGithubRepoUrl(match) ?? normalizePaperResourceUrl(match);
    const kind = classifyPaperResourceUrl(url);
    // The host matters for plain web links alone: a page on example.org is dropped, while a .zip
    // file there counts as a dataset and stays.
    if (kind === "web" && !isOnResourceHost(url)) return [];
    return [{ label: labelFromResourceUrl(url), url, kind, source: "paper", evidence: "paper-url", verified: true }];
  });
  // The repair has to come before the removal of duplicates: lab/tidenet and lab/Tide_Net are two
  // addresses until both carry the same underscores.
  return dedupePaperResources(repairPaperResourceCandidatesWithText(candidates, text));
}

export function dedupePaperResources(candidates: readonly PaperResourceCandidate[]): PaperResourceCandidate[] {
  // A Map keeps insertion order, so the first spelling of an address survives, at its first
  // position. Case and one closing slash make no difference.
  const byAddress = Map.groupBy(candidates, ({ url }) => url.toLowerCase().replace(/\/$/, ""));
  return [...byAddress.values()].flatMap((same) => same.slice(0, 1));
}

/** Text extraction loses the underscores of underlined links, while the running text still has them. */
export function repairPaperResourceCandidatesWithText(
  candidates: readonly PaperResourceCandidate[],
  text: string,
): PaperResourceCandidate[] {
  const repoTokens = (text.match(/[a-z0-9][\w-]*/gi) ?? []).filter((word) => word.includes("_"));
  return candidates.map((candidate) => {
    const url = candidate.kind === "github" ? restoreGithubRepoUnderscores(candidate.url, repoTokens) : candidate.url;
    return url === candidate.url ? candidate : { ...candidate, url, label: labelFromResourceUrl(url) };
  });
}

export function restoreGithubRepoUnderscores(url: string, repoTokens: readonly string[]): string {
  const [, ownerUrl, repository] = /^(.*\/)([^/]+)$/.exec(normalizeGithubRepoUrl(url) ?? "") ?? [];
  const bare = (name: string) => name.replaceAll("_", "").toLowerCase();
  // Names are compared without underscores and case, so tidenet finds Tide_Net, and the first such
  // word in the text wins. Without a match, or for an address that isn't a repository's, the given
  // url goes back unchanged.
  const token = repository && repoTokens.find((name) => bare(name) === bare(repository));
  return token ? ownerUrl + token : url;
}

export function paperResourcesFromSearchSources(
  sources: readonly SearchSource[],
  paperText: string,
  paperTitle: string | null,
): PaperResourceCandidate[] {
  const candidates = sources.flatMap((source): PaperResourceCandidate[] => {
    const url = repositoryOf(source);
    if (!url) return [];
    const verified = isStrongPaperResourceSearchMatch(source, paperText, paperTitle);
    const evidence = verified ? "search-strong" : "search-weak";
    return [{ label: labelFromResourceUrl(url), url, kind: "github", source: "github-search", evidence, verified }];
  });
  return dedupePaperResources(candidates);
}

export function isStrongPaperResourceSearchMatch(
  source: SearchSource,
  paperText: string,
  paperTitle: string | null,
): boolean {
  const url = repositoryOf(source);
  const words = url ? normalizeEvidenceText(labelFromResourceUrl(url)).split(" ") : [];
  const tokens = [...new Set(words)].filter((word) => word.length >= 3);
  if (tokens.length === 0) return false;

  const { title, snippet, query } = source;
  const haystack = normalizeEvidenceText(paperText, paperTitle, title, snippet, query);
  // For ocean-lab/tidenet the tokens are ocean, lab and tidenet, and two of them must occur, even
  // inside longer words. A label with a single token needs just that one.
  if (tokens.filter((token) => haystack.includes(token)).length >= Math.min(2, tokens.length)) return true;
  const titleStart = normalizeEvidenceText(paperTitle).slice(0, 32);
  // Any text contains the empty string, so a paper without a title has to be ruled out first.
  return titleStart !== "" && normalizeEvidenceText(title, snippet).includes(titleStart);
}

const repositoryOf = ({ canonicalUrl, url }: SearchSource) => normalizeGithubRepoUrl(canonicalUrl || url);

/**
 * Null and undefined are joined as nothing. Tide_Net becomes "tide net", since an underscore is
 * neither a letter nor a digit.
 */
function normalizeEvidenceText(...texts: (string | null | undefined)[]): string {
  return (
    texts
      .join(" ")
      .toLowerCase()
      .match(/[\p{L}\p{N}]+/gu) ?? []
  ).join(" ");
}
