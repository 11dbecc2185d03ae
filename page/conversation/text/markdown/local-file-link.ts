import { displayNameForPath } from "../../../../shared/paths.ts";
import { artifactFileVisualForPath } from "./file-visual.ts";

let tooltips = 0;

/**
 * A button that names a file and tells its whole path; the conversation opens the file when it is pressed. An editor of
 * the text finds the link's own words in `data-markdown-label`.
 */
export function createLocalFileLink(path: string, label: string): HTMLElement {
  const name = displayNameForPath(path);
  const tooltip = document.createElement("span");
  tooltip.className = "md-local-file-tooltip";
  tooltip.id = `md-local-file-tooltip-${++tooltips}`;
  tooltip.role = "tooltip";
  tooltip.textContent = path;

  const icon = document.createElement("i");
  icon.className = artifactFileVisualForPath(path).iconClass;
  icon.ariaHidden = "true";

  const button = document.createElement("button");
  button.type = "button";
  button.className = "thread-link-button md-local-file-link";
  button.dataset.messagePath = path;
  button.dataset.markdownLabel = label;
  button.ariaLabel = `${name}: ${path}`;
  button.setAttribute("aria-describedby", tooltip.id);
  button.append(icon, name);

  const wrap = document.createElement("span");
  wrap.className = "md-local-file-link-wrap";
  wrap.append(button, tooltip);
  return wrap;
}
