// The skills that lie in a workspace and in the personal library. A file that can't be used gives no entry.
import { readdirSync, realpathSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { isNonBlank, isText } from "../../../shared/rules.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { readFrontMatter, withoutByteOrderMark } from "../../core/front-matter.ts";
import { MARKDOWN_FILE, SKILL_LIMITS } from "../packages/package-content.ts";
import { segmentsBelow } from "../packages/package-paths.ts";
import { inspectInstalledSkillMetadata, readRegularFile } from "./install-check.ts";
import { normalizeSkill, shortList } from "./normalize-skill.ts";
import { workspaceSkillRoot, workspaceToolFolder } from "./skill-roots.ts";

const origins = {
  workspace: { summary: "Workspace skill.", sourceLabel: "Workspace SKILL.md", managedBy: "workspace-file" },
  personal: { summary: "Personal skill.", sourceLabel: "Personal SKILL.md", managedBy: "personal-library" },
} as const;

export function loadPersonalSkills(skillsDir: string): SkillRegistryEntry[] {
  return buildEach(markdownFilesOf(skillsDir), (path) => buildMarkdownSkill("personal", path));
}

export function loadWorkspaceSkills(workspacePath: string): SkillRegistryEntry[] {
  // A cloned project could otherwise link to a private file, and hand it to the model past the file policy.
  const isInWorkspace = (path: string) =>
    [path, dirname(path)].every((part) => segmentsBelow(realpathSync(workspacePath), realpathSync(part)));
  const toolFiles = entriesOf(workspaceToolFolder(workspacePath)).filter((path) => /\.json$/i.test(path));
  const markdownFiles = markdownFilesOf(workspaceSkillRoot(workspacePath));
  return [
    ...buildEach(markdownFiles, (path) => (isInWorkspace(path) ? buildMarkdownSkill("workspace", path) : null)),
    ...buildEach(toolFiles, (path) => (isInWorkspace(path) ? buildToolEntry(path) : null)),
  ];
}

function markdownFilesOf(root: string): string[] {
  return entriesOf(root)
    .filter((folder) => !basename(folder).startsWith("."))
    .map((folder) => join(folder, MARKDOWN_FILE));
}

function entriesOf(folder: string): string[] {
  try {
    return readdirSync(folder).map((name) => join(folder, name));
  } catch {
    // Most workspaces have no such folder.
    return [];
  }
}

function buildEach(paths: string[], build: (path: string) => SkillRegistryEntry | null): SkillRegistryEntry[] {
  return paths.flatMap((path) => {
    try {
      return build(path) ?? [];
    } catch {
      // One missing or broken file must not hide the other skills.
      return [];
    }
  });
}

function buildMarkdownSkill(scope: keyof typeof origins, path: string): SkillRegistryEntry | null {
  const bytes = readRegularFile(path, SKILL_LIMITS.markdown);
  const skillMarkdown = withoutByteOrderMark(bytes.toString());
  if (!isNonBlank(skillMarkdown)) return null;
  const { data } = readFrontMatter(skillMarkdown);
  const folderName = basename(dirname(path));
  const name = trimmed(data.name) || folderName;
  const summary = trimmed(data["short-description"]) || trimmed(data.description) || origins[scope].summary;
  return normalizeSkill({
    ...origins[scope],
    id: `${scope}-skill:${folderName.toLowerCase()}`,
    name,
    summary,
    description: trimmed(data.description) || summary,
    scope,
    kind: "skill",
    tags: [scope, "skill"],
    commandHint: `$${name}`,
    sourcePath: path,
    skillMarkdown,
    ...inspectInstalledSkillMetadata(path, bytes),
  });
}

function buildToolEntry(path: string): SkillRegistryEntry {
  const tool = JSON.parse(withoutByteOrderMark(readRegularFile(path, SKILL_LIMITS.markdown).toString()));
  const stem = basename(path, ".json");
  const summary = trimmed(tool.description) || "Workspace-managed tool memory entry.";
  const triggerHints = splitOutputs(tool.trigger);
  const outputs = splitOutputs(tool.outputs);
  const listed = (label: string, items: string[]) => (items.length > 0 ? [`${label}: ${items.join(", ")}`] : []);
  return normalizeSkill({
    id: `workspace-tool:${stem.toLowerCase()}`,
    name: trimmed(tool.name) || stem,
    summary,
    description: [summary, ...listed("Trigger hints", triggerHints), ...listed("Outputs", outputs)].join(" "),
    scope: "workspace",
    kind: "tool",
    sourceLabel: basename(path),
    tags: ["workspace", "custom-tool", trimmed(tool.permission) || "prompt"],
    triggerHints,
    outputs,
    commandHint: trimmed(tool.command) || null,
    sourcePath: path,
    managedBy: "workspace-file",
  });
}

function splitOutputs(value: unknown): string[] {
  const items = isText(value) ? value.split(/[;,|/]/) : value;
  return Array.isArray(items) ? shortList(items.map(trimmed)) : [];
}

const trimmed = (value: unknown): string => (isText(value) ? value.trim() : "");
