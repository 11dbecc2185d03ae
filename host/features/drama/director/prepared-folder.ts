/*
 * Picks the first folder that holds a whole desk and resolves single files in it. A folder is
 * whole when its index.html names at least one script, and each script and link address found
 * there leads to a file with content inside the folder. The server resolves its requests with the
 * same runtimeFile, so search and serving agree on what lies inside.
 */
import { readFile, realpath, stat } from "node:fs/promises";
import { isAbsolute, relative, resolve, sep } from "node:path";

/** The first folder in which a whole desk was put. */
export async function findPreparedRoot(candidates: readonly string[]): Promise<string> {
  for (const candidate of candidates) {
    // A blank entry stays an empty string and is passed over without a look at the disk.
    const root = candidate.trim() && (await preparedRoot(candidate));
    if (root) return root;
  }
  throw new Error("导演台组件尚未准备好，请准备本地导演台资源后重试");
}

async function preparedRoot(candidate: string): Promise<string | null> {
  try {
    const root = await realpath(candidate);
    const page = await readFile(await runtimeFile(root, "index.html"), "utf8");
    const scripts = addressesIn(page, /<script\b[^>]*?\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)')/gi);
    // The address must end in .js or .mjs, so "desk.js?v=1" rules the folder out. Links are not
    // held to an ending.
    if (scripts.length === 0 || !scripts.every((address) => /\.m?js$/.test(address))) return null;
    const links = addressesIn(page, /<link\b[^>]*?\shref\s*=\s*(?:"([^"]*)"|'([^']*)')/gi);
    for (const address of [...scripts, ...links]) {
      if (/^(?:\w+:|\/\/)/.test(address)) return null;
      // "/desk.js" means the root of the server, which is this folder. With its slash, resolve
      // would take it for an absolute path on the disk.
      const { size } = await stat(await runtimeFile(root, address.replace(/^\//, "")));
      if (size === 0) return null;
    }
    return root;
  } catch {
    // Any failure, such as a folder that is not there, rules out this candidate alone, and the
    // search goes on.
    return null;
  }
}

const addressesIn = (page: string, tags: RegExp) =>
  [...page.matchAll(tags)].map(([, doubleQuoted, singleQuoted]) => doubleQuoted ?? singleQuoted ?? "");

/** The real path of a file that lies inside the folder, whatever links lead there. */
export async function runtimeFile(root: string, path: string): Promise<string> {
  // A path that cannot be resolved falls back to the root, whose relative path is empty, so it
  // fails below like one that lies outside.
  const file = await realpath(resolve(root, path)).catch(() => root);
  const inside = relative(await realpath(root), file);
  const isOutside = inside === "" || inside === ".." || inside.startsWith(`..${sep}`) || isAbsolute(inside);
  if (isOutside || !(await stat(file)).isFile()) throw new Error("invalid runtime resource");
  return file;
}
