// What the hidden pages see of a target site. It is heavy, and stays out of sessions, approvals and logs.

export type WebsiteClonerViewport = "desktop" | "tablet" | "mobile";

export type WebsiteClonerAssetState = "default" | "hidden" | "hover" | "active";

/** A web font as the site declares it. */
export interface WebsiteClonerFont {
  source: string;
  family: string;
  weight: string;
  style: string;
  unicodeRange: string;
}

/** A small drawing of the page's own markup, or a sign of an icon font such as '\f101 in "Icons"'. */
export interface WebsiteClonerIcon {
  source?: string | undefined;
  glyph?: string | undefined;
  /** The nearest text. */
  beside: string;
  size: number;
}

/** The script that reads a page cuts there too. */
export const MOST_SECTION_TEXT = 4_000;

export interface WebsiteClonerSectionCandidate {
  name: string;
  tagName: string;
  /** Counted from 1. */
  order: number;
  text: string;
  selector: string;
  assetUrls: string[];
  top: number;
  height: number;
  containsPrimaryHeading: boolean;
  /** A colour, a gradient or "a picture". */
  background?: string;
  textColor?: string;
  /** One line for each form field, such as 'input type=email, label "E-mail", placeholder "you@tea.example"'. */
  fields?: string[];
  icons?: WebsiteClonerIcon[];
  screenshotBase64?: string;
}

export interface WebsiteClonerAssetDetail {
  source: string;
  section: string | null;
  width: number;
  height: number;
  visible?: boolean;
  rendered?: { left: number; top: number; width: number; height: number };
  assetState: WebsiteClonerAssetState;
  /** True for a state variant of another asset. */
  folded: boolean;
}

export interface WebsiteClonerAssetContent {
  source: string;
  mimeType: string;
  base64: string;
}

export interface WebsiteClonerViewportCapture {
  viewport: WebsiteClonerViewport;
  finalUrl: string;
  screenshotBase64: string | null;
  fullPageScreenshotBase64?: string;
  renderedText: string | null;
  renderedDom: string | null;
  /** One line for each element, such as "h1: color=rgb(0, 0, 0); font=700 48px Inter; padding=0px; radius=8px". */
  computedStyles: string[];
  assets: string[];
  assetDetails: WebsiteClonerAssetDetail[];
  assetContents: WebsiteClonerAssetContent[];
  fonts?: WebsiteClonerFont[];
  links: string[];
  xhrSummary: string | null;
  sectionCandidates: WebsiteClonerSectionCandidate[];
  /** Such as "chat widget covers 35% viewport". */
  overlayDetections: string[];
  qualityFlags: string[];
  pageMetrics: { scrollHeight: number; viewportWidth: number; viewportHeight: number };
  error?: string;
}

export interface WebsiteClonerCrawlability {
  ok: boolean;
  reasons: ("challenge-wall" | "login-wall" | "error-page" | "blank-screenshot" | "empty-capture")[];
}

export interface WebsiteClonerEvidenceCapture {
  /** Desktop, tablet, mobile. */
  captures: WebsiteClonerViewportCapture[];
  crawlability: WebsiteClonerCrawlability;
}
