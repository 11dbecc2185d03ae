import { place } from "./menu.ts";

const delay = 400;

/** Shows the `data-tooltip` text of whatever the pointer rests on or the keyboard reaches. */
export function installTooltips(root: HTMLElement = document.body): () => void {
  const tooltip = document.createElement("div");
  tooltip.className = "tooltip";
  tooltip.role = "tooltip";
  tooltip.popover = "manual";
  root.append(tooltip);
  const joined = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let owner: Element | undefined;

  // A control may change its meaning under the pointer, as the send button does.
  const changes = new MutationObserver(() => tooltip.textContent === owner?.getAttribute("data-tooltip") || hide());
  const hide = () => {
    changes.disconnect();
    clearTimeout(timer);
    owner = undefined;
    if (tooltip.matches(":popover-open")) tooltip.hidePopover();
  };
  const showSoon = (event: Event) => {
    const target = event.target instanceof Element ? event.target.closest("[data-tooltip]") : null;
    if (target === owner) return;
    hide();
    if (!target || (event.type === "focusin" && !target.matches(":focus-visible"))) return;
    owner = target;
    timer = setTimeout(() => {
      if (!target.isConnected) return;
      tooltip.textContent = target.getAttribute("data-tooltip");
      tooltip.showPopover();
      place(tooltip, target);
      changes.observe(target, { attributeFilter: ["data-tooltip"] });
    }, delay);
  };
  const options = { signal: joined.signal };
  root.addEventListener("pointerover", showSoon, options);
  root.addEventListener("focusin", showSoon, options);
  root.addEventListener("focusout", hide, options);
  // What was pressed stays the owner: its text would lie over whatever the press has opened.
  const press = () => {
    const pressed = owner;
    hide();
    owner = pressed;
  };
  for (const event of ["pointerdown", "keydown"]) root.addEventListener(event, press, options);
  return () => {
    joined.abort();
    hide();
    tooltip.remove();
  };
}
