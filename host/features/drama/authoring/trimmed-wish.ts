import { isText } from "../../../../shared/rules.ts";

const MOST_CHARACTERS = 20_000;

/** What the user asks of the AI in their own words. An empty wish differs from none. */
export function trimmedWish(wish: unknown, invalid: string): string | undefined {
  if (wish === undefined) return undefined;
  if (!isText(wish) || wish.length > MOST_CHARACTERS) throw new Error(invalid);
  return wish.trim();
}
