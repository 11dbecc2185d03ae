import { execFile, spawnSync } from "node:child_process";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";
import { hostPlatform } from "../platform.ts";
import { windowsSystemProgram } from "./find-program.ts";

const TASKKILL = windowsSystemProgram("taskkill.exe");
const POWERSHELL = windowsSystemProgram("WindowsPowerShell\\v1.0\\powershell.exe");
const GROUP_POLL_MS = 1_000;

/** What ended programs have left running on Windows, by the program's id. */
const orphans = new Map<number, number[]>();

export interface ProcessTree {
  terminate(): void;
  kill(): void;
}

/** The tree under a process that leads its own group. Look before signalling: orphans no longer name their parent. */
export async function findProcessTree(root: number): Promise<ProcessTree> {
  if (hostPlatform() === "win32") {
    // Console programs can't be asked to end, and by the second step the id may be another process's.
    const terminate = () => void execFile(TASKKILL, taskkillArguments(root), { windowsHide: true }, () => {});
    return { terminate, kill: () => {} };
  }
  const groups = await processGroupsUnder(root);
  const signalAll = (signal: NodeJS.Signals) => () => {
    for (const group of groups) signalGroup(group, signal);
  };
  return { terminate: signalAll("SIGTERM"), kill: signalAll("SIGKILL") };
}

/** For the host's last moment, when nothing can be awaited. */
export function killProcessGroupNow(root: number): void {
  if (hostPlatform() === "win32") spawnSync(TASKKILL, taskkillArguments(root), { windowsHide: true });
  else signalGroup(root, "SIGKILL");
}

/**
 * Resolves when the last member of a group has ended, after which its id may become another's. Windows has no groups:
 * there, what an ended root has left running with its output counts, and is ended in its place.
 */
export async function processGroupEnded(root: number, isOutputHeld: boolean): Promise<void> {
  const isWindows = hostPlatform() === "win32";
  if (isWindows && isOutputHeld) orphans.set(root, await findOrphans(root));
  const isRunning = () => (isWindows ? orphans.get(root)?.some(isProcessRunning) : signalGroup(root, 0));
  while (isRunning()) await delay(GROUP_POLL_MS, undefined, { ref: false });
  orphans.delete(root);
}

/**
 * On Windows an orphan goes on naming its parent. One with a window is the user's, such as a browser with the server's
 * page.
 */
async function findOrphans(root: number): Promise<number[]> {
  const children = `(Get-CimInstance Win32_Process -Filter 'ParentProcessId=${root}').ProcessId`;
  const question = `Get-Process -Id ${children} | Where-Object { $_.MainWindowHandle -eq 0 } | ForEach-Object { $_.Id }`;
  const asked = promisify(execFile)(POWERSHELL, ["-NoProfile", "-Command", question], { windowsHide: true });
  const { stdout } = await asked.catch(() => ({ stdout: "" }));
  return (stdout.match(/\d+/g) ?? []).map(Number);
}

/** One of another user counts too. After its end, the id may be another's. */
export function isProcessRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}

const taskkillArguments = (root: number) => [
  ...(orphans.get(root) ?? [root]).flatMap((pid) => ["/PID", String(pid)]),
  "/T",
  "/F",
];

/** The root's group and those that its descendants have opened, as `timeout` and shells with job control do. */
async function processGroupsUnder(root: number): Promise<Set<number>> {
  // Without a process list the root's own group is still ended.
  const { stdout } = await promisify(execFile)("/bin/ps", ["-A", "-o", "pid=,ppid=,pgid="], { timeout: 2_000 }).catch(
    () => ({ stdout: "" }),
  );
  const processes = [...stdout.matchAll(/(\d+) +(\d+) +(\d+)/g)].map((row) => ({
    pid: Number(row[1]),
    parent: Number(row[2]),
    group: Number(row[3]),
  }));
  const childrenOf = Map.groupBy(processes, ({ parent }) => parent);
  const members = new Set(processes.filter(({ group }) => group === root));
  for (const { pid } of members) for (const child of childrenOf.get(pid) ?? []) members.add(child);
  return new Set([root, ...[...members].map(({ group }) => group)]);
}

/** Returns false when the group has ended already. */
function signalGroup(group: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-group, signal);
  } catch {
    return false;
  }
}
