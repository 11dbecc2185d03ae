import { setAttribute } from "../element.ts";
import { distanceToEnd } from "./scroll-follower.ts";

export interface ScrollButtonState {
  enabled: boolean;
  following: boolean;
  running: boolean;
  label: string;
}

const NEAR_END_PX = 24;

/** Offers the way back while the view is away from the end. */
export function createConversationScrollButton(
  button: HTMLButtonElement,
  body: HTMLElement,
  getState: () => ScrollButtonState,
  follow: () => void,
): { update(): void } {
  function update(): void {
    const { enabled, following, running, label } = getState();
    setAttribute(button, "hidden", !enabled || following || distanceToEnd(body) <= NEAR_END_PX);
    button.classList.toggle("is-running", running);
    setAttribute(button, "aria-label", label);
    setAttribute(button, "data-tooltip", label);
  }

  // In the frame, when the follower has noticed that the user scrolls away from a glide.
  body.addEventListener("scroll", () => requestAnimationFrame(update), { passive: true });
  button.addEventListener("click", () => {
    follow();
    update();
  });
  update();
  return { update };
}
