// Runs one command of an outside service's command-line client, which may hang, flood its output or ignore a signal.
import { settlesWithin } from "../../settles-within.ts";
import { type RunningProgram, startProgram } from "../start-program.ts";

const KILL_GRACE_MS = 250;
const TERMINATION_TIMEOUT_MS = 5_000;

export type OutputStream = "stdout" | "stderr";

export interface ClientLimits {
  /** The whole environment. */
  env: Record<string, string>;
  cwd?: string | undefined;
  timeoutMs: number;
  /** For each stream. */
  maxOutputBytes: number;
}

export interface ClientRunOptions extends ClientLimits {
  signal?: AbortSignal | undefined;
  onOutput?: ((text: string, stream: OutputStream) => void) | undefined;
}

type StopReason = "timeout" | "cancelled" | "overflow";

/** "start" is a program that never ran, "termination" one whose processes could not be ended in time. */
export type ClientRun =
  | { ending: "exited"; exitCode: number; stdout: string; stderr: string }
  | { ending: StopReason | "start" | "termination" };

/** Never rejects. A run that is stopped returns only once its process tree has ended. */
export async function runClient(
  executable: string,
  args: readonly string[],
  { env, cwd, timeoutMs, maxOutputBytes, signal, onOutput }: ClientRunOptions,
): Promise<ClientRun> {
  if (signal?.aborted) return { ending: "cancelled" };
  let program: RunningProgram;
  try {
    program = startProgram(executable, args, { env, cwd, killGraceMs: KILL_GRACE_MS });
  } catch {
    return { ending: "start" };
  }

  // The first ending wins for good, even if the program exits a moment later.
  const { promise: ending, resolve: end } = Promise.withResolvers<StopReason | "start" | "exited">();
  const { child } = program;
  child.once("error", () => end("start")).once("close", () => end("exited"));
  const timer = setTimeout(end, timeoutMs, "timeout");
  const cancel = () => end("cancelled");
  signal?.addEventListener("abort", cancel);

  const output = { stdout: "", stderr: "" };
  for (const stream of ["stdout", "stderr"] as const) {
    let size = 0;
    child[stream]?.on("data", (text: string) => {
      size += Buffer.byteLength(text);
      if (size > maxOutputBytes) {
        child[stream].destroy();
        return end("overflow");
      }
      output[stream] += text;
      onOutput?.(text, stream);
    });
  }

  const reason = await ending;
  clearTimeout(timer);
  signal?.removeEventListener("abort", cancel);
  if (reason === "exited") return { ending: reason, exitCode: child.exitCode ?? -1, ...output };
  program.kill();
  return { ending: (await settlesWithin(program.closed, TERMINATION_TIMEOUT_MS)) ? reason : "termination" };
}
