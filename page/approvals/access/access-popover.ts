/*
 * Shows a small panel above a trigger button with the switch for full access. Opening it creates
 * the element, takes the focus and starts listening on the window, but leaves it empty: the caller
 * has to paint it, and paint again when the contexts change. The switch doesn't change the mode
 * itself, it only calls back to the caller. Closing works the same way: Escape or a press outside
 * reports a dismissal, and the caller's remove then ends the listening.
 */
import { html, nothing, render } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { type AccessContexts, failureOf } from "./access-contexts.ts";
import { t } from "./texts.ts";

export interface AccessPopover {
  paint(): void;
  remove(): void;
}

interface PopoverOptions {
  trigger: HTMLElement;
  contexts: AccessContexts;
  toggle(): void;
  dismiss(): void;
}

const windowMargin = 12;
const triggerGap = 8;

/** The switch for full access, above the composer's access button. */
export function openAccessPopover({ trigger, contexts, toggle, dismiss }: PopoverOptions): AccessPopover {
  const dom = document.createElement("div");
  // A manual popover isn't closed by the browser on Escape or an outside press, so the listeners
  // below do that.
  Object.assign(dom, { className: "menu access-popover", popover: "manual", role: "dialog", tabIndex: -1 });
  dom.dataset.permissionPopover = "";
  document.body.append(dom);
  dom.showPopover();
  dom.focus({ preventScroll: true });
  trigger.ariaExpanded = "true";

  // One signal ends all three listeners. Capturing on the window lets them run before the handlers
  // of the elements inside the page.
  const listening = new AbortController();
  const listener = { signal: listening.signal, capture: true };
  window.addEventListener("keydown", closeOnEscape, listener);
  window.addEventListener("pointerdown", closeOnOutsidePress, listener);
  window.addEventListener("resize", place, listener);

  function closeOnEscape(event: KeyboardEvent): void {
    // During text composition Escape belongs to the input method, so it must not close the panel.
    if (event.key !== "Escape" || event.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    dismiss();
    trigger.focus();
  }

  function closeOnOutsidePress(event: PointerEvent): void {
    // A press on the trigger is left to the trigger's own handling and doesn't count as outside.
    if (!event.composedPath().some((target) => target === dom || target === trigger)) dismiss();
  }

  function place(): void {
    const { left, top } = trigger.getBoundingClientRect();
    // With a window 1000 wide and a panel of 300 the room is 700, so a wanted 800 becomes 688 and
    // a wanted 5 becomes 12. If the room is too small for both margins, the left or top one wins.
    const within = (wanted: number, room: number) =>
      `${Math.max(windowMargin, Math.min(wanted, room - windowMargin))}px`;
    dom.style.left = within(left, innerWidth - dom.offsetWidth);
    dom.style.top = within(top - dom.offsetHeight - triggerGap, innerHeight - dom.offsetHeight);
  }

  // No JSON text is empty, so the first paint always renders.
  let painted = "";
  function paint(): void {
    const { fullAccess, canChangeMode } = contexts;
    const failure = failureOf(contexts.current);
    const description = t(fullAccess ? "fullAccessIsOn" : "fullAccessIsOff");
    // Placing measures the layout, which the window's every render must not pay for.
    const signature = JSON.stringify([description, canChangeMode, failure]);
    if (signature === painted) return;
    painted = signature;

    const hadFocus = dom.contains(document.activeElement);
    dom.ariaLabel = t("globalPermissions");
    render(
      html`<p>${description}</p>
        <label class="setting">
          ${t("allowFullAccess")}
          <input
            type="checkbox"
            role="switch"
            class="switch"
            data-permission-full-toggle
            .checked=${live(fullAccess)}
            ?disabled=${!canChangeMode}
            @change=${toggle}
          />
        </label>
        ${failure ? html`<p role="status" data-permission-status>${t(`status.${failure}`)}</p>` : nothing}`,
      dom,
    );
    // Comes after the render because the position depends on the panel's new size.
    place();
    // If the switch has just been disabled, the panel takes the focus so that it isn't lost to the
    // page.
    if (hadFocus) (dom.querySelector<HTMLElement>("input:enabled") ?? dom).focus({ preventScroll: true });
  }

  return {
    paint,
    remove() {
      listening.abort();
      dom.remove();
      trigger.ariaExpanded = "false";
    },
  };
}
