import { join } from "node:path";
import type { ProjectFileReader } from "../../../permissions/security/project-files.ts";

/** A written project, as a repair may read it. */
export interface RepairedProject {
  directory: string;
  readFile: ProjectFileReader;
}

const mostBytes = 2 * 1024 * 1024;

export const withSlashes = (path: string): string => path.replaceAll("\\", "/");

/** Takes a relative path with either separator. Returns undefined for a file that can't or mustn't be read. */
export function projectText({ directory, readFile }: RepairedProject, path: string): string | undefined {
  return readFile(join(directory, withSlashes(path)), mostBytes).bytes?.toString();
}
