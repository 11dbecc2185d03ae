/*
 * Gathers the command operations and the state that goes with them into one subject, `executor`.
 */
import type { Subject } from "../../subject.ts";
import { KnownTexts } from "../files/known-texts.ts";
import { executeSuggestedCommandInternal } from "./execute-command.ts";
import { finalizeCommandFailure } from "./fail-command.ts";
import { pushSessionCheckpoint, runCommandForPage, runSuggestedCommand } from "./run-suggested-command.ts";

const operations = {
  executeSuggestedCommandInternal,
  finalizeCommandFailure,
  pushSessionCheckpoint,
  runCommandForPage,
  runSuggestedCommand,
};

export interface ExecutorState {
  readonly knownTexts: KnownTexts;
}

export const executor: Subject<ExecutorState, typeof operations> = {
  operations,
  // Each call makes its own `KnownTexts`, so states created separately share none.
  createState: () => ({ knownTexts: new KnownTexts() }),
  // Names the part of the state that is kept by session.
  bySession: (host) => [host.knownTexts],
};
