// Packs a render runtime whose programs are scripts that start the machine's own.
import { mkdir, mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { create } from "tar";
import { hashFile } from "../../host/core/storage/file-digest.ts";
import { sha256OfText } from "../../host/features/video/files/text-digest.ts";
import { jsonText } from "../../host/features/video/project/project-files.ts";
import type { RuntimeArchitecture, RuntimeArtifact } from "../../host/features/video/runtime/manifest.ts";
import { manifestName, registriesFile } from "../../host/features/video/runtime/manifest-file.ts";
import { DRIVER_ENTRYPOINT, REMOTION_VERSION } from "../../host/features/video/runtime/pins.ts";
import { bundleDriver, bundlePlayer } from "./bundle.ts";
import { LOCKED_BROWSER_SWITCHES } from "./driver/browser.ts";
import { BROWSER_FILE, CORE_FILES } from "./layout.ts";
import { PRACTICE_REGISTRIES, templateFiles } from "./template.ts";

export type Programs = Record<"node" | "ffmpeg" | "ffprobe" | "browser", string>;

/**
 * Also the mark by which `packArchive` tells the executable files from the others.
 */
const SCRIPT_HEAD = "#!/bin/sh\n";

/**
 * Within single quotes the shell interprets nothing. A quote in a word closes the string, adds an
 * escaped quote and opens it again: it's becomes 'it'\''s'.
 */
const quoted = (...words: string[]) => words.map((word) => `'${word.replaceAll("'", `'\\''`)}'`).join(" ");

/**
 * With `exec` the program takes the place of the shell, so signals and the exit code pass between
 * it and the caller directly.
 */
const launcher = (program: string) => `${SCRIPT_HEAD}exec ${quoted(program)} "$@"\n`;

/**
 * A browser that is ended by a signal leaves its profile behind, so the script stays to remove it. It lets go of the
 * DevTools pipes, whose closing tells the caller that the browser has ended.
 */
const browserLauncher = (browser: string) => `${SCRIPT_HEAD}export PATH=/usr/bin:/bin
profile=$(mktemp -d) || exit
TMPDIR="$profile" ${quoted(browser, ...LOCKED_BROWSER_SWITCHES)} --user-data-dir="$profile" "$@" &
browser=$!
exec 3>&- 4>&-
trap 'kill -KILL $browser; wait $browser' TERM INT
wait $browser
rm -rf "$profile"
`;

/** The folder appears whole or not at all, since several tests may pack at once. */
export async function packRuntime(folder: string, programs: Programs): Promise<void> {
  // The keys are paths inside the archives, the values the files' whole texts. The launchers hold
  // only the paths of the programs, which must stay where they are for the runtime to work.
  const contents = {
    core: {
      ...templateFiles(),
      [DRIVER_ENTRYPOINT]: await bundleDriver(),
      "driver/package.json": jsonText({ type: "module" }),
      [CORE_FILES.player]: await bundlePlayer(),
      [CORE_FILES.compiler]: await readFile(createRequire(import.meta.url).resolve("typescript-api"), "utf8"),
      [CORE_FILES.node]: launcher(programs.node),
      [CORE_FILES.ffmpeg]: launcher(programs.ffmpeg),
      [CORE_FILES.ffprobe]: launcher(programs.ffprobe),
    },
    browser: { [BROWSER_FILE]: browserLauncher(programs.browser) },
  };

  await mkdir(dirname(folder), { recursive: true });
  // The draft lies beside the target, so the rename stays within one file system and happens in
  // one step.
  const draft = await mkdtemp(`${folder}-draft-`);
  try {
    // Each kind works in a subfolder of its own, so the two can be packed at the same time.
    const artifacts = await Promise.all(
      (["core", "browser"] as const).map((kind) => packArchive(kind, contents[kind], draft, folder)),
    );
    const manifest = join(draft, manifestName("darwin", process.arch));
    await writeFile(manifest, jsonText({ artifacts }));
    await writeFile(registriesFile(manifest), jsonText(PRACTICE_REGISTRIES));
    // Comes after the archives and both JSON files are written, so nobody can find the folder
    // without them.
    await rename(draft, folder).catch((error) => {
      // Another process has packed the same meanwhile.
      if (error.code !== "ENOTEMPTY") throw error;
    });
  } finally {
    // After a successful rename nothing is left under this name, which `force` lets pass.
    // Otherwise this removes the draft.
    await rm(draft, { recursive: true, force: true });
  }
}

/**
 * Writes the texts to disk, archives them and describes the result. The files get no execute
 * permission here; `executable` in the entry points records which ones need it.
 */
async function packArchive(
  kind: RuntimeArtifact["kind"],
  files: Record<string, string>,
  draft: string,
  folder: string,
): Promise<RuntimeArtifact> {
  const cwd = join(draft, kind);
  const name = `${kind}.tar.gz`;
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(cwd, path)), { recursive: true });
    await writeFile(join(cwd, path), text);
  }
  // Without times and data of the machine, the archive depends on its contents and not on when or
  // by whom it was packed.
  await create({ cwd, file: join(draft, name), gzip: { level: 1 }, portable: true, noMtime: true }, Object.keys(files));
  // Only the archive is to be published, not the loose files it was made from.
  await rm(cwd, { recursive: true });
  // Size and hash are taken from the draft, while `archiveUrl` already names the final folder,
  // where the file lies after the rename.
  const archive = await hashFile(join(draft, name));
  return {
    platform: "darwin",
    architecture: process.arch as RuntimeArchitecture,
    kind,
    runtimeVersion: "checkout",
    protocolVersion: "1",
    remotionVersion: REMOTION_VERSION,
    archiveKind: "tar.gz",
    archiveUrl: pathToFileURL(join(folder, name)).href,
    archiveBytes: archive.size,
    unpackedBytes: Object.values(files).reduce((sum, text) => sum + Buffer.byteLength(text), 0),
    archiveSha256: archive.sha256,
    entrypoints: Object.entries(files).map(([relativePath, text]) => ({
      relativePath,
      sha256: sha256OfText(text),
      executable: text.startsWith(SCRIPT_HEAD),
    })),
  };
}
