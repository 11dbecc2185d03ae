import { OutputBuffer } from "./output-buffer.ts";
import { type ProgramOptions, type RunningProgram, startProgram } from "./start-program.ts";

export interface RunOptions extends ProgramOptions {
  timeoutMs: number;
  /** Ends the program and its tree. */
  signal?: AbortSignal;
  /** Characters kept of each stream; 32 Mi by default. */
  outputLimit?: number;
  onStart?(program: RunningProgram): void;
  /** Sees each piece of stdout and returns the part of it to keep. */
  filterStdout?(chunk: string): string;
}

export interface ProgramOutcome {
  stdout: string;
  stderr: string;
  /** Null when the program did not start or was ended by a signal. */
  exitCode: number | null;
  timedOut: boolean;
  /** Why the program could not be started. */
  startError: Error | null;
  /** Something that the program started still holds its output; see `backgroundGraceMs`. */
  leftRunning?: true;
}

/** How long a stream rests between two reads once its output is only dropped. */
const FULL_STREAM_REST_MS = 1;

/** Runs a program to its end. Never rejects: the outcome tells what went wrong. */
export async function runProgram(
  executable: string,
  args: readonly string[],
  options: RunOptions,
): Promise<ProgramOutcome> {
  const { signal, filterStdout = (chunk) => chunk } = options;
  const stdout = new OutputBuffer(options.outputLimit);
  const stderr = new OutputBuffer(options.outputLimit);
  let timedOut = false;
  let startError: Error | null = null;

  let program: RunningProgram;
  try {
    signal?.throwIfAborted();
    program = startProgram(executable, args, options);
  } catch (error) {
    startError = error instanceof Error ? error : new Error(String(error));
    return { stdout: "", stderr: "", exitCode: null, timedOut, startError };
  }

  const { child, kill } = program;
  child.on("error", (error) => {
    startError = error;
  });
  const collectors = [collect(child.stdout, stdout, filterStdout), collect(child.stderr, stderr, (chunk) => chunk)];
  let isOutputOpen = true;
  child.once("close", () => {
    isOutputOpen = false;
  });
  const timer = setTimeout(() => {
    timedOut = true;
    kill();
  }, options.timeoutMs);
  signal?.addEventListener("abort", kill);
  options.onStart?.(program);

  await program.closed;
  clearTimeout(timer);
  signal?.removeEventListener("abort", kill);
  const exitCode = startError ? null : child.exitCode;
  for (const stop of collectors) stop();
  const outcome = { stdout: stdout.text, stderr: stderr.text, exitCode, timedOut, startError };
  return isOutputOpen && !startError ? { ...outcome, leftRunning: true } : outcome;
}

/**
 * Returns the function that ends the collecting. The stream is still drained then: a server would block on a full pipe
 * and die of a closed one. A start that fails for lack of file handles leaves the child without streams.
 */
function collect(
  stream: NodeJS.ReadableStream | undefined,
  buffer: OutputBuffer,
  filter: (chunk: string) => string,
): () => void {
  let isCollecting = true;
  stream?.on("data", (chunk: string) => {
    if (isCollecting && !buffer.isFull) return buffer.append(filter(chunk));
    if (isCollecting) buffer.append(chunk);
    // Reading endless output at full speed would keep the event loop from everybody else.
    stream.pause();
    setTimeout(() => stream.resume(), FULL_STREAM_REST_MS);
  });
  return () => {
    isCollecting = false;
  };
}
