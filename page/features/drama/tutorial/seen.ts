import { readStoredValue, writeStoredValue } from "../../../controls/stored-value.ts";
import type { DramaMode } from "../studio/remembered-place.ts";

const key = (mode: DramaMode): string => `corvanta.prompt-corvanta.drama.tutorial.v1.${mode}.seen`;

export const markDramaTutorialSeen = (mode: DramaMode): boolean => writeStoredValue(key(mode), "1");

/** Whoever has seen the tutorial of a mode needs no first hints there. */
export const isDramaTutorialSeen = (mode: DramaMode): boolean => readStoredValue(key(mode)) === "1";
