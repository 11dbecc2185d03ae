export interface HubShellElements {
  /** Holds the hub and one section for each plugin's panel. */
  surface: HTMLElement;
  /** What the surface covers. */
  background: HTMLElement;
  /** Lies in the background. */
  approvalModal: HTMLElement;
}

/** Decides what fills the skills surface: the hub, a plugin's panel, or nothing while an approval asks for the user. */
export function mountCapabilityHubShell(
  { surface, background, approvalModal }: HubShellElements,
  onVisibilityChange: (visible: boolean) => void,
): { sync(): void } {
  let reported: boolean | undefined;
  return {
    sync() {
      const isOpen = isShown(surface);
      const isAsking = isShown(approvalModal);
      surface.classList.toggle("stepped-aside", isOpen && isAsking);
      // Whoever closes the surface gives the background its state back.
      if (isOpen) background.inert = !isAsking;
      const isVisible =
        isOpen && !isAsking && ![...surface.querySelectorAll<HTMLElement>(".plugin-panel")].some(isShown);
      if (isVisible === reported) return;
      reported = isVisible;
      onVisibilityChange(isVisible);
    },
  };
}

const isShown = (element: HTMLElement) => !element.hidden && !element.classList.contains("hidden");
