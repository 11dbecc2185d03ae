/*
 * Joins the diagnostics state and operations into one subject, with the logs placed by storage
 * root and options.
 */
import type { Subject } from "../subject.ts";
import { createDiagnosticsState, type DiagnosticsState } from "./diagnostics-state.ts";
import * as operations from "./operations.ts";

export const diagnostics: Subject<DiagnosticsState, typeof operations> = {
  operations,
  createState: ({ storageRoot, options }) => createDiagnosticsState(storageRoot, options),
};
