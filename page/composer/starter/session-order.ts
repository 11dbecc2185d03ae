/** Returns the items shuffled in a way that differs by thread and category, and is the same at every call. */
export function orderThreadStarterSessionItems<Item>(
  items: readonly Item[],
  sessionId: string | null,
  categoryId: string,
): Item[] {
  const next = mulberry32(seedOf(JSON.stringify([sessionId, categoryId])));
  const ordered = [...items];
  for (let last = ordered.length - 1; last > 0; last--) {
    const drawn = Math.floor(next() * (last + 1));
    [ordered[last], ordered[drawn]] = [ordered[drawn]!, ordered[last]!];
  }
  return ordered;
}

/** FNV-1a, then MurmurHash3's finaliser, so that ids that differ in one character get unrelated seeds. */
function seedOf(key: string): number {
  let hash = 2166136261;
  for (let index = 0; index < key.length; index++) hash = Math.imul(hash ^ key.charCodeAt(index), 16777619);
  hash = Math.imul(hash ^ (hash >>> 16), 2246822507);
  hash = Math.imul(hash ^ (hash >>> 13), 3266489909);
  return hash ^ (hash >>> 16);
}

/** Returns a generator of numbers from 0 to below 1. */
function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 1831565813) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}
