import { TimeLimitedWorker } from "../workers/time-limited-worker.ts";
import type { ClientRun, ClientRunOptions } from "./clients/run-client.ts";
import { carriedProgram } from "./find-program.ts";
import type { ProgramJob, ProgramNews } from "./program-worker.ts";
import type { ProgramOutcome, RunLimits } from "./run-program.ts";

/** Every program has a limit of its own; this is the most that a timer holds. */
const LAST_RESORT_MS = 2 ** 31 - 1;

/** Starting a program holds its thread for tens of milliseconds, so the frequent ones are started from another. */
export class ProgramThread {
  readonly #worker = new TimeLimitedWorker<ProgramJob, unknown, ProgramNews>({
    script: new URL("./program-worker.ts", import.meta.url),
    timeLimitMs: LAST_RESORT_MS,
    memoryLimitMb: 512,
    messages: { timedOut: "The program did not finish.", outOfMemory: "The programs printed too much." },
  });

  runProgram(
    executable: string,
    args: readonly string[],
    { signal, ...limits }: RunLimits & { signal?: AbortSignal | undefined },
  ): Promise<ProgramOutcome> {
    const program = { ...limits, env: limits.env ?? { ...process.env } };
    const job = { executable: carriedProgram(executable) ?? executable, args, program };
    return this.#worker.supervise(job, signal) as Promise<ProgramOutcome>;
  }

  async runClient(
    executable: string,
    args: readonly string[],
    { signal, onOutput, ...client }: ClientRunOptions,
  ): Promise<ClientRun> {
    const job = { executable, args, client, tellsOutput: onOutput !== undefined };
    const run = this.#worker.supervise(job, signal, (news) => onOutput?.(...news)) as Promise<ClientRun>;
    return run.catch(() => ({ ending: "termination" }));
  }

  /** Ends the running programs at the host's last moment. */
  exit(): void {
    this.#worker.exit();
  }
}

/** The host's own. Its programs end with the host. */
export const programThread = new ProgramThread();
process.once("exit", () => programThread.exit());
