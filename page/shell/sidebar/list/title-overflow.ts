// Measures how much of each title its row cuts off, so that the styles can slide the rest into view.

const activeRow = ":hover, :has(:focus-visible)";

/** Measures in the frame after the pointer or the focus has moved: the row's actions then take their room. */
export function listenToTitleOverflow(tree: HTMLElement): void {
  let frame = 0;
  for (const type of ["mouseover", "mouseout", "focusin", "focusout"]) {
    tree.addEventListener(type, () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => syncSidebarTitleOverflow(tree));
    });
  }
}

export function syncSidebarTitleOverflow(tree: HTMLElement): void {
  // Rows out of sight have no layout, and a search may list hundreds.
  const viewports = [...tree.querySelectorAll<HTMLElement>(":is(.workspace-row, .thread-row) .row-title")].filter(
    (viewport) => viewport.checkVisibility({ contentVisibilityAuto: true }),
  );
  // All reads come before all writes, so the list is laid out twice however long it is.
  tree.classList.add("at-rest");
  const defaultWidths = viewports.map(({ clientWidth }) => clientWidth);
  tree.classList.remove("at-rest");
  const measures = viewports.map((viewport, index) => ({
    viewport,
    isActive: viewport.closest(".workspace-row, .thread-row")!.matches(activeRow),
    content: titleWidth(viewport),
    defaultWidth: defaultWidths[index]!,
    hoverWidth: viewport.clientWidth,
  }));
  for (const { viewport, isActive, content, defaultWidth, hoverWidth } of measures) {
    const overflow = String(content > defaultWidth + 1);
    const hoverOverflow = String(isActive && content > hoverWidth + 1);
    Object.assign(viewport.dataset, { overflow, defaultOverflow: overflow, hoverOverflow });
    const distance = Math.max(0, content - (isActive ? hoverWidth : defaultWidth));
    viewport.style.setProperty("--sidebar-title-overflow", `${distance}px`);
  }
}

/** The uncut width. A folder's name has two pieces, since it is cut in the middle. */
export const titleWidth = (viewport: Element): number =>
  [...viewport.children].reduce((sum, piece) => sum + piece.scrollWidth, 0);
