import { posix } from "node:path";
import type { R2UploadRequest } from "../../../../shared/publishing/runs.ts";

const contentTypes = new Map(
  Object.entries({
    png: "image/png",
    jpg: "image/jpeg",
    jpeg: "image/jpeg",
    webp: "image/webp",
    gif: "image/gif",
    svg: "image/svg+xml",
    json: "application/json",
    wasm: "application/wasm",
    html: "text/html",
    htm: "text/html",
    css: "text/css",
    js: "application/javascript",
    txt: "text/plain",
    ply: "text/plain",
    glb: "model/gltf-binary",
    gltf: "model/gltf+json",
    mp4: "video/mp4",
    webm: "video/webm",
    wav: "audio/wav",
    mp3: "audio/mpeg",
  }),
);

export function mimeTypeForPath(path: string): string {
  return contentTypes.get(/\.([^.]*)$/.exec(path)?.[1]?.toLowerCase() ?? "") ?? "application/octet-stream";
}

const withSlashes = (path: string) => path.replaceAll("\\", "/");

/** Keys leave these out, since some systems can't store them in a file's name. */
const AWKWARD_LETTERS = '<>:"|?*';

/** One key for each file. Files whose names differ only in awkward letters keep them, or one would replace the other. */
export function buildR2ObjectKeys(items: R2UploadRequest["items"], keyPrefix: string | null): string[] {
  const keys = items.map(({ localPath, baseDir }) => buildR2ObjectKey(localPath, baseDir, keyPrefix));
  const sharing = Map.groupBy(keys, (key) => key);
  return items.map(({ localPath, baseDir }, index) => {
    const key = keys[index]!;
    return sharing.get(key)!.length === 1 ? key : buildR2ObjectKey(localPath, baseDir, keyPrefix, "");
  });
}

export function buildR2ObjectKey(
  localPath: string,
  baseDir?: string | null,
  keyPrefix?: string | null,
  leftOut = AWKWARD_LETTERS,
): string {
  const path = withSlashes(localPath);
  const base = baseDir && withSlashes(baseDir).replace(/\/?$/, "/");
  const relative = base && path.startsWith(base) ? path.slice(base.length) : posix.basename(path);
  const cleaned = [...relative].filter((letter) => letter >= " " && !leftOut.includes(letter)).join("");
  // From the root, so that no ".." is left: the key becomes part of the API's address.
  return posix.join("/", withSlashes(keyPrefix ?? ""), cleaned).slice(1) || ".";
}
