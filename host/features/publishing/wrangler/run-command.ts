import { stripVTControlCharacters } from "node:util";
import { sanitizedLocalCommandEnv } from "../../../actions/platform/local-command-env.ts";
import { startProgram } from "../../../core/programs/start-program.ts";

export const WRANGLER_STATUS_TIMEOUT_MS = 30_000;
export const WRANGLER_DEPLOY_TIMEOUT_MS = 600_000;
export const MAX_CAPTURED_OUTPUT_LENGTH = 200_000;

export interface CommandResult {
  /** Null when the program was ended by a signal or by its time limit. */
  code: number | null;
  stdout: string;
  stderr: string;
  command: string;
}

export interface CommandOptions {
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  timeoutMs?: number;
  signal?: AbortSignal | undefined;
  /** Is blacked out in every text that leaves the runner. */
  secret?: string | undefined;
  onStdoutLine?: ((line: string) => void) | undefined;
  onStart?: ((pid: number) => void) | undefined;
}

/** Keeps the end, where the errors are. The secret goes before the cut, which could leave half of it readable. */
export function appendCapturedOutput(captured: string, chunk: string, secret?: string): string {
  const text = captured + chunk;
  return (secret ? text.replaceAll(secret, "[redacted]") : text).slice(-MAX_CAPTURED_OUTPUT_LENGTH);
}

export const outputOf = ({ stdout, stderr }: CommandResult): string => `${stdout}\n${stderr}`;

/** What tells most about a failed command. */
export const complaintOf = ({ stdout, stderr, command }: CommandResult): string => stderr || stdout || command;

/** Rejects only when the program can't be started or the signal fires. The time limit ends its whole tree. */
export async function runCommand(executable: string, args: string[], options: CommandOptions): Promise<CommandResult> {
  const { timeoutMs = WRANGLER_DEPLOY_TIMEOUT_MS, signal, secret, onStdoutLine, onStart, ...place } = options;
  signal?.throwIfAborted();
  const { child, kill, closed } = startProgram(executable, args, place);
  if (child.pid) onStart?.(child.pid);
  const captured = { stdout: "", stderr: "" };
  let pendingLine = "";
  let startError: Error | undefined;
  let timedOut = false;

  function handOver(line: string): void {
    const text = stripVTControlCharacters(line).trim();
    try {
      if (text) onStdoutLine?.(text);
    } catch {
      // A listener's failure must not end the run.
    }
  }
  function cutLines(chunk: string): void {
    const lines = appendCapturedOutput(pendingLine, chunk, secret).split(/[\r\n]/);
    pendingLine = lines.pop() ?? "";
    lines.forEach(handOver);
  }

  child.once("error", (error) => {
    startError = error;
  });
  for (const name of ["stdout", "stderr"] as const) {
    child[name]?.on("data", (chunk: string) => {
      captured[name] = appendCapturedOutput(captured[name], chunk, secret);
    });
  }
  if (onStdoutLine) child.stdout?.on("data", cutLines);
  const timer = setTimeout(() => {
    timedOut = true;
    kill();
  }, timeoutMs);
  signal?.addEventListener("abort", kill);

  await closed;
  clearTimeout(timer);
  signal?.removeEventListener("abort", kill);
  signal?.throwIfAborted();
  if (startError) throw startError;
  handOver(pendingLine);
  const [stdout = "", stderr = ""] = [captured.stdout, captured.stderr].map(stripVTControlCharacters);
  const command = [executable, ...args].join(" ");
  // A program may answer the terminate signal with a code of success.
  if (!timedOut) return { code: child.exitCode, stdout, stderr, command };
  return {
    code: null,
    stdout,
    stderr: `${stderr || stdout}\nEnded after its limit of ${timeoutMs / 1000} s.`,
    command,
  };
}

/** Runs a command of the user's project with the reduced environment. */
export function runLocalCommand(
  command: string,
  args: string[],
  options: Pick<CommandOptions, "cwd" | "timeoutMs" | "signal" | "onStart">,
): Promise<CommandResult> {
  return runCommand(command, args, { ...options, env: sanitizedLocalCommandEnv() });
}
