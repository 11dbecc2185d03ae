// Which items a projection takes, and which it drops when it is too long.
import type {
  VideoCorvantaContextEnvelope as Envelope,
  VideoCorvantaContextItem as Item,
  ItemListKey,
} from "../../../../shared/video/context/envelope.ts";
import { stableVideoCorvantaSerialize } from "../../../../shared/video/digest.ts";
import { isActive, type Omissible } from "./envelope.ts";

export const budgetExceeded = () => new Error("Video Corvanta context budget exceeded");

export function active(envelope: Envelope, reader: "recommendation" | "generation"): Record<ItemListKey, Item[]> {
  const reaches = ({ scope }: Item) => scope === "recommendation" || scope === reader;
  const of = (key: ItemListKey) => envelope[key].filter((item) => isActive(item) && reaches(item));
  return {
    decisions: of("decisions"),
    preferences: of("preferences"),
    constraints: of("constraints"),
    exclusions: of("exclusions"),
  };
}

export const valuesOf = (items: Item[]): string[] => items.map(({ value }) => value);

/**
 * Shortens lists of the payload in place, each from its end and in the given order, until the payload fits. Every list
 * comes with the sources of its entries; those of the dropped entries are returned.
 */
export function fit(
  payload: object,
  maximum: number,
  lists: [entries: unknown[], sources: Omissible[]][],
): Omissible[] {
  const fits = () => stableVideoCorvantaSerialize(payload).length <= maximum;
  const omitted: Omissible[] = [];
  for (const [entries, sources] of lists) {
    for (const source of sources.toReversed()) {
      if (fits()) return omitted;
      entries.pop();
      omitted.push(source);
    }
  }
  if (!fits()) throw budgetExceeded();
  return omitted;
}
