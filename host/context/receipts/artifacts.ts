// Finds the files of a run that reported none, from the command as it was shown.
import { existsSync, readFileSync } from "node:fs";
import { extname, join } from "node:path";
import { parsePdfScanCommand } from "../../../shared/agent/display-commands.ts";
import type { ArtifactKind, ExecutionArtifact, ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import { statsOf } from "../../core/path-identity.ts";

/**
 * The dot is part of the match because extname returns it, as in ".csv".
 */
const textExtensions = /^\.(?:html?|txt|md|json|[jt]sx?|py|css|csv)$/i;
const paperDownload = /^Download-Paper-Resources "([^"]+)"$/;
/**
 * The first part is greedy, so the last arrow of a line counts: "Cloning a -> b -> /c" yields
 * "/c".
 */
const repositoryLine = /^(?:Cloning .* -> |Skip existing repository: )(.+)$/;
const fileWrite = /^Set-Content "([^"]+)"$/;
const fileRead = /^(?:Get-Content|Read-Docx|Read-Pdf|Read-Document) "([^"]+)"$/;
const fileTransfer = /^(Move|Copy)-Item "([^"]+)" -> "([^"]+)"$/;

const mostCountedBytes = 16 * 1024 * 1024;

/** Null for what is not a text file, is too large or can't be read. */
export function countArtifactLines(path: string): number | null {
  const stats = textExtensions.test(extname(path)) ? statsOf(path) : null;
  // The size is checked before the read, so a file above the limit is never loaded.
  if (!stats?.isFile() || stats.size > mostCountedBytes) return null;
  try {
    // The result is one more than the number of line feeds, so "one\r\ntwo\r\n" gives 3. An empty
    // file gives 0, unlike the null of a file that isn't counted.
    const text = readFileSync(path, "utf8").replaceAll("\r", "");
    return text ? text.split("\n").length : 0;
  } catch {
    return null;
  }
}

export function inferArtifactsFromRecord(
  record: Pick<ExecutionRecord, "command" | "status" | "stdout">,
): ExecutionArtifact[] {
  // The command only tells which paths to expect; the disk decides which of them are reported.
  return candidatesOf(record).filter(({ path }) => existsSync(path));
}

function candidatesOf({ command, status, stdout }: Pick<ExecutionRecord, "command" | "status" | "stdout">) {
  const [, destination] = paperDownload.exec(command) ?? [];
  // A download that failed half way still leaves what it had fetched.
  if (destination) return downloadedResources(destination, stdout);
  // A failed write may name a file that was there before, so the other commands count only when
  // completed.
  if (status !== "completed") return [];

  const scan = parsePdfScanCommand(command);
  if (scan?.outputPath) return scanReports(scan.outputPath, command.startsWith("Scan-Pdf-Resume-School-Ranking"));
  const [, written] = fileWrite.exec(command) ?? [];
  if (written) return [output(written, "created")];
  const [, read] = fileRead.exec(command) ?? [];
  if (read) return [{ path: read, kind: "read" as const, added: null, removed: null }];
  const [, verb, source, folder] = fileTransfer.exec(command) ?? [];
  if (!source || !folder) return [];
  // The target is taken as a folder: copying "/in/a.txt" to "/out" reports "/out/a.txt".
  return [output(join(folder, displayNameForPath(source)), verb === "Move" ? "moved" : "copied")];
}

function downloadedResources(destination: string, stdout: string): ExecutionArtifact[] {
  const manifest = join(destination, "resources.md");
  const named = stdout.split("\n").flatMap((line) => repositoryLine.exec(line.trim())?.[1] ?? []);
  // The destination and the manifest are listed on their own below and would otherwise appear
  // twice.
  const repositories = [...new Set(named)].filter((path) => path !== destination && path !== manifest);
  return [
    output(destination, "created"),
    output(manifest, "created"),
    ...repositories.map((path) => output(path, "directory")),
  ];
}

function scanReports(report: string, isSchoolRanking: boolean): ExecutionArtifact[] {
  const endings = isSchoolRanking ? ["-raw.csv", "-evidence.json"] : ["-evidence.json"];
  // "out.csv" leads to "out-raw.csv" and "out-evidence.json". A report without the .csv ending is
  // left as it is by the replacement, and the set folds the equal paths into one.
  const paths = new Set([report, ...endings.map((ending) => report.replace(/\.csv$/i, ending))]);
  return [...paths].map((path) => output(path, "created"));
}

function output(path: string, kind: ArtifactKind): ExecutionArtifact {
  return { path, kind, added: countArtifactLines(path), removed: 0 };
}
