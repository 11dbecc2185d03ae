import type {
  WebsiteClonerAssetState,
  WebsiteClonerIcon,
  WebsiteClonerSectionCandidate,
  WebsiteClonerViewport,
  WebsiteClonerViewportCapture,
} from "../capture/capture-records.ts";

export const PACK_SCHEMA = "TargetEvidencePack.v3";

/** The line after which a prompt carries the pack as JSON. */
export const SUMMARY_MARKER = "Structured summary JSON:";

export const fullScreenshotPath = (viewport: string): string => `docs/design-references/${viewport}-full.png`;

export interface PackAsset {
  name: string;
  type: "svg" | "video" | "font" | "favicon" | "image";
  source: string;
  role: string;
  section: string | null;
  dimensions: { width: number; height: number } | null;
  assetState?: WebsiteClonerAssetState;
  reuseStatus: "copied-local" | "remote-reference";
  localPath: string | null;
  notes: string;
}

export interface PackSection {
  order: number;
  name: string;
  evidence: string;
  /** The rest is known only of a section that the browser captured. */
  selector?: string;
  top?: number;
  height?: number;
  sourceViewport?: WebsiteClonerViewport;
  background?: string | undefined;
  textColor?: string | undefined;
  /** The form fields, with their labels and placeholders. */
  fields?: string[];
  /** In the order of the page. `path` is the address at which the project serves a drawing. */
  icons?: ({ path?: string } & Omit<WebsiteClonerIcon, "source">)[];
}

export interface PackFont {
  family: string;
  weight: string;
  style: string;
  unicodeRange: string;
  path: string;
}

export interface BrowserSection extends WebsiteClonerSectionCandidate {
  sourceViewport: WebsiteClonerViewport;
}

export type DesignTokens = Record<"colors" | "typography" | "spacing" | "radii" | "shadows" | "breakpoints", string[]>;

export interface ComponentSpec {
  section: string;
  component: string;
  /** The addresses under which the project serves the section's copied assets. */
  assetPaths: string[];
}

export interface ViewportSummary
  extends Pick<WebsiteClonerViewportCapture, "viewport" | "pageMetrics" | "qualityFlags"> {
  sectionCount: number;
  assetCount: number;
  screenshot: string | null;
}

/** All that the model is told of the site that it rebuilds. The prompt shows the members in this order. */
export interface TargetEvidencePack {
  schema: typeof PACK_SCHEMA;
  targetUrl: string | null;
  finalUrl?: string;
  fetchModes: ("static-fetch" | "browser-render")[];
  title: string;
  headings: string[];
  navLabels: string[];
  ctaLabels: string[];
  links: string[];
  assets: PackAsset[];
  pageTopology: PackSection[];
  /** Those that were copied. "src/app/fonts.css" declares them. */
  fonts: PackFont[];
  designTokens: DesignTokens;
  componentInventory: string[];
  layoutArchitecture: string[];
  interactionPatterns: string[];
  componentSpecs: ComponentSpec[];
  targetTerms: string[];
  forbiddenHallucinationTerms: string[];
  visibleTextExcerpt: string;
  browserEvidence: ViewportSummary[];
  evidenceQualityStatus: "complete" | "limited" | "static-only";
  limitations: string[];
}
