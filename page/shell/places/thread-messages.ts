/*
 * Draws the readable messages of the viewed thread and remembers in `shown` which session object
 * it drew last. A pass with the same object stops early, which keeps repeated renders cheap. User
 * messages appear as plain text, while the others are filled with Markdown through a `ref`
 * callback once their element exists.
 */
import { render as draw, html } from "lit-html";
import { ref } from "lit-html/directives/ref.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { Session, SessionMessage } from "../../../shared/session/session.ts";
import { renderMarkdownInto } from "../../conversation/text/markdown/render-markdown.ts";
import { el } from "../elements.ts";
import { state } from "../state.ts";
import { copyWithNotice } from "../system.ts";

let shown: Session | null = null;

/** The viewed thread's messages as readable text. The conversation, which isn't built yet, takes this place. */
export function drawThreadMessages(): void {
  const { session } = state;
  el.messageStream.hidden = !hasReadableMessages();
  // Compares identity, so a change is drawn only when it arrives as a new session object.
  if (session === shown) return;
  // Must be read before `shown` is overwritten in the next step.
  const isOtherThread = session?.id !== shown?.id;
  shown = session;
  const messages = session?.messages.filter(isReadable) ?? [];
  draw(
    repeat(messages, ({ id }) => id, message),
    el.messageStream,
  );
  // Only another thread jumps to its end; a newer record of the same thread keeps the reading
  // position. It follows the draw because the height depends on the new content.
  if (isOtherThread) el.conversationBody.scrollTop = el.conversationBody.scrollHeight;
}

export const hasReadableMessages = (): boolean => state.session?.messages.some(isReadable) ?? false;

/** The greeting of a new thread says nothing that the place where it starts doesn't. */
const isReadable = ({ role, title, content }: SessionMessage): boolean =>
  role !== "system" && title !== "Thread ready" && content.trim() !== "";

function message({ role, content, timestampLabel }: SessionMessage) {
  if (role === "user") return html`<article class="message user" data-tooltip=${timestampLabel}>${content}</article>`;
  return html`<article
    class="message rich"
    @click=${copyCode}
    ${ref((element) => element && renderMarkdownInto(element, content))}
  ></article>`;
}

/**
 * One listener per message serves all its code blocks; clicks outside a copy button find no card
 * and do nothing.
 */
function copyCode({ target }: MouseEvent): void {
  const card = (target as Element).closest("[data-copy-block]")?.closest(".md-code-block");
  if (card) void copyWithNotice(card.querySelector("code")?.textContent ?? "");
}
