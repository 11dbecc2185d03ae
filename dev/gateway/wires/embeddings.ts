/**
 * Makes repeatable vectors without a model, by counting neighbouring characters.
 */
const dimensions = 256;

/** Texts that share pairs of characters get vectors that lie close together. */
export function embeddingsOf(body: Record<string, unknown>): object {
  const texts = (Array.isArray(body.input) ? body.input : [body.input]).map(String);
  // Estimates four characters to a token, rounded up: five give 2.
  const tokens = Math.ceil(texts.join("").length / 4);
  return {
    object: "list",
    model: body.model,
    data: texts.map((text, index) => ({ object: "embedding", index, embedding: embed(text) })),
    usage: { prompt_tokens: tokens, total_tokens: tokens },
  };
}

function embed(text: string): number[] {
  const vector = new Array<number>(dimensions).fill(0);
  const letters = [...text.toLowerCase()];
  for (const [index, letter] of letters.entries()) {
    const pair = letter + (letters[index + 1] ?? "");
    // "a" takes 7 to (7 * 31 + 97) % 256 = 58, and "ab" goes on to (58 * 31 + 98) % 256 = 104.
    const place = [...pair].reduce((sum, part) => (sum * 31 + (part.codePointAt(0) ?? 0)) % dimensions, 7);
    vector[place] = (vector[place] ?? 0) + 1;
  }
  // An empty text has length 0; dividing by 1 keeps its zeros from becoming NaN.
  const length = Math.hypot(...vector) || 1;
  return vector.map((value) => value / length);
}
