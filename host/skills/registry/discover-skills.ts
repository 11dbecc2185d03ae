// The skills that lie in a workspace and in the personal library. A file that can't be used gives no entry.
import { readdirSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { isNonBlank, isText } from "../../../shared/rules.ts";
import type { SkillRegistryEntry } from "../../../shared/skills/skill-registry.ts";
import { frontMatterLength, readFrontMatter, withoutByteOrderMark } from "../../core/front-matter.ts";
import { pathWithinWorkspace } from "../../permissions/security/canonical-path.ts";
import type { ProjectFileReader } from "../../permissions/security/project-files.ts";
import { MARKDOWN_FILE, SKILL_LIMITS } from "../packages/package-content.ts";
import { inspectInstalledSkillMetadata, readRegularFile } from "./install-check.ts";
import { normalizeSkill, shortList } from "./normalize-skill.ts";
import { workspaceSkillRoot, workspaceToolFolder } from "./skill-roots.ts";

const origins = {
  workspace: { summary: "Workspace skill.", sourceLabel: "Workspace SKILL.md", managedBy: "workspace-file" },
  personal: { summary: "Personal skill.", sourceLabel: "Personal SKILL.md", managedBy: "personal-library" },
} as const;

/**
 * What the files of one workspace may hold together. Whoever made the project chose how many there are, and each prompt
 * reads them several times on the host's thread.
 */
const WORKSPACE_LIMITS = { files: 1_000, bytes: 8 * 1024 * 1024, headers: 128 * 1024 };

/**
 * Personal skills have a size limit for each file but no joint budget; that is kept for
 * workspaces.
 */
export function loadPersonalSkills(skillsDir: string): SkillRegistryEntry[] {
  const read = (path: string) => readRegularFile(path, SKILL_LIMITS.markdown);
  return buildEach(markdownFilesOf(skillsDir), read, (path, bytes) => buildMarkdownSkill("personal", path, bytes));
}

export function loadWorkspaceSkills(workspacePath: string, readProjectFile: ProjectFileReader): SkillRegistryEntry[] {
  // A copy, because the readers below count it down. Spending the constant itself would leave less
  // room for every later call.
  const room = { ...WORKSPACE_LIMITS };
  function read(path: string): Buffer | undefined {
    // Each attempt counts, whether or not it yields a file. With 1,000 allowed, the 1,000th call
    // still sees 1 and reads; the next sees 0 and gives nothing.
    if (room.files-- <= 0) return undefined;
    // The smaller limit applies, so with 10,000 bytes of room left a larger file is not accepted
    // even if it is within the limit for one Markdown file.
    const { bytes } = readProjectFile(path, Math.min(SKILL_LIMITS.markdown, room.bytes));
    room.bytes -= bytes?.length ?? 0;
    return bytes;
  }
  function buildSkill(path: string, bytes: Buffer): SkillRegistryEntry | null {
    const length = frontMatterLength(bytes.toString());
    // A header that doesn't fit drops only this skill and spends no header room, so a later,
    // shorter one can still get in. Its file and byte share is already used up.
    if (length > room.headers) return null;
    room.headers -= length;
    return buildMarkdownSkill("workspace", path, bytes);
  }
  const toolFiles = entriesOf(workspaceToolFolder(workspacePath)).filter((path) => /\.json$/i.test(path));
  // The folder counts too: it is the package that the model may list.
  const markdownFiles = markdownFilesOf(workspaceSkillRoot(workspacePath)).filter((path) =>
    pathWithinWorkspace(workspacePath, dirname(path)),
  );
  // Both calls draw on the same room and run in this order, so Markdown skills have first claim
  // and tool files get what is left.
  return [...buildEach(markdownFiles, read, buildSkill), ...buildEach(toolFiles, read, buildToolEntry)];
}

/**
 * Builds paths without looking whether the Markdown file exists. A stray file or an empty folder
 * fails at the read and so gives no entry; names that start with a dot are skipped.
 */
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

function buildEach(
  paths: string[],
  read: (path: string) => Buffer | undefined,
  build: (path: string, bytes: Buffer) => SkillRegistryEntry | null,
): SkillRegistryEntry[] {
  return paths.flatMap((path) => {
    try {
      const bytes = read(path);
      // Null or undefined becomes an empty array, which flatMap drops, so builders can refuse a
      // file without throwing.
      return (bytes && build(path, bytes)) ?? [];
    } catch {
      // One missing or broken file must not hide the other skills.
      return [];
    }
  });
}

/**
 * Falls back step by step from front matter to folder name. A folder "My-Skill" without a name in
 * its header gives the name "My-Skill", the hint "$My-Skill" and the id "personal-skill:my-skill".
 * A blank file gives null.
 */
function buildMarkdownSkill(scope: keyof typeof origins, path: string, bytes: Buffer): SkillRegistryEntry | null {
  const skillMarkdown = withoutByteOrderMark(bytes.toString());
  if (!isNonBlank(skillMarkdown)) return null;
  const { data } = readFrontMatter(skillMarkdown);
  const folderName = basename(dirname(path));
  const name = trimmed(data.name) || folderName;
  const summary = trimmed(data["short-description"]) || trimmed(data.description) || origins[scope].summary;
  // The order of the spreads matters: the summary found here replaces the one from origins, and
  // the install check comes last to set management and removability. That check gets the raw
  // bytes, since it compares a hash of the file as it lies on disk, byte order mark included.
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

/**
 * Relies on buildEach to catch: broken JSON, or a bare null, throws here and the file gives no
 * entry. Fields of the wrong type just fall back to their defaults.
 */
function buildToolEntry(path: string, bytes: Buffer): SkillRegistryEntry {
  const tool = JSON.parse(withoutByteOrderMark(bytes.toString()));
  const stem = basename(path, ".json");
  const summary = trimmed(tool.description) || "Workspace-managed tool memory entry.";
  const triggerHints = splitOutputs(tool.trigger);
  const outputs = splitOutputs(tool.outputs);
  // An empty list adds no part at all, so the description never ends in a bare label.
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

/**
 * Takes a separated string or an array: "a; b|c" gives a, b and c. Items that aren't text turn
 * into "" and shortList then drops them; any other value gives an empty list.
 */
function splitOutputs(value: unknown): string[] {
  const items = isText(value) ? value.split(/[;,|/]/) : value;
  return Array.isArray(items) ? shortList(items.map(trimmed)) : [];
}

const trimmed = (value: unknown): string => (isText(value) ? value.trim() : "");
