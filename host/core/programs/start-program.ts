import { type ChildProcessByStdio, spawn } from "node:child_process";
import type { Duplex, Readable, Writable } from "node:stream";
import { hostPlatform } from "../platform.ts";
import { batchFileInvocation } from "./batch-files.ts";
import { installedProgram, withAbsoluteSearchPath } from "./find-program.ts";
import { endWithHost } from "./left-behind.ts";
import { findProcessTree, killProcessGroupNow, processGroupEnded } from "./process-tree.ts";

export interface ProgramOptions {
  cwd?: string;
  /** The whole environment; the host's own by default. */
  env?: NodeJS.ProcessEnv;
  /** Relative folders on the search path count too, as in a terminal: only for what the user has allowed. */
  usesWholePath?: boolean;
  /** How long the program may take to end by itself after `kill`. */
  killGraceMs?: number;
  /**
   * For a program that may leave others running, as a shell does after "&": how long their output is awaited once the
   * program itself has ended. They run on until `kill` or the host's end.
   */
  backgroundGraceMs?: number;
}

export interface StartOptions extends ProgramOptions {
  /** With "pipe", `child.stdin` takes the program's input; end it when there is no more. */
  stdin?: "ignore" | "pipe";
  /** With "bytes", the program's streams deliver buffers. */
  output?: "text" | "bytes";
  /** How many further pipes the program gets, from descriptor 3 on. */
  extraPipes?: number;
}

export interface RunningProgram {
  child: ChildProcessByStdio<Writable | null, Readable, Readable>;
  /** The extra pipes, in order. Each carries bytes both ways. */
  pipes: Duplex[];
  /** Asks the program and all that it started to end, and kills what is left after the grace period. */
  kill(): void;
  /** Resolves when the program has ended and its output is closed or no longer awaited, also when it could not be started. */
  closed: Promise<void>;
  /** Resolves when there is nothing left for `kill` to end. */
  gone: Promise<void>;
}

const KILL_GRACE_MS = 5_000;

// A program in a group of its own doesn't get the signals that end the host.
const runningPids = new Set<number>();
process.once("exit", () => runningPids.forEach(killProcessGroupNow));

/** Starts a program without a shell or a window. By default it has no input, and its output arrives as UTF-8 text. */
export function startProgram(
  executable: string,
  args: readonly string[],
  {
    cwd,
    env: given,
    usesWholePath = false,
    killGraceMs = KILL_GRACE_MS,
    backgroundGraceMs,
    stdin = "ignore",
    output = "text",
    extraPipes = 0,
  }: StartOptions = {},
): RunningProgram {
  const env = usesWholePath ? given : withAbsoluteSearchPath(given);
  const program = installedProgram(executable, { env });
  const batchFile = batchFileInvocation(hostPlatform(), program, args);
  const child = spawn(batchFile?.executable ?? program, batchFile?.args ?? args, {
    cwd,
    // Python on Windows would write the system's own character set.
    env: hostPlatform() === "win32" ? { PYTHONUTF8: "1", ...(env ?? process.env) } : env,
    stdio: [stdin, "pipe", "pipe", ...Array<"pipe">(extraPipes).fill("pipe")],
    detached: hostPlatform() !== "win32",
    windowsHide: true,
    windowsVerbatimArguments: batchFile !== null,
  }) as RunningProgram["child"];
  const pipes = (child.stdio?.slice(3) ?? []) as Duplex[];
  // A program may end without reading what it is sent. Its exit says so; unheard, the broken pipe would end the host.
  for (const pipe of [child.stdin, ...pipes]) pipe?.on("error", () => {});
  if (output === "text") for (const stream of [child.stdout, child.stderr]) stream?.setEncoding("utf8");

  const { pid } = child;
  if (pid !== undefined) endWithHost(runningPids.add(pid));
  let ending = false;
  const outputClosed = new Promise<void>((resolve) => {
    child.once("close", () => resolve()).on("error", () => resolve());
  });
  const leftBehind = new Promise<void>((resolve) => {
    if (backgroundGraceMs === undefined) return;
    child.once("exit", () => setTimeout(() => ending || resolve(), backgroundGraceMs).unref());
  });
  const closed = Promise.race([outputClosed, leftBehind]);
  const gone = closed.then(async () => {
    if (pid === undefined) return;
    const isOutputHeld = [child.stdout, child.stderr].some((stream) => !stream.closed);
    if (backgroundGraceMs !== undefined) await processGroupEnded(pid, isOutputHeld);
    runningPids.delete(pid);
    endWithHost(runningPids);
  });

  async function endTree(root: number): Promise<void> {
    const tree = await findProcessTree(root);
    tree.terminate();
    setTimeout(() => {
      tree.kill();
      // A daemon that has left the tree may still hold the pipes, and "close" would wait for it.
      for (const stream of child.stdio) stream?.destroy();
    }, killGraceMs).unref();
  }
  function kill(): void {
    if (ending || pid === undefined || !runningPids.has(pid)) return;
    ending = true;
    void endTree(pid);
  }
  return { child, pipes, kill, closed, gone };
}
