import { posix, win32 } from "node:path";
import { sha256 } from "../../shared/sha256.ts";

/** The folder below an override root that keeps development data apart from an installed application's. */
export const DEVELOPMENT_DATA_DIRECTORY_NAME = "CorvantaDev";

/** Names the data of one checkout: its folder's name, readable, and a hash that tells equal names apart. */
export function resolveDevelopmentProfileKey({
  appRoot,
  platform = process.platform,
}: {
  appRoot: string;
  platform?: NodeJS.Platform;
}): string {
  const isWindows = platform === "win32";
  const path = isWindows ? win32 : posix;
  const root = path.resolve(appRoot);
  const identity = root.replaceAll("\\", "/");
  const name = path
    .basename(root)
    .replace(/[^A-Za-z0-9._-]+/g, "-")
    .replace(/^-+|-+$/g, "");
  const key = `${name || "workspace"}-${sha256(isWindows ? identity.toLowerCase() : identity).slice(0, 12)}`;
  return isWindows ? key.toLowerCase() : key;
}

export function resolveDevelopmentDataOverridePaths(
  overrideRoot: string,
  profileKey: string,
  platform: NodeJS.Platform = process.platform,
): { userData: string; localAppRoot: string } {
  const path = platform === "win32" ? win32 : posix;
  const folder = (kind: string) =>
    path.join(path.resolve(overrideRoot), kind, DEVELOPMENT_DATA_DIRECTORY_NAME, profileKey);
  return { userData: folder("Roaming"), localAppRoot: folder("Local") };
}
