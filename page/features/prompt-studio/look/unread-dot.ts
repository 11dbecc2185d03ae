import { html, type TemplateResult } from "lit-html";

/** Behind a tab's label. The task attention finds it by its id, and shows it while results wait to be seen. */
export function unreadDot(tab: "image" | "image-result" | "video" | "video-result"): TemplateResult {
  return html`<i id="prompt-corvanta-${tab}-attention-count" class="studio-unread" hidden></i>`;
}
