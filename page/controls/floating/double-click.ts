/**
 * A double click is meant for what was there when it began. Its second click doesn't reach a sheet, dialog or menu that
 * the first has opened, nor whatever stands where the pressed control was: it neither presses the next step's button nor
 * selects the texts of a screen that has just come. Nor does it end at once what "Start" has begun. A button that adds
 * something has `data-once`, and so adds one thing. Whoever clicks it a third time wants more of them.
 *
 * Whoever goes on pressing means what is there by now: a press counts as a first one again once those before it have met
 * the same thing for a readable moment.
 *
 * The same goes for Enter and the space bar: a key that is held, or pressed again at once, doesn't answer the dialog that
 * it has opened, nor whatever else has got the focus. A held key presses a button once.
 */
import { countClicks } from "./click-count.ts";

const layers = 'dialog[open], [role="dialog"], [role="alertdialog"], [role="menu"]';
const controls = "button, a[href], summary, [role=button], [role=tab], [role=menuitem], [role=option]";
const rows = "li, tr, article, [role=listitem], [role=row]";
/** Nobody reads a question faster. */
const SECOND_PRESS_MS = 400;

export const isTextField = (element: Element): boolean =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches("input, textarea"));

const openLayers = (): Element[] => [...document.querySelectorAll(layers)].filter((layer) => layer.checkVisibility());

const controlOf = ({ target }: Event) => (target instanceof Element ? target.closest(controls) : null);

/** Without numbers, as a control that counts its clicks stays the same. */
const nameOf = (control: Element | null) =>
  (control?.ariaLabel || control?.textContent?.trim())?.replaceAll(/[\d.,]+/g, "");

interface Pressed {
  control: Element;
  name: string | undefined;
  hasLostRow(): boolean;
}

let openAtFirstPress: ReadonlySet<Element> = new Set();
let thereAtFirstPress = new WeakSet<Element>();
let pressed: Pressed | undefined;
let pressedByKey: Pressed | undefined;
/** Of Enter or the space bar, with nothing done since. */
let lastKeyAt = Number.NEGATIVE_INFINITY;
/** When Enter or the space bar was last refused here. */
export let keyRefusedAt = Number.NEGATIVE_INFINITY;
let countOf: ReturnType<typeof countClicks> | undefined;
/** Clicks of the same series before the one that counts as its first. */
let earlierClicks = 0;
/** What further presses have met, and since when. */
let met: { control: Element; name: string | undefined; since: number } | undefined;

const countInSeries = (event: MouseEvent): number => countOf?.(event) ?? event.detail;

/** Which click of a quick series in one place it is; 0 for one that a key or a script has made. */
export const clickCount = (event: MouseEvent): number => Math.max(0, countInSeries(event) - earlierClicks);

/** Whether the presses before this one have met the same thing for long enough to read it. */
function hasStood(control: Element, { timeStamp }: Event): boolean {
  const name = nameOf(control);
  if (!met || met.control !== control || met.name !== name) met = { control, name, since: timeStamp };
  return timeStamp - met.since >= SECOND_PRESS_MS;
}

const press = (control: Element): Pressed => ({ control, name: nameOf(control), hasLostRow: rowWatch(control) });

function rowWatch(control: Element): () => boolean {
  const list = control.closest(rows)?.parentElement;
  const count = list?.childElementCount ?? 0;
  return () => (list?.childElementCount ?? 0) < count;
}

function holdSecondClick(event: MouseEvent): void {
  const inSeries = countInSeries(event);
  const control = controlOf(event);
  if (event.type === "mousedown" && (inSeries === 1 || (control && inSeries > 1 && hasStood(control, event)))) {
    earlierClicks = inSeries - 1;
    met = undefined;
    openAtFirstPress = new Set(openLayers());
    thereAtFirstPress = new WeakSet(document.querySelectorAll(controls));
    pressed = control ? press(control) : undefined;
  }
  const count = clickCount(event);
  if (count < 2 || (openLayers().every((layer) => openAtFirstPress.has(layer)) && meetsPressed(event))) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * A control may have been drawn anew by its first click, as the arrows of a calendar are. One that stood elsewhere before
 * belongs to the next row, which has moved up. So does the same one in a list that has lost a row, as it may show the next.
 */
function meetsPressed(event: MouseEvent): boolean {
  const control = controlOf(event);
  if (!pressed || (control === pressed.control && event.type !== "click")) return true;
  if (!control || (countInSeries(event) === 2 && control.matches("[data-once]"))) return false;
  if (pressed.hasLostRow()) return false;
  return (control === pressed.control || !thereAtFirstPress.has(control)) && nameOf(control) === pressed.name;
}

function holdSecondKey(event: KeyboardEvent): void {
  const { key, target, repeat, timeStamp } = event;
  if (event.isComposing || !(target instanceof Element)) return;
  if (key !== "Enter" && key !== " ") {
    endKeySeries();
    return;
  }
  // A space that is typed right after an answer belongs to the text.
  const isSecond = timeStamp - lastKeyAt < SECOND_PRESS_MS && !(key === " " && isTextField(target));
  lastKeyAt = timeStamp;
  if (!repeat && (!isSecond || hasStood(target, event))) {
    met = undefined;
    pressedByKey = press(target);
    return;
  }
  const isButton = target.matches(controls);
  const meetsSame = target === pressedByKey?.control && !(isButton && (repeat || hasChanged(pressedByKey)));
  if (meetsSame) return;
  keyRefusedAt = timeStamp;
  event.preventDefault();
  event.stopImmediatePropagation();
}

const hasChanged = ({ control, name, hasLostRow }: Pressed) => nameOf(control) !== name || hasLostRow();

/** Who types or clicks between two presses means the second. */
function endKeySeries(): void {
  lastKeyAt = Number.NEGATIVE_INFINITY;
}

/** Listens once, however often it is called. */
export function holdSecondClicks(): void {
  countOf ??= countClicks();
  for (const type of ["mousedown", "click", "dblclick"] as const) addEventListener(type, holdSecondClick, true);
  addEventListener("keydown", holdSecondKey, true);
  for (const type of ["mousedown", "input"] as const) addEventListener(type, endKeySeries, true);
}
