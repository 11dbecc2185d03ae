import { type RunningProgram, startProgram } from "../../../core/programs/start-program.ts";
import { ImageToUiError } from "../failure.ts";

/** A job that the process layer has ended. */
export class SupervisorError extends ImageToUiError {
  override readonly name = "SupervisorError";
}

export const INCOMPLETE = "Image-to-UI generation could not be completed.";

export interface ImageToUiProcessOptions {
  executable: string;
  args: readonly string[];
  cwd?: string;
  env: NodeJS.ProcessEnv;
  stdout(text: string): void;
  stderr(text: string): void;
  /** In place of a real process. */
  executor?: ImageToUiExecutor;
}

export interface ImageToUiProcess {
  /** Null until the process has closed. */
  readonly exitCode: number | null;
  /** Resolves when the process has ended and its output was read. */
  closed: Promise<void>;
  /** Throws if the process can't take any more. */
  write(text: string): void;
  /** Ends the process and all that it has started; a second call does nothing. */
  kill(): void;
}

export type ImageToUiExecutor = (options: ImageToUiProcessOptions) => ImageToUiProcess;

export const realExecutor: ImageToUiExecutor = ({ executable, args, cwd, env, stdout, stderr }) => {
  const program = start(executable, args, { cwd, env });
  const { child } = program;
  const input = child.stdin;
  let hasFailed = false;
  const fail = () => {
    hasFailed = true;
  };
  child.on("error", fail);
  input?.on("error", fail);
  child.stdout.on("data", stdout);
  child.stderr.on("data", stderr);

  let exitCode: number | null = null;
  const closed = program.closed.then(() => {
    exitCode = child.exitCode;
  });
  return {
    get exitCode() {
      return exitCode;
    },
    closed,
    write(text) {
      if (hasFailed || !input?.writable) throw new SupervisorError("generation_failed", INCOMPLETE);
      input.write(text);
    },
    kill: program.kill,
  };
};

function start(
  executable: string,
  args: readonly string[],
  { cwd, env }: Pick<ImageToUiProcessOptions, "cwd" | "env">,
): RunningProgram {
  try {
    const program = startProgram(executable, args, { cwd, env, stdin: "pipe", killGraceMs: 0 });
    if (program.child.pid !== undefined) return program;
  } catch {
    // Told below, as for a program that doesn't exist.
  }
  throw new SupervisorError("runtime_unavailable", "Image-to-UI runtime is unavailable.");
}
