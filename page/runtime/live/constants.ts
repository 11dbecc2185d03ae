/** A bar that still moves keeps between these. */
export const WEBSITE_PERCENT_RANGE = { least: 0, most: 98 };

/** The most by which a bar grows from one refresh to the next, so that it climbs instead of jumping. */
export const MAX_PERCENT_STEP = 8;

/** A turn that has waited this long for the model's first words is told that this is normal. */
export const REASSURANCE_AFTER_SECONDS = 8;

/** Of a file that is being written, this much is shown. */
export const SOURCE_TAIL_LINES = 200;
export const SOURCE_TAIL_CHARACTERS = 16_000;
