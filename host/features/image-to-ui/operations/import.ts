import { constants } from "node:fs";
import { lstat, open } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { ImageToUiDocument } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import { decodeText } from "../../../core/decode-text.ts";
import { ImageToUiError } from "../failure.ts";
import type { ImageToUiWorkspace } from "./workspace.ts";

export async function importHtml(workspace: ImageToUiWorkspace): Promise<ImageToUiDocument | null> {
  const path = await workspace.options.pickImport();
  if (path === null) return null;
  const ending = extname(path);
  if (!/^\.html?$/i.test(ending)) throw new ImageToUiError("invalid_request", "Only HTML files can be imported");
  const html = await readPage(path);
  workspace.requireEnabled();
  return workspace.store.importHtml(basename(path, ending).trim(), html);
}

async function readPage(path: string): Promise<string> {
  const { htmlBytes } = IMAGE_TO_UI_LIMITS;
  const tooLarge = () => new ImageToUiError("limit_exceeded", "The page is too large");
  const found = await lstat(path);
  if (!found.isFile()) throw new ImageToUiError("invalid_request", "Only regular files can be imported");
  if (found.size > htmlBytes) throw tooLarge();
  // Windows has no such flag. Elsewhere a link that has taken the file's place isn't followed.
  const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    // The file may still grow.
    const buffer = Buffer.alloc(htmlBytes + 1);
    let size = 0;
    for (;;) {
      const { bytesRead } = await file.read(buffer, size, buffer.length - size);
      size += bytesRead;
      if (size > htmlBytes) throw tooLarge();
      if (bytesRead === 0) return asUnicode(buffer.subarray(0, size));
    }
  } finally {
    await file.close();
  }
}

/** Many Chinese pages are in GBK. It is stored and exported as UTF-8, which the page then has to say as well. */
function asUnicode(bytes: Uint8Array): string {
  const decoded = decodeText(bytes);
  if (!decoded) throw new ImageToUiError("invalid_request", "Only HTML files can be imported");
  const { text, encoding } = decoded;
  return encoding === "utf-8" ? text : text.replace(/(<meta\b[^<>]*charset\s*=\s*["']?)[\w-]+/i, "$1utf-8");
}
