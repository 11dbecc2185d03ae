// Whether what the browser was shown is the site at all.
import { isSmallIcon } from "../pack/asset-paths.ts";
import type { WebsiteClonerCrawlability } from "./capture-records.ts";
import type { PageReport } from "./page-report.ts";

export const DEFAULT_CRAWLABILITY_THRESHOLDS = { minRenderedTextLength: 80, minAssets: 2, minSections: 1 };

/** Walls say little. A longer page that mentions signing in or a captcha is an ordinary one. */
export const MOST_WALL_TEXT = 1_500;

/** A wall has neither several sections nor pictures, whatever its words are. */
export const isWholePage = (sectionCount: number, pictureCount: number): boolean =>
  sectionCount >= 4 && pictureCount >= 2;

const reasonsByFlag = [
  ["challenge", "challenge-wall"],
  ["login", "login-wall"],
  ["error", "error-page"],
  ["blank-screenshot", "blank-screenshot"],
] as const;

export function evaluateWebsiteClonerCrawlability(
  input: { assetCount: number; sectionCount: number; qualityFlags: readonly string[]; renderedTextLength: number },
  thresholds = DEFAULT_CRAWLABILITY_THRESHOLDS,
): WebsiteClonerCrawlability {
  const isEmpty =
    input.renderedTextLength < thresholds.minRenderedTextLength &&
    input.assetCount < thresholds.minAssets &&
    input.sectionCount < thresholds.minSections;
  const reasons = [
    ...reasonsByFlag.flatMap(([flag, reason]) => (input.qualityFlags.includes(flag) ? reason : [])),
    ...(isEmpty ? (["empty-capture"] as const) : []),
  ];
  return { ok: reasons.length === 0, reasons };
}

const challengeWords =
  /just a moment|checking your browser|(?:verify|confirm)(?:ing)? (?:that )?you are (?:a )?human|are you a robot|unusual traffic|人机验证|安全验证|滑动验证|请完成验证/i;

/** The flag of the wall or error that the page is, if it is one. */
export function wallFlagOf(page: PageReport): string | null {
  const { title, text, status, hasBotCheck, asksForPassword, sections, assets } = page;
  const pictures = new Set(assets.flatMap(({ rendered, source }) => (rendered && !isSmallIcon(source) ? source : [])));
  const isShort = text.length < MOST_WALL_TEXT && !isWholePage(sections.length, pictures.size);
  // A contact form may have a captcha too.
  const isBotCheck = hasBotCheck && (status >= 400 || text.length < 400);
  if (isShort && (isBotCheck || challengeWords.test(`${title} ${text}`))) return "challenge";
  if (status === 401 || (isShort && asksForPassword)) return "login";
  return status >= 400 ? "error" : null;
}
