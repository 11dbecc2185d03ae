// The members that many schemas share. They are not in `rules.ts`, which the page loads at its start.
import { z } from "zod";
import { isNonBlank, isTimestamp } from "./rules.ts";

export const text = (most: number) => z.string().max(most);
export const nonEmptyText = z.string().refine(isNonBlank, "must not be blank");
export const count = z.int().min(0);
export const timestamp = z.string().refine(isTimestamp, "must be a time");
