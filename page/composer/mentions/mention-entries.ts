// What the mention panel offers, gathered from lists that are in memory already.
import { isConversationSkill, skillInvocationToken, skillMatchesSearch } from "../../../shared/skills/skill-lookup.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { isWindowsPath } from "../attachments/attachment-paths.ts";

export interface MentionEntry {
  key: string;
  label: string;
  detail: string;
  /** What is inserted or looked up. */
  path: string;
  kind: "file" | "directory" | "command" | "skill";
  /** Whose the skill is: a project's and the user's own can have one name. */
  scope?: SkillRegistryEntry["scope"];
}

const MAX_ENTRIES = 12;

export interface SlashSources {
  commands: readonly { key: string; title: string; detail: string; command: string }[];
  skills: readonly SkillRegistryEntry[];
}

export function slashEntries({ commands, skills }: SlashSources, typed: string): MentionEntry[] {
  const query = typed.trim().toLowerCase();
  const commandEntries = commands
    .map(
      ({ key, title, detail, command }): MentionEntry => ({
        key,
        label: title,
        detail,
        path: command,
        kind: "command",
      }),
    )
    .filter((entry) => (query === "" ? entry.path === "/compact" : matches(entry, query)))
    .sort((left, right) => distance(left.path, query) - distance(right.path, query));
  const skillEntries = skills
    .filter((skill) => isConversationSkill(skill) && skillMatchesSearch(skill, query))
    .map(
      (skill): MentionEntry => ({
        key: skill.id,
        label: skill.name,
        detail: skill.summary,
        path: skillInvocationToken(skill),
        kind: "skill",
        scope: skill.scope,
      }),
    );
  return [...commandEntries, ...skillEntries].slice(0, MAX_ENTRIES);
}

/** Of a command from what was typed: whoever types its name means it, whatever else the word stands in. */
function distance(command: string, query: string): number {
  const name = command.replace(/^\//, "");
  const typed = query.replace(/^\//, "");
  return name === typed ? 0 : name.startsWith(typed) ? 1 : 2;
}

export interface PathSources {
  recentPaths: readonly string[];
  hostResults: readonly MentionEntry[];
  /** Relative to the project. */
  samples: readonly { path: string; kind: "file" | "directory" }[];
  projectPath: string;
}

export function pathEntries({ recentPaths, hostResults, samples, projectPath }: PathSources, typed: string) {
  const sampleEntries = samples.map(({ path: relativePath, kind }): MentionEntry => {
    const path = absolutePath(relativePath, projectPath);
    return { key: path, path, kind, ...named(relativePath, path) };
  });
  const entries = new Map(hostResults.map((entry) => [entry.path, entry]));
  for (const entry of [...sampleEntries, ...recentPaths.map(recentEntry)]) {
    if (!entries.has(entry.path)) entries.set(entry.path, entry);
  }
  const query = unified(typed.trim());
  const found = [...entries.values()].filter(({ path }) => unified(path).includes(query));
  if (query) {
    // The host's results come with the best match first. Others can match by a folder far above them.
    const isNamed = ({ label }: MentionEntry) => label.toLowerCase().includes(query);
    found.sort((left, right) => Number(isNamed(right)) - Number(isNamed(left)));
  } else {
    const order = ({ path, kind }: MentionEntry) =>
      (recentPaths.includes(path) ? 0 : 2) + (kind === "directory" ? 0 : 1);
    found.sort((left, right) => order(left) - order(right) || left.label.localeCompare(right.label));
  }
  return found.slice(0, MAX_ENTRIES);
}

const unified = (path: string): string => path.replaceAll("\\", "/").toLowerCase();

function recentEntry(path: string): MentionEntry {
  const { label, detail } = named(path, path);
  const kind = /\.[^\\/]+$/.test(path) ? "file" : "directory";
  return { key: path, path, kind, label, detail: `${detail} · recent` };
}

function named(path: string, detailOfSingleName: string): { label: string; detail: string } {
  const folders = path.split(/[\\/]+/).filter((segment) => segment !== "");
  const label = folders.pop() ?? path;
  return { label, detail: folders.length > 0 ? folders.join("/") : detailOfSingleName };
}

/** Joined with the project's own separator, so that it equals the host's path of the same file. */
function absolutePath(path: string, projectPath: string): string {
  if (projectPath === "" || isWindowsPath(path) || path.startsWith("/")) return path;
  const separator = projectPath.includes("\\") ? "\\" : "/";
  return [projectPath.replace(/[\\/]+$/, ""), ...path.split(/[\\/]+/).filter(Boolean)].join(separator);
}

function matches({ label, detail, path }: MentionEntry, query: string): boolean {
  return [label, detail, path].some((text) => text.toLowerCase().includes(query));
}
