const slideEnd = /<\/section\s*>/gi;

/** How many slides of a deck are complete. */
export const closedSlideCount = (deck: string): number => deck.match(slideEnd)?.length ?? 0;

/** The deck's first slides as a complete document; a deck with fewer closed slides comes back as it is. */
export function sliceDeck(deck: string, slideCount: number): string {
  const end = slideCount > 0 ? [...(deck || "").matchAll(slideEnd)][slideCount - 1] : undefined;
  if (!end) return deck;
  const slides = deck.slice(0, end.index + end[0].length);
  return (
    slides +
    openElements(slides)
      .map((name) => `</${name}>`)
      .join("")
  );
}

/** The elements in which a text ends, the innermost first. The parser knows what closes by itself, and runs nothing. */
function openElements(markup: string): string[] {
  let last: Node = new DOMParser().parseFromString(`${markup}<!---->`, "text/html");
  while (last.lastChild) last = last.lastChild;
  const names: string[] = [];
  for (let element = last.parentElement; element; element = element.parentElement) names.push(element.localName);
  return names;
}
