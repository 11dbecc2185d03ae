import { accessSync, constants, existsSync } from "node:fs";
import { delimiter, join, win32 } from "node:path";
import { buildPrerequisiteGuidance } from "../../actions/dependencies/prerequisite-guidance.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";
import type { ArtifactCommandPlan } from "./run-plan.ts";

export const RUNNABLE_ARTIFACT_PREFLIGHT_EXECUTABLES: ReadonlySet<string> = new Set([
  "python",
  "python3",
  "node",
  "powershell.exe",
]);

/** What the user has to install before a generated script can run; null when nothing is missing. */
export function buildRunnableArtifactPreflight(
  plan: Pick<ArtifactCommandPlan, "executable">,
  isAvailable: (executable: string) => boolean = isExecutableOnPath,
  platform: Platform = hostPlatform(),
): { missingExecutable: string; guidance: string } | null {
  const executable = plan.executable.trim();
  const name = executable.toLowerCase();
  if (win32.isAbsolute(name) && win32.basename(name) === "python.exe") {
    const guidance = `Corvanta private Python runtime is missing at ${executable}. Reinstall or repair Quenvara before running generated Python artifacts.`;
    return existsSync(executable) ? null : { missingExecutable: "python", guidance };
  }
  if (!RUNNABLE_ARTIFACT_PREFLIGHT_EXECUTABLES.has(name) || isAvailable(name)) return null;
  const guidance = buildPrerequisiteGuidance(name, platform) ?? `本机未检测到 ${executable}，请先安装后重试。`;
  return { missingExecutable: name, guidance };
}

export function isExecutableOnPath(executable: string, { PATH = "", PATHEXT = "" } = process.env): boolean {
  const names = ["", ...PATHEXT.split(";")].map((extension) => executable + extension);
  const folders = PATH.split(delimiter).filter(Boolean);
  return folders.some((folder) => names.some((name) => isExecutable(join(folder, name))));
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    // Missing or not executable: the same to the caller.
    return false;
  }
}
