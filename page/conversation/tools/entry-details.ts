// What a row shows when it is open.
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import { localizeApprovalDetail } from "../../approvals/approval-texts.ts";
import { diffLines, isDiff } from "../../controls/content/diff.ts";
import { toolTimelineCommandLines, toolTimelineDetailText } from "../../runtime/timeline/tools/tool-details.ts";
import {
  type ToolTimelineWebSource,
  toolTimelineExpandedWebSources,
} from "../../runtime/timeline/tools/web-sources.ts";
import { defineTexts } from "../../texts/texts.ts";
import { shortPath } from "../artifacts/open-artifact.ts";
import { button, element, icon } from "../element.ts";
import { artifactFileVisualForPath } from "../text/markdown/file-visual.ts";
import { renderMarkdownInto } from "../text/markdown/render-markdown.ts";
import { type Turn, taskTimelineActionResult } from "../turn/turn.ts";
import { reviewedText, taskTimelineEntryTitle } from "./entry-texts.ts";
import { renderToolTimelineIcon } from "./site-icons.ts";

const t = defineTexts({
  webSources: { "zh-CN": "搜索网页来源", "en-US": "Web sources" },
  webSource: { "zh-CN": "{title}，{domain}", "en-US": "{title}, {domain}" },
});

/**
 * Appends, in this order, the detail lines, the reviewed document, the web sources, the output and
 * the files. Nothing already in the target is removed, so a second call on the same element would
 * show everything twice.
 */
export function renderTaskTimelineActionDetails(target: Element, turn: Turn, entry: TaskTimelineEntry): void {
  const result = taskTimelineActionResult(turn, entry);
  const title = taskTimelineEntryTitle(turn, entry);
  for (const line of toolTimelineDetailText(entry, result, title)) {
    target.append(element("p", "tool-detail-text", entry.kind === "approval" ? localizeApprovalDetail(line) : line));
  }

  const reviewed = reviewedText(turn, entry);
  // Only undefined means that there is no document; an empty one still gets its block.
  if (reviewed !== undefined)
    renderMarkdownInto(target.appendChild(element("div", "tool-detail-review rich")), reviewed);

  const sources = toolTimelineExpandedWebSources(entry, result, title);
  renderToolTimelineWebSources(target, sources);

  // A write's output only names the files that follow it here.
  const isToldByDiffs = result?.status === "succeeded" && result.artifacts.some(({ diff }) => diff);
  // One artifact with a diff is enough to drop the output, but only after success: a failed result
  // keeps its output beside any diffs. An empty diff does not count.
  const output = isToldByDiffs ? [] : toolTimelineCommandLines(result, title, sources.length > 0);
  target.append(...output.map(outputBlock));

  // Without a result there are no files to list. An empty label gives way to the shortened path,
  // while the attributes keep the full one.
  for (const { path, label, diff } of result?.artifacts ?? []) {
    const attributes = { class: "tool-detail-file", "data-artifact-path": path, "data-artifact-open": path };
    target.append(
      button(
        attributes,
        icon(artifactFileVisualForPath(path).iconClass),
        element("span", {}, label || shortPath(path)),
      ),
    );
    // The diff goes in as the next sibling of its file's button, so the order of these two appends
    // is what ties them together.
    if (diff) target.append(outputBlock(diff));
  }
}

/**
 * Returns early without sources, as the group would otherwise stand there with a label and no
 * content.
 */
export function renderToolTimelineWebSources(target: Element, sources: readonly ToolTimelineWebSource[]): void {
  if (sources.length === 0) return;
  target.append(
    element(
      "div",
      { class: "tool-web-sources", role: "group", "aria-label": t("webSources") },
      ...sources.map(sourceButton),
    ),
  );
}

/**
 * The label names the button for assistive technology in place of its content, so title and domain
 * must both be in it. The icon is hidden there because it adds nothing to them.
 */
function sourceButton(source: ToolTimelineWebSource): HTMLElement {
  const { url, title, domain } = source;
  const avatar = element("span", { class: "thread-tool-icon", "aria-hidden": "true" });
  renderToolTimelineIcon(avatar, "ri-global-line", source);
  const attributes = {
    class: "tool-web-source",
    "data-thread-source-url": url,
    "data-tooltip": `${title} · ${domain}`,
    "aria-label": t("webSource", { title, domain }),
  };
  return button(attributes, avatar, element("span", {}, title), element("small", {}, domain));
}

/**
 * A diff becomes one child for each item of `diffLines`; other output stays a single text. The
 * choice rests on the text itself, so an artifact's diff that `isDiff` does not recognize shows as
 * plain output.
 */
function outputBlock(output: string): HTMLElement {
  return isDiff(output)
    ? element("pre", "tool-detail-output diff", ...diffLines(output))
    : element("pre", "tool-detail-output", output);
}
