// Events come faster than frames: whatever they ask for within one frame is drawn once.
import { renderMessages } from "../../conversation/frame/conversation-render.ts";
import { render, renderPlace } from "../render.ts";

let conversationFrame: number | null = null;
let runtimeRender: { full: boolean } | null = null;

export function scheduleStreamingRender(immediate = false): void {
  if (immediate) renderConversation();
  else conversationFrame ??= requestAnimationFrame(renderConversation);
}

function renderConversation(): void {
  if (conversationFrame !== null) cancelAnimationFrame(conversationFrame);
  conversationFrame = null;
  renderMessages();
}

/** Without `full` only the sidebar is drawn. */
export function scheduleRuntimeRender(full = true): void {
  if (runtimeRender) {
    runtimeRender.full ||= full;
    return;
  }
  const wanted = { full };
  runtimeRender = wanted;
  requestAnimationFrame(() => {
    runtimeRender = null;
    if (wanted.full) render();
    else renderPlace("sidebar");
  });
}
