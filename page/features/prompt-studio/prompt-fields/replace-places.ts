interface Range {
  start: number;
  end: number;
}

/**
 * Writes `value` in each of these places, in the order of the text, as if the user had typed it: in one step that can be
 * undone, with one input event.
 */
export function replacePlaces(field: HTMLTextAreaElement, places: readonly Range[], value: string): void {
  const text = field.value;
  const from = places[0]!.start;
  const to = places.at(-1)!.end;
  const inserted = places
    .map(({ start }, index) => (index === 0 ? "" : text.slice(places[index - 1]!.end, start)) + value)
    .join("");
  field.focus({ preventScroll: true });
  field.setSelectionRange(from, to);

  // The browser reports a text of several lines line by line.
  const silence = (event: Event) => event.stopImmediatePropagation();
  addEventListener("input", silence, { capture: true });
  const isTyped = document.execCommand("insertText", false, inserted);
  removeEventListener("input", silence, { capture: true });
  if (!isTyped) field.setRangeText(inserted, from, to, "end");
  field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertText" }));
}

/** Where a position of the old text is afterwards; one inside a replaced place comes to its end. */
export function positionAfter(position: number, places: readonly Range[], value: string): number {
  const passed = places.filter(({ start }) => start < position);
  const shift = passed.reduce((sum, { start, end }) => sum + value.length - (end - start), 0);
  const last = passed.at(-1);
  return (last ? Math.max(position, last.end) : position) + shift;
}
