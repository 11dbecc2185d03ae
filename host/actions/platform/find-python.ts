import { z } from "zod";
import { buildShellInvocation } from "./platform-runtime.ts";
import { type CommandOutputResolver, defaultCommandOutputResolver } from "./probes.ts";

/** Only such a name may reach the shell's lookup. */
const PYTHON_NAME = /^python(3(\.\d+)*)?(\.exe)?$/i;

const SCOPE_PROGRAM =
  'import json, platform, sys; print(json.dumps({"cacheTag": sys.implementation.cache_tag, "machine": platform.machine()}))';
const ScopeAnswer = z.object({ cacheTag: z.string(), machine: z.string() });
const machineAliases = new Map([
  ["amd64", "x86_64"],
  ["x64", "x86_64"],
  ["aarch64", "arm64"],
]);

/** The interpreter that the user's own login shell would start. */
export function resolvePythonExecutable(
  platform: string,
  requestedCommand?: string | null,
  outputOf: CommandOutputResolver = defaultCommandOutputResolver,
): string {
  const requested = requestedCommand?.trim() ?? "";
  if (/[\\/]/.test(requested) || platform === "win32") return requested || "python";

  for (const candidate of requested ? [requested] : ["python3", "python"]) {
    if (!PYTHON_NAME.test(candidate)) continue;
    const { executable, args } = buildShellInvocation("darwin", `command -v ${candidate}`);
    const [path] = outputOf(executable, args)?.split(/\r?\n/) ?? [];
    if (path?.startsWith("/")) return path;
  }
  return requested || "python";
}

/** Names the folder of an interpreter's packages: compiled ones fit one machine and one Python version. */
export function resolvePythonRuntimeScope(
  executable: string,
  platform: string,
  outputOf: CommandOutputResolver = defaultCommandOutputResolver,
): string | null {
  const answer = parseScopeAnswer(outputOf(executable, ["-c", SCOPE_PROGRAM]) ?? "");
  if (!answer) return null;
  const machine = pathSegment(answer.machine);
  const cacheTag = pathSegment(answer.cacheTag);
  return machine && cacheTag ? [platform, machineAliases.get(machine) ?? machine, cacheTag].join("-") : null;
}

function parseScopeAnswer(output: string): z.infer<typeof ScopeAnswer> | null {
  try {
    return ScopeAnswer.parse(JSON.parse(output));
  } catch {
    // Whatever answered is no Python that we know.
    return null;
  }
}

const pathSegment = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9_]+/g, "-")
    .replace(/^-|-$/g, "");
