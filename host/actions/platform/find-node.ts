import { posix, win32 } from "node:path";
import { createPlatformRuntime } from "./platform-runtime.ts";
import { runReadonly } from "./probes.ts";

// A desktop runtime embeds a browser engine, which a system node does not.
const VERSION_SCRIPT = [
  "if (process.versions.chrome) process.exit(2);",
  "const major = parseInt(process.versions.node, 10);",
  "if (major < 20) process.exit(3);",
  "require('node:fs'); require('node:module');",
  "process.stdout.write('corvanta-node-cli:' + major);",
].join(" ");

/** The absolute path of a system node of version 20 or later, never the application's own runtime. */
export async function resolveNodeExecutable(
  platform: string,
  requestedPath?: string | null,
  outputOf = runReadonly,
): Promise<string | null> {
  const runtime = createPlatformRuntime(platform);
  const onWindows = runtime.platform === "win32";
  const lookUp = () =>
    onWindows
      ? outputOf(runtime.pathLookupExecutable, ["node"])
      : outputOf(runtime.shellExecutable, runtime.shellArgs("command -v node"));
  const isUsable = async (path: string) =>
    (onWindows ? win32 : posix).isAbsolute(path) &&
    /^corvanta-node-cli:([2-9]\d|\d{3,})$/.test((await outputOf(path, ["-e", VERSION_SCRIPT])) ?? "");

  const candidates = (requestedPath || (await lookUp()) || "").split("\n").map((line) => line.trim());
  for (const path of candidates) if (await isUsable(path)) return path;
  return null;
}
