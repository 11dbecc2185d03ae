/** In characters. A longer text isn't repeated in the records that only speak of it: they are kept, compared and sent many times. */
export const longestCarried = 200_000;
