import { el } from "../../shell/elements.ts";
import { findByAttribute } from "../element.ts";
import { redrawTurnOf } from "../frame/drawn-turns.ts";
import { conversationScrollFollower } from "../frame/scrolling.ts";
import { refreshToolCallWindows } from "./details-window.ts";

/** Opens or closes a row or a group, and keeps the view where it is. The rows of a group close with it. */
export function toggleThreadDisclosure(openIds: Set<string>, id: string): void {
  const toggle = findByAttribute(el.messageStream, "data-task-timeline-toggle", id);
  if (!toggle) return;
  const turn = toggle.closest("[data-conversation-turn]")!;
  if (openIds.delete(id)) {
    for (const inner of toggle.parentElement!.querySelectorAll<HTMLElement>("[data-task-timeline-toggle]")) {
      openIds.delete(inner.dataset.taskTimelineToggle!);
    }
  } else {
    openIds.add(id);
  }
  conversationScrollFollower.hold();
  redrawTurnOf(turn);
  refreshToolCallWindows(turn);
}
