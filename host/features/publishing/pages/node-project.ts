// What a web project says about itself, and its build.
import { existsSync, readFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join, resolve } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { statsOf } from "../../../core/path-identity.ts";
import { hostPlatform } from "../../../core/platform.ts";
import { type CommandResult, runLocalCommand } from "../wrangler/run-command.ts";
import { type BuildWatch, keepingLastBuild } from "./last-build.ts";

const MAX_SETTINGS_BYTES = 4 * 1024 * 1024;
/** What the managers write into "node_modules" once all is installed. */
const installedMarks = [".package-lock.json", ".modules.yaml", ".yarn-integrity", ".yarn-state.yml"];
const lockFiles = { pnpm: "pnpm-lock.yaml", yarn: "yarn.lock" };

export const isFolder = (path: string): boolean => statsOf(path)?.isDirectory() ?? false;
export const isFile = (path: string): boolean => statsOf(path)?.isFile() ?? false;

/** The text is only tested and goes nowhere. Null for what is no readable file, such as a pipe. */
function readSettings(path: string): string | null {
  try {
    const stats = statsOf(path);
    return stats?.isFile() && stats.size <= MAX_SETTINGS_BYTES ? readFileSync(path, "utf8") : null;
  } catch {
    return null;
  }
}

export function safeReadPackageJson(project: string): Record<string, unknown> | null {
  try {
    const manifest: unknown = JSON.parse(readSettings(join(project, "package.json"))?.trim() ?? "");
    return isRecord(manifest) ? manifest : null;
  } catch {
    return null;
  }
}

export function looksLikeNextStaticExportProject(project: string): boolean {
  for (const path of ["ts", "js", "mjs"].map((ending) => join(project, `next.config.${ending}`)).filter(existsSync)) {
    const text = readSettings(path);
    if (text === null) return false;
    if (/output\s*:\s*['"]export['"]/i.test(text)) return true;
  }
  return false;
}

export function isViteProject(project: string): boolean {
  const { dependencies, devDependencies } = safeReadPackageJson(project) ?? {};
  return (
    [dependencies, devDependencies].some((packages) => isRecord(packages) && "vite" in packages) ||
    ["ts", "js", "mts", "mjs"].some((ending) => isFile(join(project, `vite.config.${ending}`)))
  );
}

/** Ask again after the build: before it, the folder may not exist yet. */
export function outputDirectoryOf(project: string, named?: string | null): string {
  return named?.trim() ? resolve(project, named.trim()) : defaultNodeOutputDirectory(project);
}

function defaultNodeOutputDirectory(project: string): string {
  if (looksLikeNextStaticExportProject(project)) return join(project, "out");
  const existing = ["dist", "build", "out"].find((name) => isFolder(join(project, name)));
  return join(project, isViteProject(project) ? "dist" : (existing ?? "dist"));
}

function packageManagerOf(project: string): string {
  const declared = /^(npm|pnpm|yarn)@/.exec(String(safeReadPackageJson(project)?.packageManager))?.[1];
  return declared ?? Object.entries(lockFiles).find(([, file]) => isFile(join(project, file)))?.[0] ?? "npm";
}

export function buildScriptOf(project: string): string | null {
  const scripts = safeReadPackageJson(project)?.scripts;
  return (isRecord(scripts) && typeof scripts.build === "string" && scripts.build.trim()) || null;
}

/** Null for a project without a build script. */
export const buildCommandOf = (project: string): string | null =>
  buildScriptOf(project) ? `${packageManagerOf(project)} run build` : null;

/** An install that was cut off would pass for a whole one. Only for a folder that it was the first to fill. */
export async function removeHalfInstalled(modules: string): Promise<void> {
  if (installedMarks.some((mark) => existsSync(join(modules, mark)))) return;
  await rm(modules, { recursive: true, force: true, maxRetries: 3 });
}

/** `output` is the folder that the build writes. */
export async function runNodeProjectBuild(
  project: string,
  output: string,
  timeoutMs: number,
  { signal, ...watch }: { signal?: AbortSignal | undefined } & BuildWatch,
): Promise<CommandResult> {
  const manager = packageManagerOf(project);
  function onStart(pid: number): void {
    // Elsewhere no program outlives a killed application.
    if (hostPlatform() !== "win32") return;
    try {
      watch.noteTraces?.({ builder: { pid, startedAt: Date.now() } });
    } catch (error) {
      console.warn("[publishing] The start of a build can't be noted:", error);
    }
  }
  const run = (...args: string[]) => runLocalCommand(manager, args, { cwd: project, timeoutMs, signal, onStart });
  const modules = join(project, "node_modules");
  async function installAll(): Promise<CommandResult> {
    watch.noteTraces?.({ installing: modules });
    try {
      return await run("install");
    } finally {
      if (signal?.aborted) await removeHalfInstalled(modules);
      watch.noteTraces?.({ installing: undefined });
    }
  }
  const install = isFolder(modules) ? null : await installAll();
  if (install && install.code !== 0) return install;
  const build = await keepingLastBuild(project, output, () => run("run", "build"), watch);
  // The install's warnings would pass for the reason.
  if (build.code !== 0) return build;
  const both = (name: "command" | "stdout" | "stderr") => [install?.[name], build[name]].filter(Boolean);
  return {
    code: build.code,
    command: both("command").join(" && "),
    stdout: both("stdout").join("\n"),
    stderr: both("stderr").join("\n"),
  };
}
