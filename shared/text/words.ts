/** The words of a text, for long lists of names that would otherwise take a line each. */
export const words = (text: string): string[] => text.trim().split(/\s+/);
