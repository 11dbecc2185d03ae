// Records for the debug log that help to find out why a press in the panel went nowhere.
import type { Agenda } from "../agenda.ts";

function boxOf(element: Element) {
  const { left, top, width, height } = element.getBoundingClientRect();
  // The values are copied into a plain object because a DOMRect has them as getters on its
  // prototype, which the spread below would miss.
  return { left, top, width, height };
}

export function logAgendaRendererDebug({ root, page, window }: Agenda, scope: string, details: object = {}): void {
  if (!window.isDebugLogOn()) return;
  const close = root.querySelector<HTMLButtonElement>('[data-agenda-action="close"]');
  // `details` is spread last, so a key of the same name replaces the general value.
  const payload = {
    scope,
    at: new Date().toISOString(),
    devicePixelRatio,
    innerWidth,
    innerHeight,
    visualViewportScale: visualViewport?.scale ?? null,
    panel: boxOf(root),
    closeButton: close && { ...boxOf(close), disabled: close.disabled },
    ...details,
  };
  page.api.logRendererDebug({ sessionId: "agenda-ui-diagnostics", payload });
}

export function logPointerDown(agenda: Agenda, { target, clientX, clientY }: PointerEvent): void {
  // The log is checked here as well, to spare the hit test while it is off.
  if (!agenda.window.isDebugLogOn() || !(target instanceof Element)) return;
  // The element under the pointer is looked up afresh. It can differ from the event's target, for
  // example while another element has captured the pointer.
  const hit = document.elementFromPoint(clientX, clientY);
  logAgendaRendererDebug(agenda, "pointerdown", {
    clientX,
    clientY,
    targetTag: target.tagName,
    targetClass: target.getAttribute("class"),
    targetAction: target.closest<HTMLElement>("[data-agenda-action]")?.dataset.agendaAction ?? null,
    hitTag: hit?.tagName ?? null,
    hitClass: hit?.getAttribute("class") ?? null,
  });
}
