import type { GitOverview } from "../../../shared/workspace/workspace-context.ts";
import { repositoryRootOf, runGit } from "../../core/programs/git.ts";
import { harmlessGitEnvironment, inspectionOptions } from "../../core/programs/git-inspection.ts";

/** What a large repository on a slow disk may take. No turn waits for it. */
const timeoutMs = 120_000;
const escapes: Record<string, string> = { a: "\x07", b: "\b", f: "\f", n: "\n", r: "\r", t: "\t", v: "\v" };

export const noRepository = (): GitOverview => ({
  available: false,
  branch: "No repo",
  dirty: false,
  changedFiles: [],
  diffSummary: [],
});

export async function collectGitOverview(workspacePath: string): Promise<GitOverview> {
  // Spares most folders a program start for every prompt, and a Mac without git its offer to install it.
  if (!repositoryRootOf(workspacePath)) return noRepository();
  const env = await harmlessGitEnvironment(workspacePath, timeoutMs);
  const status =
    env &&
    (await gitLines(workspacePath, ["status", ...inspectionOptions.status, "--short", "--branch", "--", "."], env));
  if (!env || !status) return noRepository();
  const [branchLine, ...changes] = status;
  if (branchLine === undefined) return { ...noRepository(), available: true, branch: "Unknown" };
  const changedFiles = changes.slice(0, 8).map((line) => unquotePaths(line.slice(3).trim()));
  const dirty = changedFiles.length > 0;
  const diff = dirty
    ? await gitLines(workspacePath, ["diff", ...inspectionOptions.diff, "--stat", "--", "."], env)
    : null;
  return {
    available: true,
    branch: branchLine.replace(/^##\s*/, "").split("...")[0] || "Detached HEAD",
    dirty,
    changedFiles,
    diffSummary: (diff ?? []).slice(0, 6).map(unquotePaths),
  };
}

/** Returns null when git fails. */
async function gitLines(
  workspacePath: string,
  args: readonly string[],
  env: NodeJS.ProcessEnv,
): Promise<string[] | null> {
  const { exitCode, stdout } = await runGit(workspacePath, args, { timeoutMs, env });
  return exitCode === 0 ? stdout.trim().split(/\r?\n/).filter(Boolean) : null;
}

/** Git quotes a name with spaces or characters outside ASCII, and writes the bytes of the latter in octal. */
function unquotePaths(line: string): string {
  return line.replace(/"((?:[^"\\]|\\.)*)"/g, (_, quoted: string) =>
    quoted.replace(/((?:\\[0-7]{3})+)|\\(.)/g, (__, octal: string | undefined, character: string) =>
      octal ? decodeOctal(octal) : (escapes[character] ?? character),
    ),
  );
}

function decodeOctal(escaped: string): string {
  const digits = escaped.slice(1).split("\\");
  return Buffer.from(digits.map((byte) => Number.parseInt(byte, 8))).toString("utf8");
}
