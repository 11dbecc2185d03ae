import { randomUUID } from "node:crypto";
import { extname } from "node:path";
import { isText } from "../../../../shared/rules.ts";
import { LOCAL_VIDEO_PREFIX } from "../../../../shared/system/schemes.ts";
import { realPathOf, statsOf } from "../../../core/path-identity.ts";

export interface LocalVideoPreviewRegistry {
  /** Returns the address under which the page may play the file, the same for every path to it. */
  prepare(filePath: unknown): string;
  /** Returns the real path of the file behind an address, or null. */
  resolve(requestUrl: string): string | null;
}

/** An address holds only a random token, so that it leads to no other file than the one it was made for. */
export function createLocalVideoPreviewRegistry({
  createToken = randomUUID as () => string,
} = {}): LocalVideoPreviewRegistry {
  const paths = new Map<string, string>();
  const tokens = new Map<string, string>();
  return {
    prepare(filePath) {
      const path = isText(filePath) ? filePath.trim() : "";
      const realPath = path && statsOf(path)?.isFile() && realPathOf(path);
      if (!realPath) throw new Error("Local video preview file not found");
      // A link named "clip.mp4" may lead to any file.
      if (![path, realPath].every(isMp4)) throw new Error("Local video preview only supports MP4 files");
      const token = tokens.get(realPath) ?? createToken();
      tokens.set(realPath, token);
      paths.set(token, realPath);
      return LOCAL_VIDEO_PREFIX + token;
    },
    resolve(requestUrl) {
      try {
        const { protocol, host, pathname } = new URL(requestUrl);
        if (`${protocol}//${host}/` !== LOCAL_VIDEO_PREFIX) return null;
        return paths.get(decodeURIComponent(pathname.slice(1))) ?? null;
      } catch {
        // Not an address, or a broken escape in it.
        return null;
      }
    },
  };
}

export const isMp4 = (path: string): boolean => extname(path).toLowerCase() === ".mp4";
