/*
 * Keeps a generated page and its components in agreement on props. It looks for component tags
 * with attributes in the page, finds each component's file and gives a component without
 * parameters an optional one. Components that already declare parameters stay as they are.
 */
import type { GeneratedFile } from "../../../../shared/agent/pending-intent.ts";
import {
  type CollectedFile,
  isTextFile,
  PAGE,
  type ProjectFileMap,
  projectFileMap,
  projectPathKey,
} from "./path-key.ts";

/**
 * The default value lets the component still be called without an argument.
 */
const parameters = "(_props: Record<string, unknown> = {})";

/** Gives a component without parameters one, so that it may be passed props. */
export function normalizeWebsiteClonerComponentAcceptsProps(source: string, componentName: string): string {
  const name = RegExp.escape(componentName);
  // Covers a function, an arrow function with empty parentheses, and an arrow with no parameter
  // list before it. Only the first form that fits is used.
  const forms = [
    [String.raw`(function\s+${name}\s*)\(\s*\)`, parameters],
    [String.raw`(const\s+${name}\s*=\s*)\(\s*\)(?=\s*=>)`, parameters],
    [String.raw`(const\s+${name}\s*=\s*)(?==>)`, `${parameters} `],
  ] as const;
  const form = forms.find(([pattern]) => new RegExp(pattern).test(source));
  // The first group puts back the declaration's head, so only the parameter list changes.
  return form ? source.replace(new RegExp(form[0]), `$1${form[1]}`) : source;
}

export function findWebsiteClonerComponentFile(
  files: ProjectFileMap,
  componentName: string,
): CollectedFile | undefined {
  return files.get(projectPathKey(`src/components/${componentName}.tsx`));
}

/** Replaces, in the list, each component to which the page passes props that it doesn't take. */
export function normalizeWebsiteClonerComponentPropContracts(
  files: GeneratedFile[],
  projectDirectory?: string | null,
): void {
  if (!projectDirectory) return;
  const byKey = projectFileMap(files, projectDirectory);
  const page = byKey.get(PAGE)?.file;
  if (!page || !isTextFile(page)) return;
  // Only tags with a blank and then an equals sign before their end count, so a component used
  // without props is left alone. The set handles a component used several times once.
  for (const name of new Set(page.content.match(/(?<=<)[A-Z]\w*(?=\s[^<>]*=)/g))) {
    const found = findWebsiteClonerComponentFile(byKey, name);
    if (!found || !isTextFile(found.file)) continue;
    const content = normalizeWebsiteClonerComponentAcceptsProps(found.file.content, name);
    // The entry is replaced by a changed copy at its own index, so the list keeps its order and
    // length.
    if (content !== found.file.content) files[found.index] = { ...found.file, content };
  }
}
