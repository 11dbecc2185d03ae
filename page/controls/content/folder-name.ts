import { html, type TemplateResult } from "lit-html";

/** The end of a long folder name often tells it from its neighbours, so the name is cut in the middle. */
export function folderName(name: string, className = ""): TemplateResult {
  const characters = [...name];
  const end = characters.length > 12 ? characters.splice(-5).join("") : "";
  return html`<span class="folder-name ${className}"><span>${characters.join("")}</span><span>${end}</span></span>`;
}
