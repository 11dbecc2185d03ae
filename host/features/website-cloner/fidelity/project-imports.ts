import { posix } from "node:path";
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { isTextFile, pathOfFile } from "../project/path-key.ts";

export interface SourceModule {
  /** From the project's "src" on, with "/" and in its own letter case. */
  path: string;
  content: string;
}

export interface ProjectImport {
  from: SourceModule;
  specifier: string;
  target: SourceModule;
  /** False where only a file system that ignores letter case finds the target. */
  isExact: boolean;
  /** Whether a name that it brings in occurs again in the file. */
  isUsed: boolean;
}

const endings = ["", ".tsx", ".ts", ".jsx", ".js", "/index.tsx", "/index.ts"];
const importStatement = /\b(?:(?:import|export)\s([^;"'`()=]*?)\bfrom|import\s*\(?)\s*["']([^"'\n]+)["']/g;

export function sourceModules(files: readonly GeneratedFile[]): SourceModule[] {
  return files.filter(isTextFile).flatMap((file) => {
    const path = /.*\/(src\/.+)$/i.exec(pathOfFile(file).replaceAll("\\", "/"))?.[1];
    return path && /\.(?:[jt]sx?|css)$/i.test(path) ? { path, content: file.content } : [];
  });
}

/** The imports that lead to another of the modules. */
export function projectImports(modules: readonly SourceModule[]): ProjectImport[] {
  const byPath = new Map(modules.map((module) => [module.path.toLowerCase(), module]));
  return modules.flatMap((from) => {
    const body = from.content.replace(importStatement, "");
    return [...from.content.matchAll(importStatement)].flatMap(([statement, names = "", specifier = ""]) => {
      const base = specifier.startsWith("@/")
        ? `src/${specifier.slice(2)}`
        : posix.join(posix.dirname(from.path), specifier);
      const path = endings.map((ending) => base + ending).find((candidate) => byPath.has(candidate.toLowerCase()));
      if (!path || !/^(?:@\/|\.)/.test(specifier)) return [];
      const target = byPath.get(path.toLowerCase())!;
      const occursAgain = (name: string) => new RegExp(String.raw`\b${name}\b`).test(body);
      const isUsed = statement.startsWith("export") || (names.match(/\b[A-Z]\w*/g)?.some(occursAgain) ?? true);
      return { from, specifier, target, isExact: target.path === path, isUsed };
    });
  });
}

/** The modules that the page and the layout use, directly or through others. */
export function renderedModules(
  modules: readonly SourceModule[],
  imports: readonly ProjectImport[],
): Set<SourceModule> {
  const rendered = new Set(modules.filter(({ path }) => /^src\/app\/(?:page|layout)\.tsx$/i.test(path)));
  for (const module of rendered) {
    for (const { from, target, isUsed } of imports) if (from === module && isUsed) rendered.add(target);
  }
  return rendered;
}
