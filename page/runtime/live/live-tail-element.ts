/*
 * Builds the DOM of a turn's live tail from progress and a view that were worked out beforehand,
 * and keeps nothing between calls. The line with title, count and detail comes first, a bar joins
 * it when the progress is measured, and a panel with the file's text follows when the view's mode
 * is "source". Since the tail is built anew each time, what must outlast a refresh comes in as an
 * argument, such as the percent from which the bar goes on.
 */
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import type { LiveTailProgress } from "./progress/live-progress.ts";
import type { ProcessView, SourceView } from "./source/process-view.ts";
import { liveSourceTail } from "./source/source-lines.ts";
import { sourceStreamHeadMeta, sourceStreamPanelLabel, sourceStreamStatusTitle } from "./source/source-texts.ts";

/** Draws a turn's live tail: the line that tells its progress, and below it the file that is being written. */
export function createLiveTailElement(
  turnMessageId: string,
  language: Language,
  progress: LiveTailProgress,
  view: ProcessView | null,
  previousPercent = progress.percent,
): HTMLElement {
  const tail = element("section", "thread-live-source-global");
  tail.dataset.turnLiveTail = turnMessageId;
  tail.lang = language;
  tail.append(progressLine(language, progress, view, previousPercent));
  if (view?.mode === "source") tail.append(sourcePanel(language, view));
  return tail;
}

function progressLine(
  language: Language,
  progress: LiveTailProgress,
  view: ProcessView | null,
  previousPercent: number,
): HTMLElement {
  const title = view?.mode === "source" ? sourceStreamStatusTitle(language, view.sourceKind) : progress.title;
  // Nobody waits for something that is seen arriving.
  const detail = view?.mode === "source" && progress.profile === "generic" ? "" : progress.detail;
  // In mode "bytes" there is no panel, so the size joins the count: 2,048 bytes after "Files 3/8"
  // read "Files 3/8 · 2 KB". Without either part the span stays, but empty.
  const written = view?.mode === "bytes" ? `${kilobytes(view.bytes)} KB` : "";
  const line = element("div", "thread-live-progress");
  line.append(
    element("strong", "thread-live-title", title),
    element("span", "thread-live-count", [progress.countLabel, written].filter(Boolean).join(" · ")),
    element("p", "thread-live-detail", detail),
  );
  if (progress.isMeasured) line.append(...meter(title, progress, previousPercent));
  return line;
}

function meter(title: string, progress: LiveTailProgress, previousPercent: number): HTMLElement[] {
  // One rounded number serves the bar, its ARIA value and the text, so 41.6 is 42 in all three.
  const percent = Math.round(progress.percent);
  const bar = element("div", "thread-live-bar");
  bar.role = "progressbar";
  bar.ariaLabel = title;
  bar.ariaValueNow = String(percent);
  bar.dataset.state = progress.state;
  bar.style.setProperty("--percent", String(percent));
  // The bar takes the place of the one before and goes on from there.
  bar.style.setProperty("--previous-percent", String(previousPercent));
  return [bar, element("span", "thread-live-percent", `${percent}%`)];
}

function sourcePanel(language: Language, { sourceKind, pageCount, bytes, sourceText }: SourceView): HTMLElement {
  const head = element("div", "thread-live-source-head");
  head.append(
    element("strong", "", sourceStreamHeadMeta(language, sourceKind, pageCount, kilobytes(bytes))),
    element("span", "", sourceStreamPanelLabel(language, sourceKind)),
  );
  const code = element("pre", "thread-live-source-code");
  // A pre takes no focus by itself; this lets the keyboard reach the code.
  code.tabIndex = 0;
  code.append(element("code", "", liveSourceTail(sourceText)));
  const panel = element("div", "thread-live-source");
  panel.append(head, code);
  return panel;
}

/** What has begun to arrive never counts as nothing. */
const kilobytes = (bytes: number) => Math.max(1, Math.round(bytes / 1024));

/**
 * The text goes in through textContent, so tags in a file that is being written appear as
 * characters and don't become elements.
 */
function element(tag: string, className: string, text = ""): HTMLElement {
  const created = document.createElement(tag);
  if (className) created.className = className;
  created.textContent = text;
  return created;
}
