// A page that a project has built is changed in the project's source, and built again.
import { isUtf8 } from "node:buffer";
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join, posix } from "node:path";
import type { HtmlStudioProject } from "../../../../shared/publishing/html-studio.ts";
import type {
  HtmlStudioChanges,
  HtmlStudioRebuild,
  SourceChange,
} from "../../../../shared/publishing/source-changes.ts";
import { canonicalPath, isInside } from "../../../core/path-identity.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { firstFreeName } from "../../knowledge/vault/article-id.ts";
import { enumerateRepairProjectSourceFiles } from "../../website-cloner/project/project-listing.ts";
import { buildCommandOf, outputDirectoryOf, runNodeProjectBuild } from "../pages/node-project.ts";
import { whilePublishing } from "../runs.ts";
import { outputOf, WRANGLER_DEPLOY_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { foldersAround } from "./served-folder.ts";
import { changeSources, type SourceFiles } from "./source-text.ts";

const mostSourceBytes = 2 * 1024 * 1024;
const mostShownOutput = 600;
/** Not the notes beside the code, which quote the page too. */
const isSource = /^(?!public\/).*\.(?:[cm]?[jt]sx?|vue|svelte|astro)$|^src\/.*\.(?:json|mdx?|html)$/i;

/** Null for a page that no project has built. */
export function projectOfPage(pagePath: string): HtmlStudioProject | null {
  for (const folder of foldersAround(pagePath)) {
    const buildCommand = buildCommandOf(folder);
    if (buildCommand) return isInside(pagePath, outputDirectoryOf(folder)) ? { path: folder, buildCommand } : null;
  }
  return null;
}

/** A build that fails or is stopped leaves the project's files as they were. */
export async function changeProject(
  host: CorvantaBackendHost,
  project: HtmlStudioProject,
  { texts, pictures }: Pick<HtmlStudioChanges, "texts" | "pictures">,
): Promise<HtmlStudioRebuild> {
  const files = readSources(host, project);
  const newPictures = new Map<string, Buffer>();
  const result = changeSources(files, [
    ...texts,
    ...pictures.map((change) => placePicture(project, change, newPictures)),
  ]);
  if (result.unplaced) return { status: "unplaced", text: result.unplaced.from };

  const { changed } = result;
  const pathOf = (file: string) => join(project.path, file);
  // The project may have brought its "public" folder as a link to any place.
  const outside = [...newPictures.keys()].find(
    (file) => !isInside(canonicalPath(pathOf(file)), canonicalPath(project.path)),
  );
  if (outside) throw new Error(`This folder is a link that leads out of the project: ${pathOf(outside)}`);
  async function restore(): Promise<void> {
    for (const file of changed.keys()) await writeFileAtomic(pathOf(file), files.get(file)!, { isUsers: true });
    for (const file of newPictures.keys()) await rm(pathOf(file), { force: true });
  }
  try {
    for (const [file, content] of [...newPictures, ...changed]) {
      await writeFileAtomic(pathOf(file), content, { isUsers: true });
    }
    const build = await whilePublishing(host, "page", (signal) =>
      runNodeProjectBuild(project.path, WRANGLER_DEPLOY_TIMEOUT_MS, signal),
    );
    if (build.code === 0) return { status: "built", changedFiles: [...changed.keys()] };
    await restore();
    return { status: "build-failed", output: outputOf(build).trim().slice(-mostShownOutput) || build.command };
  } catch (error) {
    await restore();
    throw error;
  }
}

function readSources(host: CorvantaBackendHost, { path }: HtmlStudioProject): SourceFiles {
  const listed = enumerateRepairProjectSourceFiles(path).files.filter((file) => isSource.test(file));
  return new Map(
    listed.flatMap((file) => {
      const { bytes } = host.readProjectFileSync(path, join(path, file), mostSourceBytes);
      return bytes && isUtf8(bytes) ? [[file, bytes.toString()] as const] : [];
    }),
  );
}

/** The new picture lies beside the old one, which other pages may show. Returns the change of its address. */
function placePicture({ path }: HtmlStudioProject, change: SourceChange, files: Map<string, Buffer>): SourceChange {
  const [, type = "png", base64 = ""] = /^data:image\/(png|jpeg|webp|gif|bmp);base64,(.*)$/s.exec(change.to) ?? [];
  const stem = posix.join("/", change.from.replace(/\.\w+$|[?#].*/gs, "").replace(/[^\w./-]+/g, "-"));
  const isTaken = (name: string) =>
    files.has(`public${name}.${type}`) || existsSync(join(path, `public${name}.${type}`));
  const address = `${firstFreeName(`${stem}-edited`, isTaken)}.${type}`;
  files.set(`public${address}`, Buffer.from(base64, "base64"));
  return { ...change, to: address };
}
