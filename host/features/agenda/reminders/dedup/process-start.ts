import { execFileSync } from "node:child_process";
import { hostPlatform } from "../../../../core/platform.ts";

export type Liveness = "alive" | "dead" | "unknown";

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

function askSystem(pid: number): number | null {
  const [program, args] =
    hostPlatform() === "win32"
      ? [
          "powershell.exe",
          ["-NoProfile", "-Command", `(Get-Process -Id ${pid}).StartTime.ToUniversalTime().ToString('s')`],
        ]
      : ["ps", ["-o", "lstart=", "-p", `${pid}`]];
  try {
    const env = { ...process.env, LC_ALL: "C", TZ: "UTC" };
    const text = execFileSync(program, args, {
      env,
      encoding: "utf8",
      stdio: "pipe",
      timeout: 5000,
      windowsHide: true,
    });
    return Date.parse(`${text.trim().replace(/(?<=\d)T/, " ")} UTC`) || null;
  } catch {
    return null;
  }
}
