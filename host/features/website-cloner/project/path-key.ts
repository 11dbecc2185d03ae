import { join, relative } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";

/** The one form in which the paths of generated projects are compared: backslashes, lower case, no leading separator. */
export function normalizeGameLiveDemoRelativePath(path: string): string {
  return path
    .replace(/[\\/]+/g, "\\")
    .replace(/^(?:\.?\\)+/, "")
    .toLowerCase();
}

export const projectPathKey = normalizeGameLiveDemoRelativePath;

export const pathOfFile = (file: GeneratedFile): string => join(file.destinationDirectory, file.filename);

export const isTextFile = (file: GeneratedFile): boolean => file.encoding !== "base64";

export const isComponentPath = (path: string): boolean => /^src\\components\\[^\\]+\.tsx$/.test(projectPathKey(path));

export const TYPES_MODULE = "src\\types\\index.ts";
export const DATA_MODULE = "src\\lib\\site-data.ts";
export const PAGE = "src\\app\\page.tsx";
export const LAYOUT = "src\\app\\layout.tsx";
export const STYLE_SHEET = "src\\app\\globals.css";

export interface CollectedFile {
  file: GeneratedFile;
  /** Its position in the collected list. */
  index: number;
}

/** By the key of the path inside the project. */
export type ProjectFileMap = Map<string, CollectedFile>;

export function projectFileMap(files: readonly GeneratedFile[], projectDirectory: string): ProjectFileMap {
  return new Map(
    files.map((file, index) => [projectPathKey(relative(projectDirectory, pathOfFile(file))), { file, index }]),
  );
}
