// A prompt that the application writes can quote others, such as the title of a colleague's to-do. Two characters that
// nobody sees keep their words apart from the user's own, also when the user edits the draft around them.

const [opening, closing] = ["\u2068", "\u2069"];

export const quoteOthers = (text: string): string => opening + text.replaceAll(closing, "") + closing;

/**
 * What the user wrote of a prompt: only that can name a place or an address that the agent may then reach. One key may
 * have deleted an opening character, so where it is missing, all that stands before the closing one counts as quoted.
 */
export const ownWords = (prompt: string): string =>
  prompt.replace(/\u2068[^\u2069]*\u2069?/g, " ").replace(/^.*\u2069/s, " ");
