import { figures } from "./figures.ts";
import { landscapes } from "./landscapes.ts";
import { people } from "./people.ts";
import { places } from "./places.ts";
import { prints } from "./prints.ts";
import { stillLifes } from "./still-lifes.ts";
import { things } from "./things.ts";

/** Our own drawings, by the name of the case that each of them illustrates. None is a model's work. */
export const drawings = { ...landscapes, ...stillLifes, ...people, ...things, ...places, ...prints, ...figures };

export type DrawingName = keyof typeof drawings;
