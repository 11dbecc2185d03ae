import { execFileSync } from "node:child_process";
import { hostPlatform } from "../../../../core/platform.ts";
import { runProgram } from "../../../../core/programs/run-program.ts";

export type Liveness = "alive" | "dead" | "unknown";

const TIME_LIMIT_MS = 5000;

let ownStart: number | null = null;

export function ownerLiveness(pid: number): Liveness {
  try {
    process.kill(pid, 0);
    return "alive";
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ESRCH") return "dead";
    return code === "EPERM" ? "alive" : "unknown";
  }
}

/** Our own start is asked of the system too: by the runtime's clock it could differ, and a live lock would look abandoned. */
export function ownerProcessStartedAt(pid: number): number | null {
  if (pid !== process.pid) return askSystem(pid);
  ownStart ??= askSystem(pid);
  return ownStart;
}

/** Asks ahead, since the first lock would hold the host for the answer: on Windows that is most of a second. */
export async function learnOwnStart(): Promise<void> {
  if (ownStart !== null) return;
  const [program, args] = questionFor(process.pid);
  const { stdout } = await runProgram(program, args, { env: plainEnvironment(), timeoutMs: TIME_LIMIT_MS });
  ownStart = readStart(stdout);
}

function askSystem(pid: number): number | null {
  const [program, args] = questionFor(pid);
  try {
    const options = { encoding: "utf8", stdio: "pipe", timeout: TIME_LIMIT_MS, windowsHide: true } as const;
    return readStart(execFileSync(program, args, { ...options, env: plainEnvironment() }));
  } catch {
    return null;
  }
}

const questionFor = (pid: number): [program: string, args: string[]] =>
  hostPlatform() === "win32"
    ? [
        "powershell.exe",
        ["-NoProfile", "-Command", `(Get-Process -Id ${pid}).StartTime.ToUniversalTime().ToString('s')`],
      ]
    : ["ps", ["-o", "lstart=", "-p", `${pid}`]];

const plainEnvironment = () => ({ ...process.env, LC_ALL: "C", TZ: "UTC" });

const readStart = (answer: string): number | null =>
  Date.parse(`${answer.trim().replace(/(?<=\d)T/, " ")} UTC`) || null;
