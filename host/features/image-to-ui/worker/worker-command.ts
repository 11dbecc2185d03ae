import { sanitizedLocalCommandEnv } from "../../../actions/platform/local-command-env.ts";
import type { ImageToUiRuntimePaths } from "../models/runtime-port.ts";

/** The worker's command line. Its environment holds no key, and all that a job needs reaches it through its input. */
export function workerCommand(
  { pythonPath, workerPath }: Pick<ImageToUiRuntimePaths, "pythonPath" | "workerPath">,
  ...args: string[]
) {
  return { executable: pythonPath, args: ["-u", "-B", workerPath, ...args], env: sanitizedLocalCommandEnv() };
}
