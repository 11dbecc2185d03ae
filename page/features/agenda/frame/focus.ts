// Where the focus goes when a modal opens or closes, and when the control that has it is disabled or removed.

/** Finds a control again after its element has been replaced. */
interface FocusToken {
  element: HTMLElement;
  /** Its place among the controls with the same action, where the next row's control is once its own row is gone. */
  place: number;
}

const peersOf = (root: Element, { dataset }: HTMLElement) => [
  ...root.querySelectorAll<HTMLElement>(`[data-agenda-action="${dataset.agendaAction}"]`),
];

const canTakeFocus = (element: Element) => element.isConnected && !element.matches(":disabled, [inert] *");

function captureAgendaFocusToken(root: Element, element: Element | null): FocusToken | null {
  if (!(element instanceof HTMLElement) || !root.contains(element) || !element.dataset.agendaAction) return null;
  return { element, place: peersOf(root, element).indexOf(element) };
}

function restoreAgendaFocus(root: Element, token: FocusToken | null): boolean {
  if (!token) return false;
  const { element, place } = token;
  const peers = peersOf(root, element);
  const twin = peers.find((peer) => peer.dataset.agendaId === element.dataset.agendaId);
  const target = [element, twin, peers[place], peers.at(-1)].find((one) => one && canTakeFocus(one));
  target?.focus();
  return target !== undefined;
}

function focusAgendaDialog(dialog: HTMLElement): void {
  const places = ["[data-first-focus]:enabled", ".agenda-sheet-body select", "button:enabled"];
  const target = places.map((place) => dialog.querySelector(place)).find((one) => one && canTakeFocus(one));
  ((target ?? dialog) as HTMLElement).focus();
}

export interface FocusKeeper {
  /** Remembers the control to which the focus returns once the last modal has closed. */
  rememberOpener(control: Element | null): void;
  /** Draws, and then puts the focus right if that took it away. */
  across(draw: () => void, isLoading: boolean): void;
  forget(): void;
}

export function createFocusKeeper(root: HTMLElement): FocusKeeper {
  let opener: FocusToken | null = null;
  /** The last control of a sheet that had the focus: it gets it back after a question that it asked. */
  let inSheet: FocusToken | null = null;
  /** A control that is disabled while the panel loads gets the focus back afterwards. */
  let waiting: FocusToken | null = null;
  const openModal = () => root.querySelector<HTMLElement>("[aria-modal]");

  function keepInModal(modal: HTMLElement, previous: HTMLElement | null): void {
    const focused = document.activeElement;
    if (focused && focused !== modal && modal.contains(focused) && canTakeFocus(focused)) return;
    const isBackFromQuestion = previous?.matches(".agenda-question") && modal.matches(".agenda-sheet");
    if (!(isBackFromQuestion && restoreAgendaFocus(modal, inSheet))) focusAgendaDialog(modal);
  }

  return {
    rememberOpener(control) {
      opener = captureAgendaFocusToken(root, control);
    },
    forget() {
      opener = inSheet = waiting = null;
    },
    across(draw, isLoading) {
      const previous = openModal();
      const held = captureAgendaFocusToken(root, document.activeElement);
      if (previous?.matches(".agenda-sheet")) inSheet = held;
      draw();
      const modal = openModal();
      if (modal) {
        // The sidebar stays in use beside a sheet, and a gate of the window may lie above it.
        const isElsewhere = document.activeElement !== document.body && !root.contains(document.activeElement);
        if (!previous || !isElsewhere) keepInModal(modal, previous);
        return;
      }
      const wanted = previous ? opener : (held ?? waiting);
      const focused = document.activeElement;
      waiting = null;
      if (focused && focused !== document.body && canTakeFocus(focused)) return;
      if ((!wanted && !previous) || restoreAgendaFocus(root, wanted)) return;
      if (isLoading && wanted) waiting = wanted;
      else root.querySelector<HTMLElement>("[role=tab][aria-selected=true]")?.focus();
    },
  };
}
