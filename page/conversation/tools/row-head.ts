// The icon and the label with which a row or a group of rows begins.
import type { ToolTimelineWebSource } from "../../runtime/timeline/tools/web-sources.ts";
import { renderTurnActivityText } from "../chrome/activity-text.ts";
import { element } from "../element.ts";
import { renderToolTimelineIcon } from "./site-icons.ts";

export interface RowHead {
  title: string;
  iconClass: string;
  source: ToolTimelineWebSource | undefined;
  running: boolean;
}

export function rowHead({ title, iconClass, source, running }: RowHead): HTMLElement[] {
  const holder = element("span", { class: "thread-tool-icon", "aria-hidden": "true" });
  renderToolTimelineIcon(holder, iconClass, source);
  const label = element("span", { class: "thread-tool-label", title });
  renderToolTimelineTitle(label, title, source);
  // The wave would take a link apart.
  if (running && label.childElementCount === 0) renderTurnActivityText(label, title);
  return [holder, label];
}

/** The page's address becomes a link where the title names it. */
export function renderToolTimelineTitle(label: Element, title: string, source?: ToolTimelineWebSource): void {
  const at = source ? title.indexOf(source.url) : -1;
  if (!source || at < 0) {
    label.append(title);
    return;
  }
  const { url } = source;
  const attributes = {
    class: "thread-tool-link",
    "data-thread-source-url": url,
    role: "link",
    tabindex: "0",
    title: url,
  };
  label.append(title.slice(0, at), element("span", attributes, url), title.slice(at + url.length));
}

/** An id for an element, made of the id of an entry. */
export const elementIdFor = (prefix: string, entryId: string): string => prefix + entryId.replace(/[^\w-]+/g, "-");
