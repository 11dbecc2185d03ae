/*
 * Joins the themed case tables into two lookups keyed by drawing name, one for pictures and one
 * for films.
 */
import type { DrawingName } from "../drawings/drawings.ts";
import type { Case } from "./case.ts";
import { design } from "./design.ts";
import { films } from "./films.ts";
import { products } from "./products.ts";
import { social } from "./social.ts";
import { stories } from "./stories.ts";

/**
 * The Record type makes the build fail when a drawing name has no case in the four tables. A key
 * present in two of them raises no error: the later spread wins.
 */
export const imageCases: Record<DrawingName, Case> = { ...products, ...social, ...design, ...stories };
/**
 * Partial, so a drawing without a film is allowed and a lookup can give undefined.
 */
export const videoCases: Partial<Record<DrawingName, Case>> = films;
