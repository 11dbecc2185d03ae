// The rules and memories that a workspace keeps for the agent in plain files. They are read anew for every turn.
import { readdir, readFile, stat } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { isRecord, isText } from "../../../shared/rules.ts";
import { shorten } from "../../core/cut-text.ts";
import type { ContextDocument } from "../fragments/fragment.ts";

export interface DocumentBundle {
  /** The files that exist, also those that are empty or unreadable. */
  sources: string[];
  documents: ContextDocument[];
}

export interface MemoryBundle extends DocumentBundle {
  /** One line for each custom tool. */
  facts: string[];
}

const mostCustomTools = 6;
const longestToolFact = 260;

/** In order of precedence: the first documents win the fragment's budget. */
export async function loadWorkspaceInstructionBundle(workspacePath?: string | null): Promise<DocumentBundle> {
  if (!workspacePath) return { sources: [], documents: [] };
  return loadSourceDocuments([
    join(workspacePath, "CLAUDE.md"),
    join(workspacePath, ".claude", "CLAUDE.md"),
    ...(await listFiles(join(workspacePath, ".claude", "rules"), ".md")),
    join(workspacePath, "CLAUDE.local.md"),
  ]);
}

export async function loadWorkspaceMemoryBundle(workspacePath?: string | null): Promise<MemoryBundle> {
  if (!workspacePath) return { sources: [], documents: [], facts: [] };
  const memory = await loadSourceDocuments([
    join(workspacePath, "MEMORY.md"),
    join(workspacePath, "CORVANTA.memory.md"),
    ...(await listFiles(join(workspacePath, ".corvanta", "memory"), ".md")),
  ]);
  const tools = await loadCustomToolFacts(join(workspacePath, ".corvanta", "tools"), mostCustomTools);
  return { sources: [...memory.sources, ...tools.sources], documents: memory.documents, facts: tools.facts };
}

export async function loadSourceDocuments(paths: readonly string[]): Promise<DocumentBundle> {
  const sources = await regularFiles(paths);
  const documents = await Promise.all(sources.map(async (path) => ({ path, content: await readText(path) })));
  return { sources, documents: documents.filter(({ content }) => content) };
}

export async function loadCustomToolFacts(
  directoryPath: string,
  maxItems: number,
): Promise<Omit<MemoryBundle, "documents">> {
  const sources = (await regularFiles(await listFiles(directoryPath, ".json"))).slice(0, maxItems);
  return { sources, facts: await Promise.all(sources.map(async (path) => customToolFact(path, await readText(path)))) };
}

function customToolFact(path: string, json: string): string {
  const tool = parseObject(json);
  if (!tool) return `${basename(path)}: custom tool memory could not be parsed`;
  const field = (name: string) => (isText(tool[name]) ? tool[name].trim() : undefined);
  const outputs = [tool.outputs].flat().filter(isText).join(", ");
  const fact = [
    `Custom tool: ${field("name") ?? basename(path, extname(path))}`,
    field("description") || "no description",
    `trigger=${field("trigger") || "unspecified"}`,
    `permission=${field("permission") ?? "prompt"}`,
    `command=${field("command") || "unspecified"}`,
    `outputs=${outputs || "unspecified"}`,
  ].join(" | ");
  return shorten(fact.replace(/\s+/g, " "), longestToolFact - 1);
}

function parseObject(json: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(json);
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

// Most workspaces have none of these files, and one that can't be read must not stop the turn.

async function listFiles(folder: string, extension: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => []);
  return names
    .filter((name) => extname(name).toLowerCase() === extension)
    .sort()
    .map((name) => join(folder, name));
}

async function regularFiles(paths: readonly string[]): Promise<string[]> {
  const found = await Promise.all(paths.map((path) => stat(path).catch(() => null)));
  return paths.filter((_, index) => found[index]?.isFile());
}

/** Trimming also removes a byte order mark. */
async function readText(path: string): Promise<string> {
  return (await readFile(path, "utf8").catch(() => "")).trim();
}
