// The one way in which the host reads a file of a project without a card. Whoever made the project chose its names: any
// of them can be a link to a key, a pipe that never ends, or larger than the memory.
import { closeSync, openSync, readSync } from "node:fs";
import { resolve } from "node:path";
import { realPathOf, statsOf } from "../../core/path-identity.ts";
import { assertRealFile, openRealFile, realFileFlags } from "../../core/storage/real-file.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { assessFileTargets } from "./assess-file-targets.ts";
import { pathWithinWorkspace } from "./canonical-path.ts";
import { fileRulesOf } from "./file-rules.ts";

/** "missing" is also a folder, a pipe or a device; "guarded" is a file that the file rules deny or ask for. */
export type ProjectFileRefusal = "missing" | "outside" | "guarded" | "too_large" | "unreadable";

type OrRefusal<Found> =
  (Found & { refusal?: undefined }) | ({ refusal: ProjectFileRefusal } & { [Name in keyof Found]?: undefined });

export type ProjectFile = OrRefusal<{ realPath: string; bytes: Buffer }>;

/** For code that has no host: `readProjectFileSync` with the workspace filled in. */
export type ProjectFileReader = (path: string, mostBytes: number) => ProjectFile;

/** Reads a regular file that really lies in the workspace, is open under the file rules and fits the limit. Never throws. */
export async function readProjectFile(
  host: CorvantaBackendHost,
  workspacePath: string,
  path: string,
  mostBytes: number,
): Promise<ProjectFile> {
  const found = findProjectFile(host, workspacePath, path, mostBytes);
  if (found.refusal) return { refusal: found.refusal };
  try {
    await using file = await openRealFile(found.realPath);
    const { buffer, bytesRead } = await file.read(roomFor(found.size));
    return ifWhole(found, buffer, bytesRead);
  } catch {
    return { refusal: "unreadable" };
  }
}

/** The same for small files, where the caller can't wait. */
export function readProjectFileSync(
  host: CorvantaBackendHost,
  workspacePath: string,
  path: string,
  mostBytes: number,
): ProjectFile {
  const found = findProjectFile(host, workspacePath, path, mostBytes);
  if (found.refusal) return { refusal: found.refusal };
  let file: number | undefined;
  try {
    file = openSync(found.realPath, realFileFlags);
    assertRealFile(found.realPath, file);
    const buffer = roomFor(found.size);
    return ifWhole(found, buffer, readSync(file, buffer));
  } catch {
    return { refusal: "unreadable" };
  } finally {
    if (file !== undefined) closeSync(file);
  }
}

/** The checks alone, for a file that is streamed or handed to a program. Use `realPath` from then on, never `path`. */
export function findProjectFile(
  host: CorvantaBackendHost,
  workspacePath: string,
  path: string,
  mostBytes: number,
): OrRefusal<{ realPath: string; size: number }> {
  if (!workspacePath) return { refusal: "outside" };
  const realPath = realPathOf(resolve(workspacePath, path));
  if (realPath === null) return { refusal: "missing" };
  if (!pathWithinWorkspace(workspacePath, realPath)) return { refusal: "outside" };
  if (assessFileTargets([{ path: realPath }], fileRulesOf(host)).decision !== "allow") return { refusal: "guarded" };
  const stats = statsOf(realPath);
  if (!stats?.isFile()) return { refusal: "missing" };
  return stats.size > mostBytes ? { refusal: "too_large" } : { realPath, size: stats.size };
}

/** One byte more than expected shows a file that is still growing. */
const roomFor = (size: number) => Buffer.alloc(size + 1);

function ifWhole({ realPath, size }: { realPath: string; size: number }, buffer: Buffer, read: number): ProjectFile {
  return read === size ? { realPath, bytes: buffer.subarray(0, size) } : { refusal: "unreadable" };
}
