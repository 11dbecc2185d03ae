/*
 * Finds the runtime manifest on disk and reads it together with the registry list beside it. The
 * path comes from an override, from the packaged resources or from a search of development
 * folders, in that order. Reading checks just the outer shape; the artifact records stay `unknown`
 * until a pair is resolved from them.
 */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { isRecord, isTextList } from "../../../../shared/rules.ts";

export interface ManifestPathRequest {
  overridePath?: string | undefined;
  platform: string;
  architecture: string;
  isPackaged: boolean;
  resourcesPath: string;
  cwd: string;
  appPath: string;
}

export const manifestName = (platform: string, architecture: string): string =>
  `video-corvanta-runtime-${platform}-${architecture}.json`;

/** Beside the manifest: a list with the address prefixes of the package registry and its mirror. */
export const registriesFile = (manifestPath: string): string =>
  join(dirname(manifestPath), "video-corvanta-registries.json");

export function resolveVideoCorvantaRuntimeManifestPath(request: ManifestPathRequest): string {
  // An override of blanks alone counts as none, and a relative one is resolved against the
  // process's working folder.
  const override = request.overridePath?.trim();
  if (override) return resolve(override);
  const name = manifestName(request.platform, request.architecture);
  if (request.isPackaged) return join(request.resourcesPath, "video-corvanta", name);
  const candidates = [request.cwd, request.appPath, resolve(request.appPath, "..", "..")].map((folder) =>
    join(folder, ".corvanta", "tmp", "video-corvanta-runtime", "archives", name),
  );
  // If no candidate exists, the path under `cwd` is returned all the same, and the failure
  // surfaces when the manifest is read. The list has three fixed entries, so the first is present.
  return candidates.find((candidate) => existsSync(candidate)) ?? candidates[0]!;
}

async function readJson(path: string, refusal: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, "utf8"));
  } catch (cause) {
    // A missing file and invalid JSON give the same message; `cause` tells them apart.
    throw new Error(refusal, { cause });
  }
}

export async function readRuntimeManifest(path: string): Promise<{ artifacts: unknown[] }> {
  const manifest = await readJson(path, "Video Corvanta runtime manifest is unavailable");
  if (!isRecord(manifest) || !Array.isArray(manifest.artifacts)) {
    throw new Error("Video Corvanta runtime manifest is malformed");
  }
  return { artifacts: manifest.artifacts };
}

export async function readTrustedRegistries(manifestPath: string): Promise<string[]> {
  const refusal = "Video Corvanta runtime registry settings are unavailable";
  const prefixes = await readJson(registriesFile(manifestPath), refusal);
  // Without its closing slash, a prefix would also match a longer host name.
  if (!isTextList(prefixes) || !prefixes.every((prefix) => /^https:\/\/.+\/$/.test(prefix))) throw new Error(refusal);
  return prefixes;
}
