/*
 * Builds the section that tells how a turn fell short: an icon, a title with its explanation, how
 * many files remain, and the error output behind a disclosure. A caller fills in one summary
 * record, and the section is appended to its container and returned. The status picks both the
 * icon and the wording of the file count.
 */
import { defineTexts } from "../../texts/texts.ts";
import { rememberedDisclosure } from "../chrome/remembered-disclosure.ts";
import { element, icon } from "../element.ts";

const t = defineTexts({
  partial: { "zh-CN": "部分完成，保留 {count} 个文件", "en-US": "Partially completed, {count} {files} retained" },
  failed: { "zh-CN": "未完成，保留 {count} 个文件", "en-US": "Did not complete, {count} {files} retained" },
  nothingKept: { "zh-CN": "未完成", "en-US": "Did not complete" },
  details: { "zh-CN": "查看错误详情", "en-US": "View error details" },
});

/**
 * The reason is shown openly under the detail, while the diagnostics stay folded away until the
 * reader opens them.
 */
export interface FailureSummary {
  turnMessageId: string;
  title: string;
  detail: string;
  status: "failed" | "partial";
  artifactCount: number;
  /** What the server or the system itself said. */
  reason?: string;
  diagnostics?: string;
}

export function appendThreadFailureSummary(container: Element, summary: FailureSummary): HTMLElement {
  const { turnMessageId, title, detail, status, artifactCount, reason, diagnostics = "" } = summary;
  const mark = icon(status === "failed" ? "ri-error-warning-line" : "ri-information-line");
  mark.dataset.threadUiIcon = status === "failed" ? "failure" : "info";
  const head = element(
    "header",
    {},
    mark,
    element(
      "div",
      {},
      element("strong", {}, title),
      element("p", {}, detail),
      reason && element("p", "thread-failure-reason", reason),
    ),
    element("span", "thread-failure-status", retainedArtifactCopy(artifactCount, status)),
  );
  const section = element(
    "section",
    { class: "thread-failure-summary thread-result-band", "data-thread-failure-status": status },
    head,
  );
  // Missing or blank diagnostics give no disclosure, which would open on nothing.
  if (diagnostics.trim()) {
    // The tab index lets keyboard users focus the output and scroll it.
    const output = element("pre", { class: "tool-detail-output", tabindex: "0" }, diagnostics);
    section.append(
      rememberedDisclosure(`result-errors:${turnMessageId}`, "thread-failure-details", [t("details")], output),
    );
  }
  return container.appendChild(section);
}

/**
 * One file of a failed turn gives "Did not complete, 1 file retained". Zero files drop the count
 * for "failed" but not for "partial", which says "0 files".
 */
export function retainedArtifactCopy(count: number, status: FailureSummary["status"]): string {
  if (status === "failed" && count === 0) return t("nothingKept");
  // The status is also the key of the text, so the two names must stay the same.
  return t(status, { count, files: count === 1 ? "file" : "files" });
}
