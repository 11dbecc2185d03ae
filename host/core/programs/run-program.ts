import { OutputBuffer } from "./output-buffer.ts";
import { createOutputReader } from "./output-text.ts";
import { type ProgramOptions, type RunningProgram, startProgram } from "./start-program.ts";

export interface RunLimits extends ProgramOptions {
  timeoutMs: number;
  /** Written to the program's standard input, which is then closed. */
  input?: string | Uint8Array;
  /** Characters kept of each stream; 32 Mi by default. */
  outputLimit?: number;
}

export interface RunOptions extends RunLimits {
  /** Ends the program and its tree. */
  signal?: AbortSignal;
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

type Ending = Omit<ProgramOutcome, "stdout">;

/** How long a stream rests between two reads once its output is only dropped. */
const FULL_STREAM_REST_MS = 1;

/** Runs a program to its end. Never rejects: the outcome tells what went wrong. */
export async function runProgram(
  executable: string,
  args: readonly string[],
  options: RunOptions,
): Promise<ProgramOutcome> {
  const { filterStdout = (chunk) => chunk } = options;
  const stdout = new OutputBuffer(options.outputLimit);
  const ending = await supervise(executable, args, options, ({ child }) => collect(child.stdout, stdout, filterStdout));
  return { stdout: stdout.text, ...ending };
}

/** As `runProgram`, for binary output. A program that writes more than `maxBytes` is ended, and `stdout` is null. */
export async function runProgramForBytes(
  executable: string,
  args: readonly string[],
  options: Omit<RunOptions, "filterStdout"> & { maxBytes: number },
): Promise<Ending & { stdout: Buffer | null }> {
  const chunks: Buffer[] = [];
  let size = 0;
  const ending = await supervise(executable, args, options, ({ child, kill }) => {
    function keep(chunk: Buffer): void {
      size += chunk.length;
      if (size <= options.maxBytes) return void chunks.push(chunk);
      kill();
      child.stdout.destroy();
    }
    child.stdout?.on("data", keep);
    return () => child.stdout?.off("data", keep);
  });
  return { stdout: size > options.maxBytes ? null : Buffer.concat(chunks), ...ending };
}

async function supervise(
  executable: string,
  args: readonly string[],
  options: RunOptions,
  collectStdout: (program: RunningProgram) => () => void,
): Promise<Ending> {
  const { signal, input } = options;
  const stderr = new OutputBuffer(options.outputLimit);
  let timedOut = false;
  let startError: Error | null = null;

  let program: RunningProgram;
  try {
    signal?.throwIfAborted();
    const stdin = input === undefined ? "ignore" : "pipe";
    program = startProgram(executable, args, { ...options, stdin, output: "bytes" });
  } catch (error) {
    startError = error instanceof Error ? error : new Error(String(error));
    return { stderr: "", exitCode: null, timedOut, startError };
  }

  const { child, kill } = program;
  child.on("error", (error) => {
    startError = error;
  });
  child.stdin?.end(input);
  const collectors = [collectStdout(program), collect(child.stderr, stderr, (chunk) => chunk)];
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
  const outcome = { stderr: stderr.text, exitCode, timedOut, startError };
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
  const { read, readRest } = createOutputReader();
  let isCollecting = true;
  stream?.on("data", (chunk: Buffer) => {
    if (isCollecting && !buffer.isFull) return buffer.append(filter(read(chunk)));
    if (isCollecting) buffer.append(read(chunk));
    // Reading endless output at full speed would keep the event loop from everybody else.
    stream.pause();
    setTimeout(() => stream.resume(), FULL_STREAM_REST_MS);
  });
  return () => {
    isCollecting = false;
    buffer.append(filter(readRest()));
  };
}
