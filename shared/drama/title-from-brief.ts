const MOST_CHARACTERS = 18;
const MOST_WORDS = 5;
/** A title that was cut behind such a word seems broken off. */
const leadsOn =
  /^(?:an?|the|and|or|but|of|for|to|in|on|at|by|with|from|into|over|about|after|before|her|his|their|its|who|that|is|are)$/i;

/** The first sentence of a Chinese brief, or the first words of any other. */
export function titleFromBrief(brief: string): string {
  if (/[\u3400-\u9fff]/.test(brief)) {
    const characters = [...brief.split(/[。！？\n]/, 1)[0]!];
    const isLong = characters.length > MOST_CHARACTERS;
    return characters.slice(0, MOST_CHARACTERS).join("") + (isLong ? "…" : "");
  }
  const words = brief
    .replace(/[.!?]+$/, "")
    .split(/\s+/)
    .filter(Boolean);
  const title = words.slice(0, MOST_WORDS);
  if (words.length > MOST_WORDS) while (title.length > 1 && leadsOn.test(title.at(-1)!)) title.pop();
  return title.map(capitalised).join(" ") || "Short Drama";
}

function capitalised(word: string): string {
  const [first = "", ...rest] = word;
  return /[A-Za-z]/.test(word) ? first.toUpperCase() + rest.join("") : word;
}
