// Comparing and naming the folders in which threads work. Host and page may run on either platform and read the other
// one's paths from stored records, so both separators count.

/**
 * Two paths with the same key name the same folder. Letter case counts, except in drive and network paths: elsewhere some
 * disks tell it apart, and the host takes each folder in the disk's own spelling.
 */
export function commandWorkspaceKey(path: string): string {
  const slashed = path.trim().replaceAll("\\", "/");
  const unified = slashed.replace(/(?!^)\/+/g, "/").replace(/(?<=[^/:])\/$/, "");
  return /^(?:[a-z]:|\/\/)/i.test(unified) ? unified.toLowerCase() : unified;
}

export function sameWorkspacePath(left: string, right: string): boolean {
  return commandWorkspaceKey(left) === commandWorkspaceKey(right);
}

/** The last segment of a path; the path itself where it has none, such as "/". */
export function displayNameForPath(path: string): string {
  const trimmed = path.trim();
  return trimmed.split(/[\\/]/).findLast((segment) => segment !== "") ?? trimmed;
}

/** What each path is called beside the others: by its name, and by as many folders as tell it from its namesakes. */
export function distinctNames(paths: readonly string[]): Map<string, string> {
  const distinct = new Set(paths);
  const byName = Map.groupBy(distinct, (path) => displayNameForPath(path).toLowerCase());
  const namesakes = (path: string) => byName.get(displayNameForPath(path).toLowerCase())!;
  return new Map([...distinct].map((path) => [path, nameAmong(path, namesakes(path))]));
}

/** The same for one path, whose namesakes are known. */
export function nameAmong(path: string, namesakes: readonly string[]): string {
  const others = namesakes.filter((other) => other !== path);
  const end = (of: string, parts: number) => of.split(/[\\/]/).filter(Boolean).slice(-parts).join("/");
  let parts = others.length > 0 ? 2 : 1;
  while (parts < path.length && others.some((other) => end(other, parts) === end(path, parts))) parts += 1;
  return parts === 1 ? displayNameForPath(path) : end(path, parts);
}

/** True for the account's default workspace; while there is none, for no folder. */
export function isDefaultWorkspacePath(path: string, defaultWorkspacePath: string): boolean {
  return defaultWorkspacePath.trim() !== "" && sameWorkspacePath(path, defaultWorkspacePath);
}

/** The folder in which all of the paths lie, with its closing separator; empty when the paths share none. */
export function sharedFolder([first = "", ...others]: readonly string[]): string {
  const parentOf = (path: string) => path.replace(/[^\\/]*[\\/]?$/, "");
  let folder = parentOf(first);
  while (!others.every((path) => path.startsWith(folder) && path !== folder) && folder) folder = parentOf(folder);
  return folder;
}

/** Windows opens a device for such a name, whatever ending and folder it has. */
export const isDeviceName = (name: string): boolean => /^(?:con|prn|aux|nul|(?:com|lpt)[1-9¹²³]) *(?:\.|$)/i.test(name);

/** The name, or one beside it that Windows can store. */
export const withoutDeviceName = (name: string): string => (isDeviceName(name) ? `_${name}` : name);

/** A title as a name that Windows can store; empty if nothing is left of it. */
export const storableName = (title: string): string =>
  withoutDeviceName(title.replace(/[\p{Cc}<>:"/\\|?*]/gu, "_").replace(/[. ]+$/, ""));

/**
 * Any name that means the same file on every system. Chinese and blanks pass. Windows would store "a:b" inside a file "a",
 * and others under a name that its own programs can't open.
 */
export const isNameEverywhere = (name: string): boolean =>
  /^[^\p{Cc}<>:"/\\|?*]{1,255}$/u.test(name) && !/[. ]$/.test(name) && !isDeviceName(name);
