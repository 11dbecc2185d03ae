const MOST_CHARACTERS = 18;
const MOST_WORDS = 5;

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
  return words.slice(0, MOST_WORDS).map(capitalised).join(" ") || "Short Drama";
}

function capitalised(word: string): string {
  const [first = "", ...rest] = word;
  return /[A-Za-z]/.test(word) ? first.toUpperCase() + rest.join("") : word;
}
