// The addresses under which papers publish their code and data.

import { words } from "../../../shared/text/words.ts";
import type { PaperResourceCandidate } from "./resource-request.ts";

export const CODE_HOST = "github.com";
const MODEL_HUB = "huggingface.co";
const DATA_HOSTS = ["kaggle.com", "zenodo.org", "figshare.com"];
const PAPER_INDEX = "paperswithcode";

const hostPattern = (...hosts: string[]) =>
  String.raw`https?://(?:www\.)?(?:${hosts.join("|").replaceAll(".", "\\.")})/`;

const REPOSITORY_URL = new RegExp(String.raw`^${hostPattern(CODE_HOST)}([^/\s?#]+)/([^/\s?#]+)`, "i");
const SPLIT_REPOSITORY_URL = new RegExp(String.raw`(${hostPattern(CODE_HOST)})\s+([\w.-]+)\s*/\s*([\w.-]+)`, "gi");
/** A line ends within an address only after one of these marks, which belong to it. */
const WRAPPED_URL = new RegExp(
  String.raw`${hostPattern(CODE_HOST, MODEL_HUB, ...DATA_HOSTS, `${PAPER_INDEX}.com`)}(?:[^\s"'<>]|(?<=[-_/])[ \t]*\n[ \t]*(?=\w))+`,
  "gi",
);
/** Addresses of data also break elsewhere. What follows then looks like a part of one, and not like a word. */
const SPLIT_DATA_URL = new RegExp(
  String.raw`(${hostPattern(MODEL_HUB, ...DATA_HOSTS, `${PAPER_INDEX}.com`)}[^\s"'<>]*)[^\S\n]*\n\s*(?!https?:)([\w.~-]*[/?=&%#_][\w.~:/?#[\]@!$&'()*+,;=%-]*)`,
  "gi",
);
/** What some papers set as the hyphen at the end of a line. */
const OTHER_HYPHENS = /[\u00ad\u2010\u2011](?=[ \t]*\n)/g;

/** The service's own pages, whose addresses look like an owner's. */
const serviceOwnPages = new Set(
  words(`
    about account apps blog collections contact customer-stories enterprise events
    features github login marketplace models new notifications orgs organizations
    pricing readme search security settings site sponsors team teams topics users
  `),
);

/** Joins the addresses that text extraction broke across lines. */
export function normalizePaperResourceScanText(text: string): string {
  return text
    .replaceAll("\r", "")
    .replace(OTHER_HYPHENS, "-")
    .replace(SPLIT_REPOSITORY_URL, "$1$2/$3")
    .replace(WRAPPED_URL, (url) => url.replace(/\s+/g, ""))
    .replace(SPLIT_DATA_URL, "$1$2");
}

/** Takes off the marks of the sentence in which the address stands. */
export function normalizePaperResourceUrl(match: string): string {
  const url = match.trim().replace(/[，。；：、）】》].*/, "");
  // With a look back, a long run of marks within the address is read once, and not again from each of them.
  return url.replace(url.includes("(") ? /(?<![.,;:!?\]}])[.,;:!?\]}]+$/ : /(?<![.,;:!?)\]}])[.,;:!?)\]}]+$/, "");
}

export function normalizeGithubRepoUrl(url: string): string | null {
  const [, owner, repository] = REPOSITORY_URL.exec(normalizePaperResourceUrl(url)) ?? [];
  if (!owner || !repository || serviceOwnPages.has(owner.toLowerCase())) return null;
  return `https://${CODE_HOST}/${owner}/${repository.replace(/\.git$/i, "")}`;
}

export function classifyPaperResourceUrl(url: string): PaperResourceCandidate["kind"] {
  if (normalizeGithubRepoUrl(url)) return "github";
  return /\bdata-?sets?\b|zenodo\.org\/records?\/|\.(csv|jsonl|parquet|zip|tar\.gz)$/i.test(url) ? "dataset" : "web";
}

export function isOnResourceHost(url: string): boolean {
  return [CODE_HOST, MODEL_HUB, ...DATA_HOSTS, PAPER_INDEX].some((host) => url.toLowerCase().includes(host));
}

export function labelFromResourceUrl(url: string): string {
  const parsed = URL.parse(url);
  if (!parsed) return url;
  const { hostname, pathname } = parsed;
  const segments = pathname.split("/").filter(Boolean);
  if (segments.length >= 2 && hostname.endsWith(CODE_HOST)) return segments.slice(0, 2).join("/");
  if (segments.length >= 2 && hostname.includes(MODEL_HUB)) return segments.slice(0, 3).join("/");
  return segments.slice(-2).join("/") || hostname;
}
