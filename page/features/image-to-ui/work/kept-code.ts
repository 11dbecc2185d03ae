// Code that was edited and not saved outlasts the window, by its version.
import { forgetEdit, keepText, keptText } from "../../../controls/kept-edits.ts";
import type { Workbench } from "./workbench.ts";

const idOf = ({ revisionKey }: Workbench) => `image-to-ui:${revisionKey}`;

/**
 * Keeps what differs from the version, since a page can hold megabytes of pictures. Returns false if even for that there is
 * no room.
 */
export function keepCode(workbench: Workbench): boolean {
  const { html } = workbench;
  const saved = workbench.revision?.html ?? "";
  const most = Math.min(html.length, saved.length);
  let start = 0;
  while (start < most && html[start] === saved[start]) start++;
  let end = 0;
  while (end < most - start && html.at(-1 - end) === saved.at(-1 - end)) end++;
  return keepText(idOf(workbench), JSON.stringify([start, html.slice(start, html.length - end), end]));
}

export const forgetCode = (workbench: Workbench): boolean => forgetEdit(idOf(workbench));

/** Null if the version has no unsaved edits. */
export function keptCode(workbench: Workbench): string | null {
  const kept = keptText(idOf(workbench));
  if (!kept) return null;
  const saved = workbench.revision?.html ?? "";
  const [start, edited, end]: [number, string, number] = JSON.parse(kept);
  return saved.slice(0, start) + edited + saved.slice(saved.length - end);
}
