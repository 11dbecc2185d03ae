import { basename, dirname, join, relative } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { inferGeneratedContentKindFromPath } from "../../../agent/plans/write-plans.ts";
import { pathOfFile, projectPathKey } from "../project/path-key.ts";

export function projectFile(projectDirectory: string, relativePath: string, content: string): GeneratedFile {
  const path = join(projectDirectory, relativePath.replaceAll("\\", "/"));
  const contentKind = inferGeneratedContentKindFromPath(path);
  return { destinationDirectory: dirname(path), filename: basename(path), content, contentKind };
}

export interface CollectionRules {
  projectDirectory: string;
  workspacePath: string;
  /** Without any, every file inside the project is taken. */
  requiredFiles: readonly string[];
  normalize?(file: GeneratedFile, relativePath: string): GeneratedFile;
}

/** The files of one project, as replies bring them. */
export class FileCollection {
  readonly #rules: CollectionRules;
  readonly #files: Map<string, GeneratedFile>;

  constructor(rules: CollectionRules, files: ReadonlyMap<string, GeneratedFile> = new Map()) {
    this.#rules = rules;
    this.#files = new Map(files);
  }

  get files(): GeneratedFile[] {
    return [...this.#files.values()];
  }

  get keys(): string[] {
    return [...this.#files.keys()];
  }

  get missing(): string[] {
    return this.#rules.requiredFiles.filter((path) => !this.#files.has(projectPathKey(path)));
  }

  /** The same files, of which those named count as missing again. */
  without(paths: readonly string[]): FileCollection {
    const dropped = new Set(paths.map(projectPathKey));
    return new FileCollection(this.#rules, new Map([...this.#files].filter(([key]) => !dropped.has(key))));
  }

  /** For a file that the host has made. */
  seed(relativePath: string, content: string, encoding?: "base64"): void {
    const file = projectFile(this.#rules.projectDirectory, relativePath, content);
    this.#files.set(projectPathKey(relativePath), encoding ? { ...file, encoding } : file);
  }

  /** Returns how many were taken. A file that is there already stays as it is. */
  collect(files: readonly GeneratedFile[]): number {
    const { projectDirectory, normalize = (file) => file } = this.#rules;
    const before = this.#files.size;
    for (const file of files) {
      const path = this.#placeOf(file);
      if (!path || this.#files.has(projectPathKey(path))) continue;
      this.#files.set(projectPathKey(path), normalize(projectFile(projectDirectory, path, file.content), path));
    }
    return this.#files.size - before;
  }

  /** A model names a file from the project's folder as readily as from the workspace. */
  #placeOf(file: GeneratedFile): string | undefined {
    const { projectDirectory, workspacePath, requiredFiles } = this.#rules;
    const inProject = relative(projectDirectory, pathOfFile(file));
    if (requiredFiles.length === 0) return /^(?:\.\.[\\/]|[a-z]:)/i.test(inProject) ? undefined : inProject;
    const required = (path: string) => requiredFiles.find((one) => projectPathKey(one) === projectPathKey(path));
    return required(inProject) ?? required(relative(workspacePath, pathOfFile(file)));
  }
}
