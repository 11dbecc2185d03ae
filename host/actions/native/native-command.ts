/*
 * Sends a suggestion to the one native action that can carry it out. The kinds are tested in turn,
 * web, then image, then paper, and the first that fits runs. The null for all others leaves it to
 * the caller to run them another way.
 */
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import {
  isNativeImageCommandSuggestion,
  isNativePaperResourceCommandSuggestion,
  isNativeWebCommandSuggestion,
} from "../local/command-kinds.ts";
import { executeNativePaperResourceCommand } from "../papers/download-action.ts";
import type { CommandRun } from "../run/command-run.ts";
import { executeNativeImageCommand } from "./inspect-image.ts";
import { executeNativeWebCommand } from "./native-web.ts";

/** Carries out a web, image or paper action; null for every other suggestion. */
export async function executeNativeCommand(
  host: CorvantaBackendHost,
  { sessionId, suggestion, executionId, startedAt }: CommandRun,
): Promise<ExecutionRecord | null> {
  // A fixed tuple, so that it can be spread into the last three parameters of each action.
  const run = [suggestion, executionId, startedAt] as const;
  if (isNativeWebCommandSuggestion(suggestion)) return executeNativeWebCommand(host, { id: sessionId }, ...run);
  if (isNativeImageCommandSuggestion(suggestion)) return executeNativeImageCommand(...run);
  if (!isNativePaperResourceCommandSuggestion(suggestion)) return null;
  return executeNativePaperResourceCommand(host, { id: sessionId }, ...run);
}
