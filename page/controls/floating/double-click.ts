/**
 * A double click is meant for what was there when it began: a sheet, dialog or menu that its first click has opened is
 * neither answered nor closed by the second.
 */
const layers = 'dialog[open], [role="dialog"], [role="alertdialog"], [role="menu"]';

const openLayers = (): Element[] => [...document.querySelectorAll(layers)].filter((layer) => layer.checkVisibility());

let openAtFirstPress: ReadonlySet<Element> = new Set();

function holdSecondClick(event: MouseEvent): void {
  // A key's click has no count.
  if (event.detail === 1 && event.type === "mousedown") openAtFirstPress = new Set(openLayers());
  if (event.detail < 2 || openLayers().every((layer) => openAtFirstPress.has(layer))) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Whatever makes a layer calls this; it listens once, however often it is called. */
export function keepDoubleClicksFromLayers(): void {
  for (const type of ["mousedown", "click", "dblclick"] as const) addEventListener(type, holdSecondClick, true);
}
