const MIB = 1024 * 1024;

/** Of a picture that the gateway has made, and of one that is sent to it. */
export const MAX_PNG_BYTES = 24 * MIB;
export const MAX_RESPONSE_BYTES = 48 * MIB;
export const REQUEST_TIMEOUT_MS = 5 * 60_000;

export const MOST_PIXELS = 32_000_000;
export const LONGEST_SIDE = 8192;
