import { randomUUID } from "node:crypto";
import { copyFile, mkdir, realpath, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { isText } from "../../../../shared/rules.ts";
import { isInside } from "../../../core/path-identity.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { LOCAL_PATH_KEY } from "../catalog/catalog.ts";
import { FILE_LIMIT, replaceFilePaths } from "../connector/materialize.ts";
import { ensure } from "../errors.ts";
import { type Json, leavesOf, membersOf } from "../json.ts";
import { wecomDownloadPath } from "./read-download.ts";

const NOT_AUTHORIZED = "WECOM_FILE_NOT_AUTHORIZED";
const SECRET_SEGMENT = /[\\/](?:\.encryption_key|credentials(?:\.enc)?|lark-config|\.ssh|\.env(?:\.\w+)?)(?:[\\/]|$)/i;
/** The client itself refuses to send these. */
const KEY_FILE = /\.(?:pem|key)$/i;

/**
 * Copies each local file of a write and points the parameters at the copy, so that the client sends exactly the bytes
 * that were hashed. `files` has the digests by real path.
 */
export async function stageInputs(parameters: Json, staging: string, allowedPaths: readonly string[]) {
  const paths = leavesOf(parameters).filter(([key]) => LOCAL_PATH_KEY.test(key));
  ensure(
    paths.every(([key, path]) => key === "file_path" && isText(path)),
    NOT_AUTHORIZED,
  );
  const files: Record<string, string> = {};
  const staged = await replaceFilePaths(parameters, async (given, others) => {
    const path = await wecomDownloadPath(given).catch(() => null);
    ensure(
      path && !SECRET_SEGMENT.test(path) && !KEY_FILE.test(path) && (await isAllowed(path, allowedPaths)),
      NOT_AUTHORIZED,
    );
    const file = await stat(path);
    ensure(file.isFile() && file.size > 0 && file.size <= FILE_LIMIT, NOT_AUTHORIZED);
    // The recipient sees the copy's name, so the folder is what makes it unique.
    const folder = join(staging, randomUUID());
    const copy = join(folder, basename(path));
    await mkdir(folder, { mode: 0o700 });
    await copyFile(path, copy);
    const { sha256 } = await hashFile(copy);
    ensure((files[path] ?? sha256) === sha256, NOT_AUTHORIZED);
    files[path] = sha256;
    return { ...others, file_path: copy };
  });
  return { parameters: membersOf(staged), files };
}

async function isAllowed(path: string, allowedPaths: readonly string[]): Promise<boolean> {
  const allowed = await Promise.all(allowedPaths.map((entry) => realpath(entry).catch(() => null)));
  return allowed.some((entry) => entry !== null && (entry === path || isInside(path, entry)));
}
