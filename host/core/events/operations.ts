/**
 * Exports nothing, so a namespace import of it is empty.
 */
export {};
