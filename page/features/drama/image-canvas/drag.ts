const controls = "input, textarea, select, button, summary, a, label";
/** A hand that only clicks trembles as well. */
const TREMBLE = 3;

/** In pixels of the stage. */
interface Place {
  x: number;
  y: number;
}

const EDGE = 8;
const onStage = ({ x, y }: Place): Place => ({ x: Math.max(EDGE, x), y: Math.max(EDGE, y) });

export interface NodeDrag {
  zoom: number;
  start: Place;
  move(place: Place): void;
  end(): void;
}

/** For "pointerdown" on a card: moves it until the button is released. Its controls keep their own use of the pointer. */
export function dragNode(event: PointerEvent, { zoom, start, move, end }: NodeDrag): void {
  if (event.button !== 0 || (event.target as Element).closest(controls)) return;
  event.preventDefault();
  const card = event.currentTarget as HTMLElement;
  const drag = new AbortController();
  let hasMoved = false;
  card.focus({ preventScroll: true });
  card.setPointerCapture(event.pointerId);

  function follow({ clientX, clientY }: PointerEvent): void {
    const x = clientX - event.clientX;
    const y = clientY - event.clientY;
    if (!hasMoved && Math.hypot(x, y) < TREMBLE) return;
    hasMoved = true;
    card.classList.add("is-dragging");
    move(onStage({ x: start.x + x / zoom, y: start.y + y / zoom }));
  }
  function release(): void {
    drag.abort();
    card.classList.remove("is-dragging");
    if (hasMoved) end();
  }
  card.addEventListener("pointermove", follow, { signal: drag.signal });
  card.addEventListener("pointerup", release, { signal: drag.signal });
  card.addEventListener("pointercancel", release, { signal: drag.signal });
}

const arrows: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Where an arrow key moves a card to; undefined for any other key. */
export function placeAfterKey(event: KeyboardEvent, { x, y }: Place): Place | undefined {
  const arrow = arrows[event.key];
  if (!arrow || event.ctrlKey || event.metaKey || event.altKey) return undefined;
  const step = event.shiftKey ? 40 : 8;
  return onStage({ x: x + step * arrow[0], y: y + step * arrow[1] });
}
