/** A test whether a text holds one of the phrases, whatever its letter case. Patterns carry the flag "i". */
export function mentions(...phrases: readonly (string | RegExp)[]): (text: string) => boolean {
  const words = phrases.filter((phrase) => typeof phrase === "string").map((phrase) => phrase.toLowerCase());
  const patterns = phrases.filter((phrase) => phrase instanceof RegExp);
  return (text) => {
    const lower = text.toLowerCase();
    return words.some((word) => lower.includes(word)) || patterns.some((pattern) => pattern.test(text));
  };
}
