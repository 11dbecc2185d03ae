/*
 * Runs the client program with a fixed environment and turns its ending into a result or an error.
 * The login's folder and the lifetime are set once, while arguments, time limit and observer come
 * with each run. Output is counted on its way to the observer. Too much output and a failing
 * observer both stop the program through one abort controller, whose reason becomes the error of
 * the run.
 */
import type { OutputStream } from "../../../core/programs/clients/run-client.ts";
import { programThread } from "../../../core/programs/program-thread.ts";

const DEFAULT_TIMEOUT_MS = 30_000;
const MAX_OUTPUT_BYTES = 16 * 1024 * 1024;

export interface WecomCommandResult {
  /** -1 for a program that ended by a signal. */
  exitCode: number;
  stdout: string;
  stderr: string;
}

export interface WecomRunOptions {
  signal?: AbortSignal | undefined;
  timeoutMs?: number;
  cwd?: string;
  onOutput?(text: string, stream: OutputStream): void;
}

export interface WecomCommandRunner {
  /** A program that ends by itself gives a result, whatever its exit code. */
  run(args: readonly string[], options?: WecomRunOptions): Promise<WecomCommandResult>;
}

/**
 * The keys are the endings other than "exited", so `run.ending` picks its message directly.
 */
const failures = {
  cancelled: "WeCom command cancelled",
  timeout: "WeCom command timed out",
  overflow: "WeCom command output exceeded limit",
  start: "WeCom command could not be started",
  termination: "WeCom command could not be ended",
};

/** The client sees one login's folder and nothing of the user's environment. `lifetime` ends every run. */
export function createWecomCommandRunner(input: {
  executablePath: string;
  configRoot: string;
  lifetime?: AbortSignal | undefined;
}): WecomCommandRunner {
  const { executablePath, configRoot, lifetime } = input;
  const systemRoot = process.env.SystemRoot ?? process.env.WINDIR ?? "C:\\Windows";
  const env = {
    LANG: "C",
    LC_ALL: "C",
    PATH: "",
    Path: "",
    SystemRoot: systemRoot,
    WINDIR: systemRoot,
    TEMP: configRoot,
    TMP: configRoot,
    WECOM_CLI_CONFIG_DIR: configRoot,
  };
  return {
    async run(args, { signal, timeoutMs = DEFAULT_TIMEOUT_MS, cwd = configRoot, onOutput } = {}) {
      // The operating system ends an argument at a NUL, so none can contain one.
      if (args.some((arg) => arg.includes("\0"))) throw new Error("WeCom command arguments are invalid");
      if (!Number.isInteger(timeoutMs) || timeoutMs < 1) throw new Error("WeCom command timeout is invalid");
      const failed = new AbortController();
      let size = 0;
      const run = await programThread.runClient(executablePath, args, {
        env,
        cwd,
        timeoutMs,
        maxOutputBytes: MAX_OUTPUT_BYTES,
        signal: AbortSignal.any([failed.signal, signal, lifetime].filter((one) => one !== undefined)),
        onOutput(text, stream) {
          // The cap holds for both streams together.
          size += Buffer.byteLength(text);
          // The chunk that passes the cap no longer reaches the observer. With 10 MiB on one
          // stream, 7 MiB on the other are too many, as 17 is over 16.
          if (size > MAX_OUTPUT_BYTES) return failed.abort(new Error(failures.overflow));
          try {
            onOutput?.(text, stream);
          } catch (error) {
            failed.abort(error instanceof Error ? error : new Error("WeCom command output observer failed"));
          }
        },
      });
      // Must come before the ending is looked at, or an overflow or an observer's error would be
      // reported as something else. It also throws if the program exited by itself before the
      // abort took effect.
      failed.signal.throwIfAborted();
      if (run.ending !== "exited") throw new Error(failures[run.ending]);
      return { exitCode: run.exitCode, stdout: run.stdout, stderr: run.stderr };
    },
  };
}
