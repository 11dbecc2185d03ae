// The user's place in a permission card: what is open, how far it is scrolled, and what has the focus.

interface CardState {
  /**
   * Both lists follow document order, so a place is found again by its position alone.
   */
  disclosures: { open: boolean; scrolls: { top: number; left: number }[] }[];
  /**
   * Null when the focus was outside the card. `index` counts among the controls in document order,
   * and `control` describes the one found there, so that after a shift no other control gets the
   * focus.
   */
  focus: { index: number; control: string } | null;
}

/** By the identity of the approval that a card shows. */
export type PermissionDisclosureSnapshot = Map<string, CardState>;

const controlsOf = (card: Element) => [...card.querySelectorAll<HTMLElement>("button, summary, pre")];

/**
 * Gives `BUTTON:approve` for a button with that action, and the tag with the text where there is
 * no action.
 */
const describeControl = ({ tagName, dataset, textContent }: HTMLElement): string =>
  `${tagName}:${dataset.action ?? textContent}`;

function cardsIn(region: Element): [identity: string, card: Element][] {
  // The region comes first because the root of a card can bear the attribute itself. Elements
  // without an identity are dropped below.
  const cards = [region, ...region.querySelectorAll("[data-permission-approval-identity]")];
  return cards.flatMap((card) => {
    const identity = card.getAttribute("data-permission-approval-identity");
    return identity ? [[identity, card]] : [];
  });
}

export function capturePermissionDisclosureState(region: Element): PermissionDisclosureSnapshot {
  return new Map(cardsIn(region).map(([identity, card]) => [identity, stateOf(card)]));
}

function stateOf(card: Element): CardState {
  const disclosures = [...card.querySelectorAll("details")].map((details) => ({
    open: details.open,
    scrolls: [...details.querySelectorAll("pre")].map(({ scrollTop, scrollLeft }) => ({
      top: scrollTop,
      left: scrollLeft,
    })),
  }));
  const focused = document.activeElement as HTMLElement;
  const index = controlsOf(card).indexOf(focused);
  return { disclosures, focus: index < 0 ? null : { index, control: describeControl(focused) } };
}

export function restorePermissionDisclosureState(region: Element, snapshot: PermissionDisclosureSnapshot): void {
  for (const [identity, card] of cardsIn(region)) {
    const saved = snapshot.get(identity);
    if (saved) restore(card, saved);
  }
}

function restore(card: Element, { disclosures, focus }: CardState): void {
  card.querySelectorAll("details").forEach((details, index) => {
    const saved = disclosures[index];
    // The card may have gained details since the capture; these keep the state they were drawn
    // with.
    if (!saved) return;
    // Opened before its blocks are scrolled: what lies in closed details has no layout, so a
    // scroll there would be lost.
    details.open = saved.open;
    for (const [area, block] of details.querySelectorAll("pre").entries()) block.scrollTo(saved.scrolls[area]);
  });
  const control = focus && controlsOf(card)[focus.index];
  if (!control || describeControl(control) !== focus.control || !isPermissionControlAvailable(control)) return;
  // Only when nothing else holds the focus, as after the focused element was removed; a user who
  // has moved on to another field isn't pulled back.
  if (document.activeElement === document.body) control.focus({ preventScroll: true });
}

export function isPermissionControlAvailable(control: Element): boolean {
  return (
    !control.closest(":disabled, [hidden], [inert], [aria-hidden=true]") &&
    control.checkVisibility({ visibilityProperty: true })
  );
}

/** Escape closes the innermost open content disclosure around the focus. Returns true if it did. */
export function closePermissionDisclosure(event: KeyboardEvent): boolean {
  if (event.key !== "Escape" || event.isComposing || !(event.target instanceof Element)) return false;
  const details = event.target.closest<HTMLDetailsElement>("details.permission-disclosure[open]");
  if (!details) return false;
  event.preventDefault();
  event.stopPropagation();
  details.open = false;
  details.querySelector("summary")?.focus();
  return true;
}
