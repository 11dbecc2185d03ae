/*
 * Joins the timeline operations into one subject object.
 */
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";

export const timeline: Subject<object, typeof operations> = {
  operations,
};
