/** One case-insensitive test from several lists of words, so that each list keeps to a line. */
export const anyOf = (...lists: RegExp[]): RegExp => new RegExp(lists.map(({ source }) => source).join("|"), "i");
