/*
 * Defines the outcome of checking one page and renders several outcomes as one message in the
 * user's language. The message gives the missing files and unchecked references of each page that
 * isn't complete, between a fixed opening and closing line.
 */
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { textReader } from "../../../shared/text/texts.ts";

export interface MissingResource {
  /** The page or stylesheet that holds the reference. */
  referencedBy: string;
  reference: string;
  resolvedPath: string;
}

export interface HtmlDeliveryReport {
  entryPath: string;
  /** "incomplete" when a local resource is missing; "unverified" when none is but something couldn't be checked. */
  status: "complete" | "incomplete" | "unverified";
  /**
   * Verification keys these by referrer and reference: a picture named twice in one page is listed
   * once, but one named by two stylesheets is listed twice.
   */
  missingLocal: MissingResource[];
  externalReferences: string[];
  /** Each followed by its reason in parentheses. */
  unresolvedReferences: string[];
}

const texts = {
  incomplete: {
    "zh-CN": "HTML 已写入，但网页交付尚未完整。",
    "en-US": "The HTML is written, but the page is not complete.",
  },
  page: { "zh-CN": "页面：{entryPath}", "en-US": "Page: {entryPath}" },
  missing: {
    "zh-CN": "缺少本地资源：{reference}（引用自 {referencedBy}）",
    "en-US": "Missing file: {reference} (used by {referencedBy})",
  },
  unchecked: { "zh-CN": "尚未核验：{entry}", "en-US": "Not checked: {entry}" },
  advice: {
    "zh-CN": "已保留现有文件。请补齐配套资源后再验收；当前未通过网页完整性检查。",
    "en-US": "The files written so far are kept. Add what is missing before you use the page.",
  },
};

export function incompleteHtmlDeliveryMessage(reports: readonly HtmlDeliveryReport[], language: Language): string {
  const t = textReader(texts, () => language);
  // A page with one missing file and one unchecked reference adds three lines, five with the
  // opening and the advice. Those two appear even when every report is complete.
  const findings = reports
    .filter(({ status }) => status !== "complete")
    .flatMap(({ entryPath, missingLocal, unresolvedReferences }) => [
      t("page", { entryPath }),
      ...missingLocal.map(({ reference, referencedBy }) => t("missing", { reference, referencedBy })),
      ...unresolvedReferences.map((entry) => t("unchecked", { entry })),
    ]);
  return [t("incomplete"), ...findings, t("advice")].join("\n");
}
