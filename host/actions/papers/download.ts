// Clones a paper's repositories and lists every resource, with what became of it, in a manifest.
import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import { gitEnvironment } from "../../core/programs/git.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import type { RunningProgram } from "../../core/programs/start-program.ts";
import { writeFileAtomic } from "../../core/storage/atomic-file.ts";
import { verifiedArtifact } from "../files/verified-artifact.ts";
import { PAPER_MANIFEST_NAME } from "../results/paper-resource-record.ts";
import type { PaperResourceCandidate, PaperResourceDownloadRequest } from "./resource-request.ts";
import { normalizeGithubRepoUrl } from "./resource-urls.ts";

/**
 * The outcome of one git clone as obtainRepository reads it, whether from git itself or from a
 * replacement passed in the options.
 */
export interface CloneResult {
  exitCode: number | null;
  stdout: string;
  stderr: string;
  /**
   * Kept apart from the exit code because a missing git is recorded without counting as a clone
   * failure.
   */
  missingExecutable: boolean;
}

export interface DownloadOptions {
  gitExecutable?: string;
  /**
   * Takes the place of the git call when given; gitExecutable and onCloneChild then go unused.
   */
  cloneRepository?(url: string, folder: string): Promise<CloneResult>;
  onCloneChild?(program: RunningProgram): void;
  isCancelled?(): boolean;
}

export interface DownloadResult {
  /**
   * "partial" means that at least one attempt carries a failure, even if no clone succeeded.
   */
  status: "succeeded" | "partial";
  summary: string;
  stdout: string;
  stderr: string;
  artifacts: ExecutionArtifact[];
  failures: string[];
  /**
   * Counts the repositories present on disk after their attempt, including those that were there
   * before.
   */
  successCount: number;
}

/** What became of one repository. */
interface Attempt {
  /**
   * Wording for the manifest. Nothing branches on it; a failure is recognised by the failure
   * field.
   */
  status: string;
  output: string[];
  failure?: string;
}

/** A large repository may take hours; stopping the session ends it. */
const CLONE_TIMEOUT_MS = 24 * 60 * 60_000;

/**
 * Git keeps .git as a folder or, in linked worktrees, as a file; either one counts.
 */
const isRepository = (folder: string) => existsSync(join(folder, ".git"));

/**
 * "owner/repo" becomes "owner-repo". Trimming comes after the cut to 120 characters, so a hyphen
 * or dot left at the cut goes too. A label such as ".." ends up as "resource", and no separator
 * survives, so the result names a direct child of the destination.
 */
export function safePaperResourceDirectoryName(label: string): string {
  return (
    label
      .replace(/[^\p{L}\p{N}_.-]+/gu, "-")
      .slice(0, 120)
      .replace(/^[.-]+|[.-]+$/g, "") || "resource"
  );
}

export async function executePaperResourceDownload(
  { sourceLabel, destinationRoot, resources }: PaperResourceDownloadRequest,
  options: DownloadOptions = {},
): Promise<DownloadResult> {
  // Throwing leaves the loop before the manifest is written; clones already made stay on disk.
  const assertNotCancelled = () => {
    if (options.isCancelled?.()) throw new Error("Paper resource download was cancelled.");
  };
  await mkdir(destinationRoot, { recursive: true });
  const manifest = ["# Paper resources", "", `Source: ${sourceLabel}`, ""];
  const attempts: Attempt[] = [];
  const clones: ExecutionArtifact[] = [];

  for (const resource of resources) {
    assertNotCancelled();
    // Resources of other kinds are listed in the manifest but not fetched, and they count neither
    // as success nor as failure.
    if (resource.kind !== "github") {
      manifest.push(...manifestEntry(resource, "recorded"));
      continue;
    }
    const path = join(destinationRoot, safePaperResourceDirectoryName(resource.label));
    const attempt = await obtainRepository(resource.url, path, options);
    // Asked again because a stop during the clone would otherwise be recorded as an ordinary clone
    // failure.
    assertNotCancelled();
    attempts.push(attempt);
    manifest.push(...manifestEntry(resource, attempt.status), `  - Local path: ${path}`);
    // The disk decides, not the status text, so existing repositories and clones with warnings are
    // included.
    if (isRepository(path)) clones.push({ path, kind: "directory", added: null, removed: null, exists: true });
  }

  const manifestPath = join(destinationRoot, PAPER_MANIFEST_NAME);
  // Has to be asked before the write, after which the manifest would exist in either case.
  const manifestKind = existsSync(manifestPath) ? "updated" : "created";
  await writeFileAtomic(manifestPath, `${manifest.join("\n")}\n`);
  // Attempts without a failure contribute an empty list and vanish. An occupied target folder or a
  // missing git is such an attempt, so neither makes the result partial.
  const failures = attempts.flatMap(({ failure }) => failure ?? []);
  const isWhole = failures.length === 0;
  // Blank entries, such as the trimmed output of a silent clone, are dropped here.
  const output = [
    ...attempts.flatMap((attempt) => attempt.output).filter(Boolean),
    `Paper resources manifest: ${manifestPath}`,
    `Paper resources directory: ${destinationRoot}`,
    `Paper resources success count: ${clones.length}`,
    ...(isWhole ? [] : [`Paper resource failures: ${failures.length}`, ...failures]),
  ];
  // The manifest's added count is its number of lines: 4 for the head, 5 for a recorded resource
  // and 6 for a repository, so one of each gives 15.
  return {
    status: isWhole ? "succeeded" : "partial",
    summary: `Paper resources completed ${isWhole ? "successfully" : `with ${failures.length} clone failure(s)`}.`,
    stdout: output.join("\n"),
    stderr: failures.join("\n"),
    artifacts: [...clones, await verifiedArtifact(manifestPath, manifestKind, { added: manifest.length, removed: 0 })],
    failures,
    successCount: clones.length,
  };
}

function manifestEntry({ label, url, kind, source, evidence }: PaperResourceCandidate, status: string): string[] {
  const facts = { Kind: kind, Source: source, Evidence: evidence, Status: status };
  return [`- [${label}](${url})`, ...Object.entries(facts).map(([name, value]) => `  - ${name}: ${value}`)];
}

/**
 * Each way out returns an attempt, so one bad repository does not end the loop. The folder is
 * checked before the address, and an existing one is neither updated nor overwritten.
 */
async function obtainRepository(address: string, folder: string, options: DownloadOptions): Promise<Attempt> {
  if (isRepository(folder)) return { status: "already cloned", output: [`Skip existing repository: ${folder}`] };
  if (existsSync(folder)) {
    const note = `Target path already exists but is not a git repository; recorded URL only: ${folder}`;
    return { status: "target exists; recorded only", output: [note] };
  }
  // To git an address can also be an option, a local path or a command to run.
  const url = normalizeGithubRepoUrl(address);
  if (!url) return failed([], `Not a repository address; recorded URL only: ${address}`);

  const { gitExecutable = "git", cloneRepository, onCloneChild } = options;
  // Without a replacement the optional call yields undefined, and only then is git started.
  const clone = await (cloneRepository?.(url, folder) ??
    cloneRepositoryWithGit(gitExecutable, url, folder, onCloneChild));
  const { exitCode } = clone;
  const output = [`Cloning ${url} -> ${folder}`, clone.stdout.trim()];
  if (clone.missingExecutable) {
    const note = `git was not found; recorded repository URL only: ${url}`;
    return { status: "git missing; recorded only", output: [...output, note] };
  }
  // The repository on disk outweighs the exit code: 0 without a repository is a failure, while
  // another code with one becomes a warning.
  if (!isRepository(folder)) {
    return exitCode === 0
      ? failed(output, `git clone completed without creating a repository: ${url}`)
      : failed(output, `git clone failed with exit code ${exitCode}: ${url}`, clone.stderr.trim());
  }
  if (exitCode === 0) return { status: "cloned", output };
  const warning = `git clone returned exit code ${exitCode}, but the target repository exists; continuing: ${folder}`;
  return { status: "cloned with warnings", output: [...output, warning] };
}

/**
 * The message goes into the output for the reader and into the failure field, which makes the
 * whole download partial.
 */
function failed(output: string[], failure: string, detail = ""): Attempt {
  return { status: "clone failed; recorded only", output: [...output, failure, detail], failure };
}

export async function cloneRepositoryWithGit(
  gitExecutable: string,
  url: string,
  targetPath: string,
  onCloneChild?: DownloadOptions["onCloneChild"],
): Promise<CloneResult> {
  const options = { env: gitEnvironment(), timeoutMs: CLONE_TIMEOUT_MS, onStart: onCloneChild };
  // Depth 1 fetches the latest commit without the history. Address and folder are separate
  // arguments, so spaces in the path need no quoting.
  const outcome = await runProgram(gitExecutable, ["clone", "--depth", "1", url, targetPath], options);
  const { exitCode, stdout, startError } = outcome;
  // When git could not be started, its own output does not tell why, so the start error is added.
  const stderr = startError ? `${outcome.stderr}\n${startError.message}`.trim() : outcome.stderr;
  // ENOENT is the system's code for a program that was not found. Other start errors leave this
  // false and are judged like a failed clone.
  return { exitCode, stdout, stderr, missingExecutable: (startError as NodeJS.ErrnoException)?.code === "ENOENT" };
}
