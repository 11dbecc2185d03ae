import type { Subject } from "../../subject.ts";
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

export const executor: Subject<object, typeof operations> = { operations };
