// The bubble that introduces a skill when the pointer or the focus rests on its card.

const DELAY_MS = 1500;
/**
 * The least distance in pixels between the bubble and the edges of the window, and also how far
 * the bubble is indented from the card's left edge.
 */
const MARGIN = 12;
const GAP = 8;

/**
 * Shared by all mounts, so that no two bubbles get the same id for `aria-describedby`.
 */
let bubbleCount = 0;

/**
 * Waits on one card at a time. Entering a card starts the timer, the timer shows the bubble, and
 * leaving, pressing, scrolling, resizing, Escape or Tab goes through `clear`, which is harmless
 * when nothing is pending.
 */
export function mountCapabilitySkillTooltip(root: HTMLElement): { clear(): void; destroy(): void } {
  const joined = new AbortController();
  let card: HTMLElement | null = null;
  let shown: { bubble: HTMLElement; remove(): void } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function clear(): void {
    clearTimeout(timer);
    shown?.remove();
    shown = null;
    card = null;
  }

  function schedule(event: Event): void {
    const entered = (event.target as Element).closest<HTMLElement>("[data-skill-introduction]");
    // `card` is set as soon as the wait begins, so moving between the children of one card doesn't
    // restart the timer. Focus events have no `pointerType` and pass the touch test.
    if (!entered || entered === card || (event as PointerEvent).pointerType === "touch") return;
    clear();
    const text = entered.dataset.skillIntroduction?.trim();
    if (!text) return;
    card = entered;
    timer = setTimeout(() => {
      // The card may have been redrawn away or the hub hidden during the wait.
      if (entered.isConnected && !root.hidden) shown = showBubble(entered, text);
    }, DELAY_MS);
  }

  const isIn = (element: Element | null | undefined, target: EventTarget | null) =>
    target instanceof Node && element?.contains(target) === true;
  const isOwn = (target: EventTarget | null) => isIn(card, target) || isIn(shown?.bubble, target);
  // Going from the card into its bubble, or back, keeps the bubble. Leaving the window gives a
  // null `relatedTarget`, which counts as outside.
  const leave = ({ target, relatedTarget }: FocusEvent | PointerEvent) =>
    isOwn(target) && !isOwn(relatedTarget) && clear();

  // The one signal takes off all the listeners below when `destroy` aborts it.
  const options = { capture: true, signal: joined.signal };
  root.addEventListener("pointerover", schedule, options);
  root.addEventListener("focusin", schedule, options);
  root.addEventListener("pointerdown", clear, options);
  // On the document rather than the root, because the bubble hangs from the body and its events
  // don't pass through the root.
  document.addEventListener("pointerout", leave, options);
  document.addEventListener("focusout", leave, options);
  document.addEventListener("keydown", ({ key }) => (key === "Escape" || key === "Tab") && clear(), options);
  // Scroll events of inner areas don't bubble, so capturing is what catches them. Scrolling a long
  // text within the bubble leaves it open.
  document.addEventListener("scroll", ({ target }) => isIn(shown?.bubble, target) || clear(), options);
  addEventListener("resize", clear, options);
  return {
    clear,
    destroy() {
      joined.abort();
      clear();
    },
  };
}

function showBubble(card: HTMLElement, text: string): { bubble: HTMLElement; remove(): void } {
  const bubble = Object.assign(document.createElement("div"), {
    id: `capability-skill-tooltip-${++bubbleCount}`,
    className: "capability-skill-tooltip",
    role: "tooltip",
    textContent: text,
  });
  document.body.append(bubble);
  place(bubble, card.getBoundingClientRect());

  // The description goes to the element that has the focus, where a screen reader can announce it,
  // or else to the card's detail button, or else to the card.
  const described = card.querySelector(":focus") ?? card.querySelector("[data-hub-detail]") ?? card;
  const earlier = described.getAttribute("aria-describedby");
  described.setAttribute("aria-describedby", earlier ? `${earlier} ${bubble.id}` : bubble.id);
  return {
    bubble,
    remove() {
      bubble.remove();
      // Null means that there was no attribute. An empty one is put back as it was.
      if (earlier === null) described.removeAttribute("aria-describedby");
      else described.setAttribute("aria-describedby", earlier);
    },
  };
}

function place(bubble: HTMLElement, card: DOMRect): void {
  const { width, height } = bubble.getBoundingClientRect();
  // Prefers the place above. A bubble 60 high needs a card top of at least 60 + 8 + 12 = 80: at
  // 100 it stands at 32, while a card from 70 to 130 gets it below, at 138.
  const top = card.top >= height + GAP + MARGIN ? card.top - height - GAP : card.bottom + GAP;
  // `room` is the window's size less the bubble's. With 1000 and 300 it is 700, so a wanted 812
  // becomes 688. The margin wins last, so an oversized bubble starts at 12 and runs over the far
  // edge.
  const inside = (wanted: number, room: number) => `${Math.max(MARGIN, Math.min(wanted, room - MARGIN))}px`;
  bubble.style.left = inside(card.left + MARGIN, innerWidth - width);
  bubble.style.top = inside(top, innerHeight - height);
}
