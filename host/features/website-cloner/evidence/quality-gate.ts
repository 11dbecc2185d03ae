// Evidence that misses the page's main parts would give a project that only looks like a clone.
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import { firstDistinct } from "../../../agent/texts/website-evidence.ts";
import type {
  WebsiteClonerViewportCapture as Capture,
  WebsiteClonerEvidenceCapture,
  WebsiteClonerSectionCandidate,
} from "../capture/capture-records.ts";
import { isWholePage, MOST_WALL_TEXT } from "../capture/crawlability.ts";
import { isSmallIcon } from "../pack/asset-paths.ts";
import { buildTargetEvidencePack } from "../pack/build-pack.ts";
import type { TargetEvidencePack } from "../pack/pack-records.ts";
import { canonicalWebsiteClonerSectionName, isGenericSectionName } from "../pack/section-names.ts";
import { isSameSite } from "./approved-target.ts";
import { isPng } from "./evidence-files.ts";

type Failure = string | null | false;

/** Returns null, or one message that lists every failed rule. */
export function validateWebsiteClonerEvidenceQuality(
  prompt: string,
  toolResults: readonly ToolCallResult[],
  browserEvidence: WebsiteClonerEvidenceCapture | null,
): string | null {
  if (!browserEvidence) {
    return "Evidence insufficient: browser-rendered evidence is required before Website Cloner Node project approval.";
  }
  const { captures } = browserEvidence;
  const pack = buildTargetEvidencePack(prompt, toolResults, browserEvidence);
  const screenshotOf = (name: string) => captures.find(({ viewport }) => viewport === name)?.screenshotBase64;
  const failures = [
    ...["desktop", "tablet", "mobile"].map((name) => websiteClonerScreenshotQualityFailure(screenshotOf(name), name)),
    addressFailure(pack),
    ...flagFailures(captures),
    ...contentFailures(pack),
    ...sectionFailures(captures.flatMap(({ sectionCandidates }) => sectionCandidates)),
    ...visualFailures(pack),
  ].filter(Boolean);
  return failures.length > 0 ? `Evidence insufficient: ${failures.join("; ")}.` : null;
}

export function websiteClonerScreenshotQualityFailure(base64: string | null | undefined, label: string): string | null {
  if (!base64?.trim()) return `${label} screenshot is missing`;
  if (/[^\w+/=\s-]/.test(base64)) return `${label} screenshot is not valid base64`;
  const bytes = Buffer.from(base64, "base64");
  if (bytes.length < 33 || !isPng(bytes)) return `${label} screenshot is not a PNG`;
  const [width, height] = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  return width < 64 || height < 64 ? `${label} screenshot is too small (${width}x${height})` : null;
}

function addressFailure({ targetUrl, finalUrl }: TargetEvidencePack): Failure {
  if (!targetUrl || !finalUrl) return null;
  const [target, final] = [URL.parse(targetUrl), URL.parse(finalUrl)];
  if (!target || !final) return "finalUrl could not be compared with targetUrl";
  if (!isSameSite(targetUrl, finalUrl)) {
    return `finalUrl host mismatch: expected ${target.hostname}, got ${final.hostname}`;
  }
  const [targetPath, finalPath] = [target, final].map(({ pathname }) => pathname.replace(/\/$/, ""));
  const hasMoved = targetPath !== "" && targetPath !== finalPath;
  return hasMoved && `finalUrl path/locale mismatch: expected ${target.pathname}, got ${final.pathname}`;
}

function flagFailures(captures: readonly Capture[]): Failure[] {
  const flags = captures.flatMap(({ qualityFlags }) => qualityFlags);
  const listed = (phrase: string, pattern: RegExp, most: number) => {
    const found = firstDistinct(
      flags.filter((flag) => pattern.test(flag)),
      most,
    );
    return found.length > 0 && `${phrase}: ${found.join(", ")}`;
  };
  const isUnread = ({ qualityFlags, renderedText, sectionCandidates }: Capture) =>
    qualityFlags.includes("dom-extraction-failed") && !renderedText && sectionCandidates.length === 0;
  const blocking = "browser evidence quality flags are blocking";
  return [
    listed(blocking, /^(?:screenshot-truncated|screenshot-unavailable|blank-screenshot)$/, 12),
    captures.length > 0 && captures.every(isUnread) && `${blocking}: dom-extraction-failed`,
    listed("browser finalUrl did not match the requested target URL", /^final-url-mismatch:/, 6),
  ];
}

const wallWords =
  /cloudflare|captcha|challenge|access denied|403 forbidden|404|not found|(?:service|temporarily) unavailable|internal server error|login|sign in|(?:authentication|authorization|password|javascript|cookies?) (?:is |are )?required/;
const supportWords = "chat|support|message us|客服";
const dominantOverlay = new RegExp(
  String.raw`overlay-dominant|overlay detect(?:ed|ion):.*(?:${supportWords}).*covers\s+(?:[3-9]\d|100)%\s+viewport`,
);

function contentFailures(pack: TargetEvidencePack): Failure[] {
  const text = pack.visibleTextExcerpt.toLowerCase();
  const limitations = pack.limitations.join("\n").toLowerCase();
  const pictures = pack.assets.filter(
    ({ type, dimensions, source }) => type !== "font" && dimensions && !isSmallIcon(source),
  );
  // Most product sites have "Sign in" in their menu.
  const isShort = text.length < MOST_WALL_TEXT && !isWholePage(pack.pageTopology.length, pictures.length);
  const readsLikeWall = isShort && wallWords.test(text);
  const isOnlySupport = new RegExp(supportWords).test(text) && pack.pageTopology.length < 3;
  return [
    (readsLikeWall || /challenge|login|error-page|blank-content/.test(limitations)) &&
      "captured page appears to be a challenge, login, or error page",
    limitations.includes("blank-screenshot") && "blank screenshot detected",
    (isOnlySupport || dominantOverlay.test(limitations)) && "support overlay appears to dominate the captured evidence",
  ];
}

function sectionFailures(sections: readonly WebsiteClonerSectionCandidate[]): Failure[] {
  const names = namesOf(sections);
  const pictured = namesOf(sections.filter(({ screenshotBase64 }) => screenshotBase64));
  const missing = (name: string, label: string) =>
    names.includes(name)
      ? !pictured.includes(name) && `${label} section screenshot is missing`
      : `${label} evidence is missing`;
  return [
    names.length < 3 && "fewer than 3 browser-rendered sections were detected",
    pictured.length === 0 && "section screenshot crops are missing",
    missing("header", "header/navigation"),
    missing("hero", "hero/first viewport"),
  ];
}

function namesOf(sections: readonly WebsiteClonerSectionCandidate[]): string[] {
  const names = sections.map(({ name, tagName }, index) => canonicalWebsiteClonerSectionName(name || tagName, index));
  return firstDistinct(
    names.filter((name) => !isGenericSectionName(name)),
    24,
  );
}

function visualFailures({ assets }: TargetEvidencePack): Failure[] {
  const isProminent = /logo|brand|hero|banner|cloud|phone|game/i;
  return [
    assets.length === 0 && "core visual asset evidence is missing",
    !assets.some(({ name, source, role }) => isProminent.test(`${name} ${source} ${role}`)) &&
      "logo or first-viewport visual asset evidence is missing",
  ];
}
