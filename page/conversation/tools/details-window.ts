import { element, setAttribute } from "../element.ts";

/** Makes a block of details a window that scrolls; `title` names it for assistive technology. */
export function wrapToolCallDetails(target: HTMLElement, title: string): void {
  const scroll = element(
    "div",
    { class: "tool-detail-scroll", role: "region", tabindex: "0", "aria-label": title },
    ...target.childNodes,
  );
  target.classList.add("tool-detail-window");
  target.append(element("div", "tool-detail-viewport", scroll));
}

/** Tells the styles which windows hold more than they show, and which labels are cut. */
export function refreshToolCallWindows(root: Element): void {
  const windows = [...root.querySelectorAll(".tool-detail-scroll")].flatMap((scroll) => {
    const frame = scroll.closest(".tool-detail-window")!;
    const hidden = scroll.scrollHeight - scroll.clientHeight;
    return [
      [frame, "data-overflow", hidden > 1],
      [frame, "data-at-bottom", hidden - scroll.scrollTop <= 1],
    ] as const;
  });
  const labels = [...root.querySelectorAll(".thread-tool-label")].map(
    (label) => [label, "data-truncated", label.scrollWidth - label.clientWidth > 1] as const,
  );
  // Only now: a write between two measurements would lay the page out again.
  for (const [target, name, value] of [...windows, ...labels]) setAttribute(target, name, String(value));
}
