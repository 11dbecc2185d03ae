/*
 * Starts one child process, gathers its output as text and stops its process tree when the run
 * fails or is cancelled. `run` waits for whichever comes first, the close of the process or an
 * interruption: an error event, too much output, a throwing callback or an abort. After an
 * interruption it goes through `terminateTree`, which outside callers can use too. They share
 * `#active`, which is cleared once the process has closed or has failed to start.
 */
import { type ChildProcess, type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";
import { StringDecoder } from "node:string_decoder";
import { setTimeout as delay } from "node:timers/promises";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { hostPlatform } from "../../../core/platform.ts";
import { windowsSystemProgram } from "../../../core/programs/find-program.ts";
import { settlesWithin } from "../../../core/settles-within.ts";
import { BARE_ENVIRONMENT } from "../runtime/run-tools.ts";

export interface ChildCommand {
  file: string;
  args: string[];
  /** The whole environment. */
  env: Record<string, string>;
  onStdout?(text: string): void;
  onStderr?(text: string): void;
}

export interface ChildResult {
  /**
   * Undefined when a signal ended the process, which a caller can see only together with
   * `cancelled`.
   */
  code: number | undefined;
  stdout: string;
  stderr: string;
  cancelled: boolean;
}

interface Dependencies {
  platform: string;
  spawn(file: string, args: string[], options: SpawnOptions): ChildProcess;
  kill(pid: number, signal: NodeJS.Signals): void;
  grace(ms: number): Promise<void>;
  /** For each wait of a termination. */
  timeoutMs: number;
}

interface ActiveRun {
  child: ChildProcess;
  closed: Promise<number | null>;
  termination?: Promise<void>;
}

/** For each stream. */
export const MAX_OUTPUT_BYTES = 1024 * 1024;
const GRACE_MS = 250;

/** Runs one program at a time. However a run ends, the program and all that it started are gone. */
export class NodeVideoCorvantaChildProcessPort {
  readonly #dependencies: Dependencies;
  #active: ActiveRun | undefined;

  constructor(dependencies: Partial<Dependencies> = {}) {
    const kill = (pid: number, signal: NodeJS.Signals) => process.kill(pid, signal);
    this.#dependencies = { platform: hostPlatform(), spawn, kill, grace: delay, timeoutMs: 2_000, ...dependencies };
  }

  /** Resolves on exit code 0 and on a completed cancellation. */
  async run({ file, args, env, onStdout, onStderr }: ChildCommand, signal?: AbortSignal): Promise<ChildResult> {
    if (this.#active) throw new Error("Video Corvanta child process is already running");
    // On POSIX the child leads a process group of its own, so a negative pid reaches it and its
    // descendants without signalling the host's group.
    const detached = this.#dependencies.platform !== "win32";
    const child = this.#dependencies.spawn(file, args, {
      env,
      detached,
      windowsHide: true,
      stdio: ["ignore", "pipe", "pipe"],
    });
    const closed = new Promise<number | null>((resolve) => child.once("close", resolve));
    this.#active = { child, closed };

    const interrupted = Promise.withResolvers<void>();
    const ending: { cause?: unknown; cancelled: boolean } = { cancelled: false };
    function fail(error: unknown): void {
      // The first failure is kept, since stopping the process may cause further errors that would
      // hide the reason. `cancel` overwrites it instead, so an abort while a failed run is being
      // stopped still ends as a cancellation.
      ending.cause ??= error;
      interrupted.resolve();
    }
    function cancel(): void {
      Object.assign(ending, { cause: new Error("Video Corvanta process was cancelled"), cancelled: true });
      interrupted.resolve();
    }
    child.on("error", fail);
    const stdout = collect(child.stdout, onStdout, fail);
    const stderr = collect(child.stderr, onStderr, fail);
    // A signal that is already aborted fires no more events, so the listener alone would miss it.
    if (signal?.aborted) cancel();
    signal?.addEventListener("abort", cancel);
    void closed.then(() => signal?.removeEventListener("abort", cancel));

    await Promise.race([closed, interrupted.promise]);
    // Without a pid nothing was started, so there is no tree to stop. The cause is set by then,
    // from the error event or an earlier abort.
    if (child.pid === undefined) {
      this.#active = undefined;
      throw ending.cause;
    }
    if (ending.cause) {
      await this.terminateTree().catch((error) => {
        // The port stays occupied until the process really closes, so no second run can start
        // beside one that couldn't be stopped.
        void closed.then(() => this.#release(child.pid!));
        const reasons = `${errorMessage(error)}; original cause: ${errorMessage(ending.cause)}`;
        throw new Error(`Video Corvanta process termination failed: ${reasons}`);
      });
    }
    const code = await closed;
    this.#release(child.pid);
    // A cancelled run resolves whatever its exit code. The code is judged only when there is no
    // cause, because a killed process closes with null.
    if (ending.cause && !ending.cancelled) throw ending.cause;
    if (!ending.cause && code !== 0) throw new Error(`Video Corvanta process exited with ${code}`);
    return { code: code ?? undefined, stdout: stdout(), stderr: stderr(), cancelled: ending.cancelled };
  }

  async terminateTree(): Promise<void> {
    if (!this.#active) return;
    // Simultaneous callers share one termination, and its failure too, so the signals aren't sent
    // twice.
    this.#active.termination ??= this.#terminate(this.#active);
    await this.#active.termination;
  }

  /** The program has closed, but what it started may still run. */
  #release(pid: number): void {
    this.#active = undefined;
    try {
      if (this.#dependencies.platform !== "win32") this.#dependencies.kill(-pid, "SIGKILL");
    } catch {
      // Usually the group is empty by now.
    }
  }

  async #terminate({ child: { pid }, closed }: ActiveRun): Promise<void> {
    if (pid === undefined) throw new Error("Video Corvanta process pid unavailable");
    if (this.#dependencies.platform === "win32") await this.#killWindowsTree(pid);
    else {
      this.#signalGroup(pid, "SIGTERM");
      // False if the process closes within 250 ms of SIGTERM, else true, which brings on SIGKILL.
      const isStubborn = Promise.race([closed.then(() => false), this.#dependencies.grace(GRACE_MS).then(() => true)]);
      if (await this.#bounded(isStubborn)) this.#signalGroup(pid, "SIGKILL");
    }
    await this.#bounded(closed);
  }

  async #killWindowsTree(pid: number): Promise<void> {
    const killer = this.#dependencies.spawn(windowsSystemProgram("taskkill.exe"), ["/PID", `${pid}`, "/T", "/F"], {
      env: { ...BARE_ENVIRONMENT, TEMP: "tmp", TMP: "tmp" },
      windowsHide: true,
      stdio: "ignore",
    });
    // `once` rejects when the killer emits an error, so a killer that can't be started counts as a
    // failed termination.
    const [code] = await this.#bounded(once(killer, "close"));
    if (code !== 0) throw new Error("Video Corvanta process tree termination failed");
  }

  #signalGroup(pid: number, signal: NodeJS.Signals): void {
    try {
      this.#dependencies.kill(-pid, signal);
    } catch (error) {
      // A program that has just ended by itself needs no signal.
      if ((error as NodeJS.ErrnoException).code !== "ESRCH")
        throw new Error(`${signal} failed: ${errorMessage(error)}`);
    }
  }

  async #bounded<Result>(promise: Promise<Result>): Promise<Result> {
    if (await settlesWithin(promise, this.#dependencies.timeoutMs)) return promise;
    throw new Error("Video Corvanta process termination timed out");
  }
}

/** Returns the function that gives the stream's whole text. */
function collect(stream: Readable | null, onText: ChildCommand["onStdout"], fail: (error: unknown) => void) {
  // Holds back a character that is cut by a chunk boundary: the two bytes of "é" in separate
  // chunks give "" and then "é".
  const decoder = new StringDecoder();
  let collected = "";
  let bytes = 0;
  stream?.on("data", (chunk: Buffer) => {
    // An exception in an event handler would not reach the caller of `run`, so it becomes the
    // run's failure. This covers a throwing `onText` as well.
    try {
      bytes += chunk.length;
      // Counts raw bytes, not characters. Exactly 1,048,576 bytes pass and one more fails the run;
      // the chunk that crosses the limit is neither passed on nor kept.
      if (bytes > MAX_OUTPUT_BYTES) throw new Error("Video Corvanta process output limit exceeded");
      const text = decoder.write(chunk);
      onText?.(text);
      collected += text;
    } catch (error) {
      fail(error);
    }
  });
  // Meant for after the close: `end` flushes an incomplete last character, which `onText` doesn't
  // get.
  return () => collected + decoder.end();
}
