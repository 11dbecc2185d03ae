// Commands that the host has a safer way of its own for: copies, moves and Python package installs.
import { isInside } from "../../core/path-identity.ts";
import { hostPlatform } from "../../core/platform.ts";
import { type FilePolicyContext, resolveToolPath } from "./policy-context.ts";

const commandStart = String.raw`(?:^|[;&|]|&\s*\{)\s*`;
const throughCmd = String.raw`\bcmd(?:\.exe)?\s+(?:/\S+\s+)*?/[ck]\s+["']?\s*`;
const throughPowerShell = String.raw`\b(?:powershell|pwsh)(?:\.exe)?\s+(?:-\S+\s+(?:[^\s-]\S*\s+)?)*?-(?:command|c)\s+["']?\s*`;
const transferWord = String.raw`(?:copy-item|move-item|robocopy|xcopy|copy|move|cp|mv)(?![\w-])`;
const transfer = new RegExp(`(?:${commandStart}|${throughCmd}|${throughPowerShell})${transferWord}`, "i");

export function looksLikeTransfer(command: string): boolean {
  return transfer.test(command);
}

const installs = String.raw`\s+(?:un)?install(?=\s|$)`;
const interpreterOptions = String.raw`(?:\s+-3(?:\.\d+)?)?(?:\s+-[BEIOPSbqsuv]+|\s+-[WX]\s*[^\s-]\S*)*`;
const moduleInstall = new RegExp(
  String.raw`${commandStart}(?:&\s*)?(?:"([^"]+)"|'([^']+)'|([^\s;&|]+))${interpreterOptions}\s+-m\s+pip${installs}`,
  "gi",
);
const pipInstall = new RegExp(
  String.raw`${commandStart}(?:pip(?:\d+(?:\.\d+)*)?(?:\.exe)?|uv(?:\.exe)?\s+pip)${installs}`,
  "i",
);
const pythonExecutable = /(?:^|[\\/])(?:python(?:\d+(?:\.\d+)*)?|py)(?:\.exe)?$/i;

/** True when the command changes the packages of a Python that is not the workspace's own. */
export function hasUnsafeExplicitPythonInstall(
  command: string,
  { workspacePath }: FilePolicyContext,
  platform: NodeJS.Platform = hostPlatform(),
): boolean {
  // Links are not followed: a virtual environment's interpreter is a link to the system's.
  const isWorkspacePython = (executable: string) =>
    !!workspacePath &&
    /^[^~$%].*[\\/]|^[\\/]/.test(executable) &&
    isInside(resolveToolPath(executable, workspacePath, platform) ?? "", workspacePath, platform);
  return [...command.matchAll(moduleInstall)]
    .map(([, doubleQuoted, singleQuoted, bare]) => doubleQuoted ?? singleQuoted ?? bare ?? "")
    .some((executable) => pythonExecutable.test(executable) && !isWorkspacePython(executable));
}

export function looksLikeProviderManagedPythonInstall(
  command: string,
  context: FilePolicyContext,
  platform: NodeJS.Platform = hostPlatform(),
): boolean {
  return hasUnsafeExplicitPythonInstall(command, context, platform) || pipInstall.test(command);
}
