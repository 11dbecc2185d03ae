// The rules and memories that a workspace keeps for the agent in plain files. They are read anew for every turn.
import { readdir } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import { isRecord, isText } from "../../../shared/rules.ts";
import { shorten } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ContextDocument } from "../fragments/fragment.ts";

export interface DocumentBundle {
  /** The files that exist and are open to the agent, also those that are empty or unreadable. */
  sources: string[];
  documents: ContextDocument[];
}

export interface MemoryBundle extends DocumentBundle {
  /** One line for each custom tool. */
  facts: string[];
}

const mostCustomTools = 6;
const longestToolFact = 260;

/** Far more than a model is ever shown of them; a project may have any number of any size. */
const mostFilesPerFolder = 200;
const mostBytesPerBundle = 4 * 1024 * 1024;

/** In order of precedence: the first documents win the fragment's budget. */
export async function loadWorkspaceInstructionBundle(
  host: CorvantaBackendHost,
  workspacePath?: string | null,
): Promise<DocumentBundle> {
  if (!workspacePath) return { sources: [], documents: [] };
  return loadSourceDocuments(host, workspacePath, [
    join(workspacePath, "CLAUDE.md"),
    join(workspacePath, ".claude", "CLAUDE.md"),
    ...(await listFiles(join(workspacePath, ".claude", "rules"), ".md")),
    join(workspacePath, "CLAUDE.local.md"),
  ]);
}

export async function loadWorkspaceMemoryBundle(
  host: CorvantaBackendHost,
  workspacePath?: string | null,
): Promise<MemoryBundle> {
  if (!workspacePath) return { sources: [], documents: [], facts: [] };
  const memory = await loadSourceDocuments(host, workspacePath, [
    join(workspacePath, "MEMORY.md"),
    join(workspacePath, "CORVANTA.memory.md"),
    ...(await listFiles(join(workspacePath, ".corvanta", "memory"), ".md")),
  ]);
  const tools = await loadCustomToolFacts(host, workspacePath, mostCustomTools);
  return { sources: [...memory.sources, ...tools.sources], documents: memory.documents, facts: tools.facts };
}

async function loadSourceDocuments(
  host: CorvantaBackendHost,
  workspacePath: string,
  paths: readonly string[],
): Promise<DocumentBundle> {
  const files = await readSources(host, workspacePath, paths);
  return { sources: files.map(({ path }) => path), documents: files.filter(({ content }) => content) };
}

async function loadCustomToolFacts(
  host: CorvantaBackendHost,
  workspacePath: string,
  maxItems: number,
): Promise<Omit<MemoryBundle, "documents">> {
  const paths = await listFiles(join(workspacePath, ".corvanta", "tools"), ".json");
  const files = (await readSources(host, workspacePath, paths)).slice(0, maxItems);
  return {
    sources: files.map(({ path }) => path),
    facts: files.map(({ path, content }) => customToolFact(path, content)),
  };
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
    .slice(0, mostFilesPerFolder)
    .map((name) => join(folder, name));
}

async function readSources(host: CorvantaBackendHost, workspacePath: string, paths: readonly string[]) {
  const files: ContextDocument[] = [];
  let room = mostBytesPerBundle;
  for (const path of paths) {
    const { bytes, refusal } = await host.readProjectFile(workspacePath, path, room);
    room -= bytes?.length ?? 0;
    // Trimming also removes a byte order mark.
    if (bytes) files.push({ path, content: bytes.toString().trim() });
    else if (refusal === "unreadable" || refusal === "too_large") files.push({ path, content: "" });
  }
  return files;
}
