// The grid of times that opens under a time-slot field.

const size = { width: 264, height: 292 };
const margin = 8;
const gap = 6;
const slotsPerRow = 4;

/** Lines the popover up with the trigger's right edge, below it if there is room and above it otherwise. */
export function positionTimeSlotPopover(
  trigger: Pick<DOMRect, "top" | "right" | "bottom">,
  viewport: { width: number; height: number },
): { left: number; top: number } {
  const left = Math.max(margin, Math.min(trigger.right - size.width, viewport.width - size.width - margin));
  const fitsBelow = viewport.height - trigger.bottom >= size.height;
  return { left, top: fitsBelow ? trigger.bottom + gap : Math.max(margin, trigger.top - size.height - gap) };
}

export const triggerOf = (field: Element) => field.querySelector<HTMLButtonElement>("[data-time-slot-trigger]")!;
export const choicesOf = (field: Element) => [...field.querySelectorAll<HTMLElement>("[data-time-slot-choice]")];
const popoverOf = (field: Element) => field.querySelector<HTMLElement>("[data-time-slot-popover]")!;

export const isPopoverOpen = (field: Element): boolean => popoverOf(field).matches(":popover-open");

export function openTimeSlotPopover(field: Element): void {
  if (isPopoverOpen(field)) return;
  const trigger = triggerOf(field);
  const popover = popoverOf(field);
  const place = positionTimeSlotPopover(trigger.getBoundingClientRect(), { width: innerWidth, height: innerHeight });
  for (const [side, pixels] of Object.entries({ ...place, ...size })) popover.style.setProperty(side, `${pixels}px`);
  // As its source, the trigger can be pressed without dismissing the popover first.
  trigger.popoverTargetElement = popover;
  popover.showPopover();
  const choices = choicesOf(field);
  const current = choices.find((choice) => choice.ariaSelected === "true") ?? choices[0];
  current?.focus();
  current?.scrollIntoView({ block: "center" });
}

export function closeTimeSlotPopover(field: Element, restoreFocus: boolean): void {
  if (!isPopoverOpen(field)) return;
  popoverOf(field).hidePopover();
  if (restoreFocus) triggerOf(field).focus();
}

/** Enter and Space need no handler: the choices are buttons. */
export function handlePopoverKey(field: Element, event: KeyboardEvent): void {
  if (event.isComposing) return;
  if (event.key === "Escape") {
    event.preventDefault();
    closeTimeSlotPopover(field, true);
    return;
  }
  const choices = choicesOf(field);
  const at = choices.indexOf(event.target as HTMLElement);
  const target = {
    ArrowRight: at + 1,
    ArrowLeft: at - 1,
    ArrowDown: at < 0 ? 0 : at + slotsPerRow,
    ArrowUp: at - slotsPerRow,
    Home: 0,
    End: choices.length,
  }[event.key];
  if (target === undefined) return;
  event.preventDefault();
  choices[Math.max(0, Math.min(target, choices.length - 1))]?.focus();
}
