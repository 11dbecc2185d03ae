import { spawn } from "node:child_process";
import type { Writable } from "node:stream";
import { hostPlatform } from "../platform.ts";

/**
 * Reads lists of process groups, the newest of which counts. Once nobody can send another, it ends them, and the groups
 * that their members have opened, as `timeout` does.
 */
const guardScript = `while read -r line; do groups=$line; done
[ -n "$groups" ] || exit 0
for group in $groups $(/bin/ps -A -o pid=,ppid=,pgid= | awk -v groups="$groups" '
  BEGIN { split(groups, roots, " "); for (i in roots) ours[roots[i]] = 1 }
  { parent[$1] = $2; group[$1] = $3 }
  END {
    do {
      found = 0
      for (pid in group) if (!(pid in member) && (group[pid] in ours || parent[pid] in member)) {
        member[pid] = 1; ours[group[pid]] = 1; found = 1
      }
    } while (found)
    for (one in ours) print one
  }'); do kill -s KILL -- "-$group"; done 2>/dev/null`;

let guard: Writable | undefined;

/** A host that is killed can end nothing itself. This process sees its pipe close, and ends what was running. */
export function endWithHost(groups: Iterable<number>): void {
  if (hostPlatform() === "win32") return;
  if (!guard) {
    const child = spawn("/bin/sh", ["-c", guardScript], { detached: true, stdio: ["pipe", "ignore", "ignore"] });
    child.on("error", () => {}).unref();
    guard = child.stdin.on("error", () => {});
    (child.stdin as unknown as { unref(): void }).unref();
  }
  guard.write(`${[...groups].join(" ")}\n`);
}
