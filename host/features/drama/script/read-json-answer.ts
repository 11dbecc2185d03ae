/** The prompts ask for bare JSON, and some models put a code fence around it all the same. Throws a SyntaxError for any other text. */
export function readJsonAnswer(text: string): unknown {
  const bare = text
    .trim()
    .replace(/^```(?:json)?/i, "")
    .replace(/```$/, "");
  return JSON.parse(bare);
}
