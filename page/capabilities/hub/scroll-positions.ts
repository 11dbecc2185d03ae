/** Gives each element marked `data-hub-scroll` the position that the last one of its name had. */
export function keepScrollPositions(root: HTMLElement): { restore(): void; markReset(): void } {
  const positions = new Map<string | undefined, ScrollToOptions>();
  let placed = new WeakSet<Element>();
  const remember = ({ target }: Event) => {
    const { dataset, scrollTop, scrollLeft } = target as HTMLElement;
    if (dataset.hubScroll) positions.set(dataset.hubScroll, { top: scrollTop, left: scrollLeft });
  };
  root.addEventListener("scroll", remember, { capture: true, passive: true });
  return {
    restore() {
      for (const area of root.querySelectorAll<HTMLElement>("[data-hub-scroll]")) {
        if (!placed.has(area)) area.scrollTo({ ...positions.get(area.dataset.hubScroll), behavior: "instant" });
        placed.add(area);
      }
    },
    /** An element that was hidden has lost its position. */
    markReset() {
      placed = new WeakSet();
    },
  };
}
