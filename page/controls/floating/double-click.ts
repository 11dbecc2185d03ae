/**
 * A double click is meant for what was there when it began. Its second click doesn't reach a sheet, dialog or menu that
 * the first has opened, nor whatever stands where the pressed control was: it neither presses the next step's button nor
 * selects the texts of a screen that has just come. Nor does it end at once what "Start" has begun. A button that adds
 * something has `data-once`, and so adds one thing. Whoever clicks it a third time wants more of them.
 */
const layers = 'dialog[open], [role="dialog"], [role="alertdialog"], [role="menu"]';
const controls = "button, a[href], summary, [role=button], [role=tab], [role=menuitem], [role=option]";
const rows = "li, tr, article, [role=listitem], [role=row]";

const openLayers = (): Element[] => [...document.querySelectorAll(layers)].filter((layer) => layer.checkVisibility());

const controlOf = ({ target }: Event) => (target instanceof Element ? target.closest(controls) : null);

/** Without numbers, as a control that counts its clicks stays the same. */
const nameOf = (control: Element | null) =>
  (control?.ariaLabel || control?.textContent?.trim())?.replaceAll(/[\d.,]+/g, "");

let openAtFirstPress: ReadonlySet<Element> = new Set();
let thereAtFirstPress = new WeakSet<Element>();
let pressed: { control: Element; name: string | undefined; hasLostRow(): boolean } | undefined;

function rowWatch(control: Element): () => boolean {
  const list = control.closest(rows)?.parentElement;
  const count = list?.childElementCount ?? 0;
  return () => (list?.childElementCount ?? 0) < count;
}

function holdSecondClick(event: MouseEvent): void {
  // A key's click has no count.
  if (event.detail === 1 && event.type === "mousedown") {
    const control = controlOf(event);
    openAtFirstPress = new Set(openLayers());
    thereAtFirstPress = new WeakSet(document.querySelectorAll(controls));
    pressed = control ? { control, name: nameOf(control), hasLostRow: rowWatch(control) } : undefined;
  }
  if (event.detail < 2 || (openLayers().every((layer) => openAtFirstPress.has(layer)) && meetsPressed(event))) return;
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
  if (!control || (event.detail === 2 && control.matches("[data-once]"))) return false;
  if (pressed.hasLostRow()) return false;
  return (control === pressed.control || !thereAtFirstPress.has(control)) && nameOf(control) === pressed.name;
}

/** Listens once, however often it is called. */
export function holdSecondClicks(): void {
  for (const type of ["mousedown", "click", "dblclick"] as const) addEventListener(type, holdSecondClick, true);
}
