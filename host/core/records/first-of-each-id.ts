/** A reply can have thousands of calls, so none is looked for among all of them. */
export function firstOfEachId<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const seen = new Set<string>();
  return items.filter(({ id }) => !seen.has(id) && seen.add(id));
}
