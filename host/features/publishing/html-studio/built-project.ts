// A page that a project has built is changed in the project's source, and built again.
import { isUtf8 } from "node:buffer";
import { hash } from "node:crypto";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join, parse, relative } from "node:path";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import type { HtmlStudioChanges, HtmlStudioRebuild } from "../../../../shared/publishing/source-changes.ts";
import { foldersAround } from "../../../agent/html-delivery/folders-around.ts";
import { shorten } from "../../../core/cut-text.ts";
import { canonicalPath, isInside } from "../../../core/path-identity.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { enumerateRepairProjectSourceFiles } from "../../website-cloner/project/project-listing.ts";
import { buildCommandOf, buildScriptOf, outputDirectoryOf, runNodeProjectBuild } from "../pages/node-project.ts";
import { isEditedCopy } from "../site/edited-copy.ts";
import { noteRun } from "../unfinished/run-notes.ts";
import { type CommandResult, outputOf, WRANGLER_DEPLOY_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { replaceSourceFile, requireProject, requireWritable } from "./source-file.ts";
import { placePicture } from "./source-picture.ts";
import { changeSources, type SourceFiles, showsChanges } from "./source-text.ts";

const mostSourceBytes = 2 * 1024 * 1024;
const mostSourceFiles = 2_000;
/** Some projects hold gigabytes of data in JSON files. */
const mostBytesTogether = 16 * 1024 * 1024;
const mostShownOutput = 600;
const mostShownText = 120;
/** They would leave no room for the reason above them. */
const stackLines = /^[ \t]+at .*\n?/gm;

/** The folders into which the usual tools build. */
const builtFolder = /^(?:dist|build|out|_site|\.output\/public)\//;
/** The other tools serve what lies in "public" as it is. */
const buildsIntoPublic = /\b(?:gatsby build|hexo g(?:enerate)?|hugo)\b/;
/** Generators that need no package.json: their settings, where they build and how. */
const generators = [
  ...["hugo.toml", "hugo.yaml", "hugo.json"].map((settings) => [settings, "public/", "hugo"] as const),
  ["_config.yml", "_site/", "jekyll build"],
  ["mkdocs.yml", "site/", "mkdocs build"],
] as const;
/** A dated article lies deep in its site. */
const mostLevels = 10;
/** Of this command's pages only the scripts are left, and the server draws them. */
const buildsServer = /\bnux[ti] build\b(?!.*--prerender)/;

type FolderTest = (folder: string) => boolean;
const isFolder = (path: string) => path.endsWith("/");
/** Tests and notes quote the page. */
const otherFolder = /(?:^|\/)__\w+__\/$|^(?:docs|tests?|e2e|coverage)\/$/i;
/** Names of folders with an earlier build or a copy of it for other devices. The sources themselves may lie in one. */
const builtBefore =
  /^(?!(?:.*\/)?src\/)(?:.*[^a-z])?(?:dist|build|out|output|public|_site|www|wwwroot|htdocs|storybook-static|android|ios|platforms)(?:[^a-z/][^/]*)?\/$/i;
/** Names of folders with what was put aside, such as "app (copy)"; "copy" alone holds a site's texts. */
const putAside =
  /^(?!(?:.*\/)?src\/)(?:.*\/)?(?:(?:[^/]*[^a-z/])?(?:old|backups?|bak|archived?|archives)(?:[^a-z/][^/]*)?|[^/]*[^a-z/]copy(?:[^a-z/][^/]*)?|src[^a-z/][^/]*|[^/]*(?:备份|副本|存档|归档|旧)[^/]*)\/$/i;
/** Not the settings and notes beside the code, nor the tests, which quote the page too; "public" is served as it is. */
const codeFile = /^(?!public\/)(?:.*\.(?:[cm]?[jt]sx?|vue|svelte|astro)|src\/.*\.(?:mdx?|html)|.*\/.*\.json)$/i;
const codeOrTemplate = new RegExp(`${codeFile.source}|\\.(?:html?|njk|liquid|ejs|hbs)$`, "i");
const testFile = /\.(?:test|spec|stories|d)\.\w+$/i;

const inProject = ({ path }: Pick<HtmlStudioProject, "path">, pagePath: string) =>
  relative(path, pagePath).replaceAll("\\", "/");
const outputFolderOf = (project: HtmlStudioProject, pagePath: string) => inProject(project, pagePath).split("/")[0]!;

/** Null for a page that lies in no project's build. */
export function projectOfPage(pagePath: string): HtmlStudioProject | null {
  const folders = foldersAround(dirname(pagePath), parse(pagePath).root).slice(0, mostLevels);
  for (const path of folders.filter((folder) => !isInside(homedir(), folder))) {
    const place = inProject({ path }, pagePath);
    const generator = generators.find(
      ([settings, output]) => place.startsWith(output) && existsSync(join(path, settings)),
    );
    if (generator) return { path, buildCommand: generator[2], canRebuild: false };

    const script = buildScriptOf(path);
    const buildCommand = buildCommandOf(path);
    if (!script || !buildCommand) continue;
    const isBuilt = isInside(pagePath, outputDirectoryOf(path)) || builtFolder.test(place);
    if (isBuilt) return { path, buildCommand, canRebuild: !buildsServer.test(script) && !isEditedCopy(pagePath) };
    const isRemoved = place.startsWith(".next/") || (place.startsWith("public/") && buildsIntoPublic.test(script));
    return isRemoved ? { path, buildCommand, canRebuild: false } : null;
  }
  return null;
}

/** What tells the user why. */
export const failedBuildOutput = (build: CommandResult): string =>
  outputOf(build).replace(stackLines, "").trim().slice(-mostShownOutput) || build.command;

/** By project: tries again to restore its source, for which a full disk had no room. The next start does so too. */
const unrestored = new Map<string, () => void>();

/** A build that fails, is stopped or leaves the page as it was leaves the project's files as they were too. */
export async function changeProject(
  host: CorvantaBackendHost,
  project: HtmlStudioProject,
  { sourceHtmlPath, texts, pictures, changesAlike }: HtmlStudioChanges,
  signal: AbortSignal,
): Promise<HtmlStudioRebuild> {
  unrestored.get(project.path)?.();
  const readFile = fileReader(host, project);
  function placeIn(isOwn: FolderTest, sources: RegExp) {
    const files = readSources(project, isOwn, sources, readFile);
    const newPictures = new Map<string, Buffer>();
    const result = changeSources(files, [
      ...texts,
      ...pictures.map((change) => placePicture({ path: project.path, isOwn, files }, change, newPictures)),
    ]);
    return { files, newPictures, ...result };
  }
  const isOwn = ownFolders(project, sourceHtmlPath);
  const isNew: FolderTest = (folder) => isOwn(folder) && !builtBefore.test(folder) && !putAside.test(folder);
  // Where code writes the page, a template beside it only quotes its texts, as in a description.
  let placed = placeIn(isNew, codeFile);
  if (placed.unplaced) placed = placeIn(isNew, codeOrTemplate);
  if (placed.unplaced) placed = placeIn(isOwn, codeFile);
  if (placed.unplaced) placed = placeIn(isOwn, codeOrTemplate);
  // The sources themselves can lie in a folder of such a name.
  if (placed.unplaced) placed = placeIn(ownFolders(project, sourceHtmlPath, isPutAside), codeFile);
  const { files, newPictures, changed, alike, unplaced } = placed;
  if (unplaced) return { status: "unplaced", text: shorten(unplaced.from, mostShownText) };
  if (alike && !changesAlike)
    return { status: "shown-again", text: shorten(alike.from, mostShownText), count: alike.count };

  const pathOf = (file: string) => join(project.path, file);
  // The project may have brought its "public" folder as a link to any place.
  const outside = [...newPictures.keys()].find(
    (file) => !isInside(canonicalPath(pathOf(file)), canonicalPath(project.path)),
  );
  if (outside) throw new Error(`This folder is a link that leads out of the project: ${pathOf(outside)}`);

  for (const file of changed.keys()) requireWritable(pathOf(file));

  const written = new Map<string, string | Buffer>([...newPictures, ...changed]);
  function restoreFile(file: string, content: string | Buffer): void {
    const path = pathOf(file);
    requireProject(project.path);
    // What somebody has changed during the build is theirs.
    if (!existsSync(path) || !readFileSync(path).equals(Buffer.from(content))) return;
    const original = files.get(file);
    if (original === undefined) rmSync(path, { force: true });
    else replaceSourceFile(path, original);
  }
  let isRestored = true;
  /** In one go, since the application may be quitting. A file that can't be restored keeps no other from it. */
  function restore(): void {
    const failures = [...written].flatMap(([file, content]) => {
      try {
        restoreFile(file, content);
        return [];
      } catch (error) {
        return [error];
      }
    });
    isRestored = failures.length === 0;
    if (!isRestored) throw failures[0];
  }
  /** The build may no longer write it. */
  const readPage = () => (existsSync(sourceHtmlPath) ? readFileSync(sourceHtmlPath) : null);
  const note = noteRun(host, {
    kind: "page",
    name: inProject(project, sourceHtmlPath),
    changedFiles: [...written].map(([file, content]) => ({
      path: pathOf(file),
      original: files.has(file) ? Buffer.from(files.get(file)!).toString("base64") : null,
      digest: hash("sha256", content),
    })),
  });
  let isShown = false;
  try {
    const pageBefore = readPage();
    function isWanted(): boolean {
      const page = readPage();
      isShown = page !== null && !(pageBefore && page.equals(pageBefore)) && showsChanges(page.toString(), texts);
      return isShown;
    }
    for (const [file, content] of newPictures) await writeFileAtomic(pathOf(file), content);
    for (const [file, content] of changed) replaceSourceFile(pathOf(file), content);
    signal.addEventListener("abort", () => {
      try {
        if (!isShown) restore();
      } catch (error) {
        // An event's listener must not fail. The build may hold a file, so this is tried again after it.
        console.warn("[publishing] A source file can't be restored yet:", error);
      }
    });
    const build = await runNodeProjectBuild(
      project.path,
      pathOf(outputFolderOf(project, sourceHtmlPath)),
      WRANGLER_DEPLOY_TIMEOUT_MS,
      {
        signal,
        isWanted,
        keepIn: note.folder,
        // The new page and its sources belong together from the same moment on.
        noteTraces: (traces) => note.add(traces.lastBuild?.isReplaced ? { ...traces, changedFiles: [] } : traces),
      },
    );
    if (isShown) return { status: "built", changedFiles: [...changed.keys()] };
    restore();
    if (build.code === 0) return { status: "page-unchanged" };
    return { status: "build-failed", output: failedBuildOutput(build) };
  } catch (error) {
    if (!isShown) restore();
    throw error;
  } finally {
    if (isRestored) note.end();
    else {
      unrestored.set(project.path, () => {
        restore();
        note.end();
        unrestored.delete(project.path);
      });
    }
  }
}

/**
 * Leaves out hidden folders, which hold what tools have made, the one into which the page was built, and what was put aside
 * beside the sources. Deeper down, an "archive" may be a part of the site.
 */
function ownFolders(
  project: HtmlStudioProject,
  pagePath: string,
  isWanted: FolderTest = (folder) => !isPutAside(folder),
): FolderTest {
  const output = `${outputFolderOf(project, pagePath)}/`;
  return (folder) => folder !== output && !/(?:^|\/)\.[^/]*\/$/.test(folder) && isWanted(folder);
}

const isPutAside: FolderTest = (folder) => putAside.test(folder.slice(0, folder.indexOf("/") + 1));

type ReadFile = (file: string) => Buffer | undefined;

/** Reads each file once, however often it is asked for: that holds the host. */
function fileReader(host: CorvantaBackendHost, { path }: HtmlStudioProject): ReadFile {
  const known = new Map<string, Buffer | undefined>();
  return (file) => {
    if (!known.has(file)) known.set(file, host.readProjectFileSync(path, join(path, file), mostSourceBytes).bytes);
    return known.get(file);
  };
}

/** Empty for a project with more than is read: a text that seems to stand in one place may stand in others too. */
function readSources({ path }: HtmlStudioProject, isOwn: FolderTest, sources: RegExp, readFile: ReadFile): SourceFiles {
  const isWanted = (name: string) =>
    isFolder(name) ? isOwn(name) && !otherFolder.test(name) : sources.test(name) && !testFile.test(name);
  const { files, truncated } = enumerateRepairProjectSourceFiles(path, isWanted, mostSourceFiles);
  const texts = new Map<string, string>();
  let left = truncated ? 0 : mostBytesTogether;
  for (const file of files) {
    const bytes = readFile(file);
    left -= bytes?.length ?? 0;
    if (left < 0) return new Map();
    if (bytes && isUtf8(bytes)) texts.set(file, bytes.toString());
  }
  return texts;
}
