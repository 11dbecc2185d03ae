import { posix } from "node:path";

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

export function buildR2ObjectKey(localPath: string, baseDir?: string | null, keyPrefix?: string | null): string {
  const path = withSlashes(localPath);
  const base = baseDir && withSlashes(baseDir).replace(/\/?$/, "/");
  const relative = base && path.startsWith(base) ? path.slice(base.length) : posix.basename(path);
  const cleaned = [...relative].filter((letter) => letter >= " " && !'<>:"|?*'.includes(letter)).join("");
  // From the root, so that no ".." is left: the key becomes part of the API's address.
  return posix.join("/", withSlashes(keyPrefix ?? ""), cleaned).slice(1) || ".";
}
