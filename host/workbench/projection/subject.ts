/*
 * Offers the projection operations as a subject without a restore step.
 */
import type { Subject } from "../../subject.ts";
import * as operations from "./operations.ts";

export const projection: Subject<object, typeof operations> = {
  operations,
};
