// The two wranglers of a checkout: the pinned one from npm, and the stand-in.
import { existsSync } from "node:fs";
import { copyFile, mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { hostPlatform } from "../../host/core/platform.ts";
import { runProgram } from "../../host/core/programs/run-program.ts";
import {
  MANIFEST_NAME,
  type WranglerManifest,
  wranglerNativeBinaryRelativePath,
} from "../../host/features/publishing/wrangler/runtime.ts";
import pinned from "../../resources/wrangler/package.json" with { type: "json" };

const shipped = join(import.meta.dirname, "../../resources/wrangler");
const wranglerVersion = pinned.dependencies.wrangler;

const pathsIn = (packages: string) => ({
  cliPath: join(packages, "wrangler/wrangler-dist/cli.js"),
  preloadPath: join(shipped, "preload.js"),
});

/** Installs exactly what the lock file names, and runs no script of it. The manifest comes last, and marks it whole. */
export async function installPinnedWrangler(dataFolder: string) {
  const folder = join(dataFolder, wranglerVersion);
  const packages = join(folder, "node_modules");
  if (existsSync(join(packages, MANIFEST_NAME))) return pathsIn(packages);
  console.log(`Installing wrangler ${wranglerVersion} …`);
  await mkdir(folder, { recursive: true });
  for (const name of ["package.json", "package-lock.json"]) await copyFile(join(shipped, name), join(folder, name));
  const args = ["ci", "--ignore-scripts", "--no-audit", "--no-fund", "--loglevel=error"];
  const { exitCode, stderr, startError } = await runProgram("npm", args, { cwd: folder, timeoutMs: 600_000 });
  if (exitCode !== 0) throw new Error(`Wrangler could not be installed. ${startError ?? stderr}`);
  await describeRuntime(packages);
  return pathsIn(packages);
}

/** A token in the folder's file "login" is the stand-in's own login. */
export async function writeStandInWrangler(folder: string, apiBase: string) {
  const paths = pathsIn(folder);
  const script = pathToFileURL(join(import.meta.dirname, "stand-in-wrangler.ts"));
  const setting = { apiBase, loginFile: join(folder, "login"), version: wranglerVersion };
  await mkdir(dirname(paths.cliPath), { recursive: true });
  await writeFile(
    paths.cliPath,
    `import(${JSON.stringify(script)}).then(({ main }) => main(${JSON.stringify(setting)}));`,
  );
  await describeRuntime(folder);
  return paths;
}

async function describeRuntime(packages: string): Promise<void> {
  const manifest: WranglerManifest = {
    schemaVersion: 1,
    platform: hostPlatform(),
    arch: process.arch,
    wranglerVersion,
  };
  // Linux runs the macOS side, whose check asks for a macOS binary. Publishing never starts it.
  const binary = wranglerNativeBinaryRelativePath(manifest.platform, manifest.arch);
  if (binary && !existsSync(join(packages, binary))) {
    await mkdir(dirname(join(packages, binary)), { recursive: true });
    await writeFile(join(packages, binary), "");
  }
  await writeFile(join(packages, MANIFEST_NAME), JSON.stringify(manifest));
}
