import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import { isTextFile, projectFileMap, TYPES_MODULE } from "./path-key.ts";

/** Each `import { … } from "…"`, also a type-only one. */
export function namedImports(source: string): { names: string; module: string }[] {
  return [...source.matchAll(/\bimport\s*(?:type\s*)?\{([^{}]*)\}\s*from\s*(["'])(.*?)\2/g)].map(
    ([, names, , module]) => ({
      names: names!,
      module: module!,
    }),
  );
}

export function collectWebsiteClonerImportedTypes(source: string): string[] {
  return namedImports(source)
    .filter(({ module }) => module === "@/types")
    .flatMap(({ names }) => names.split(","))
    .map((name) => name.trim().replace(/^type\s+|\s+as\s+\S+$/g, ""))
    .filter((name) => /^[A-Z]\w*$/.test(name));
}

export const exportsType = (source: string, name: string): boolean =>
  new RegExp(String.raw`\bexport\s+(?:type|interface)\s+${name}\b`).test(source);

// The site-data contract refuses a `SiteData` that is nothing but a record.
const fallbackFor = (name: string) =>
  `export type ${name} = ${name === "SiteData" ? "{ sections: Record<string, any> }" : "Record<string, any>"}`;

/** Appends, to the types module in the list, a declaration for each type that is imported from it and missing. */
export function normalizeWebsiteClonerTypeExports(files: GeneratedFile[], projectDirectory?: string | null): void {
  const types = projectDirectory ? projectFileMap(files, projectDirectory).get(TYPES_MODULE) : undefined;
  if (!types || !isTextFile(types.file)) return;
  const imported = new Set(
    files.filter(isTextFile).flatMap(({ content }) => collectWebsiteClonerImportedTypes(content)),
  );
  const missing = [...imported].filter((name) => !exportsType(types.file.content, name));
  if (missing.length === 0) return;
  const content = `${[types.file.content.trimEnd(), ...missing.map(fallbackFor)].join("\n\n")}\n`;
  files[types.index] = { ...types.file, content };
}
