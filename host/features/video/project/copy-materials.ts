/*
 * Copies material files into the project's `assets` folder and returns a record of role, path,
 * size and SHA-256 for each. `copyMaterials` takes them one after another, because the bytes
 * copied so far count toward the total limit of the next one. A source is opened once, and its
 * size, its digest and its copy all come from that one handle, so a file swapped in at the path
 * later can't mix in. A failure leaves finished or partial copies behind;
 * `writeVideoCorvantaProject` removes them with the whole project folder.
 */
import { createHash } from "node:crypto";
import type { BigIntStats } from "node:fs";
import { constants, type FileHandle, lstat, open, realpath } from "node:fs/promises";
import { extname, isAbsolute, join, relative } from "node:path";
import { assetAlias, hasAssetExtension } from "../../../../shared/video/asset-names.ts";
import { MAX_ASSET_BYTES, MAX_TOTAL_ASSET_BYTES } from "../../../../shared/video/limits.ts";
import { assertNoSymbolicLinks } from "../files/link-free-path.ts";
import type { AssetAlias } from "../scene/scene-records.ts";

export interface Material {
  sourcePath: string;
  role: string;
}

export interface ProjectAsset {
  role: string;
  relativePath: string;
  bytes: number;
  sha256: string;
}

const THROUGH_LINK = "Video Corvanta material path contains a symlink";

/** How the scene and the project name the material at `index`. */
export function materialAlias({ role, sourcePath }: Material, index: number): AssetAlias {
  const alias = assetAlias(index, role);
  // Lowering the extension turns `Logo.PNG` with role `logo` at index 0 into `asset-001-logo.png`.
  return { alias, targetName: alias + extname(sourcePath).toLowerCase() };
}

export async function copyMaterials(
  materials: readonly Material[],
  assetNames: readonly string[],
  projectRoot: string,
): Promise<ProjectAsset[]> {
  const assets: ProjectAsset[] = [];
  let existingBytes = 0;
  for (const [index, material] of materials.entries()) {
    if (!isAbsolute(material?.sourcePath ?? "")) throw new Error("Video Corvanta material path must be absolute");
    const { targetName } = materialAlias(material, index);
    if (!hasAssetExtension(targetName)) throw new Error("Video Corvanta material extension is not allowed");
    // A missing declared name gives `undefined` here and is refused like a wrong one.
    if (assetNames[index]?.toLowerCase() !== targetName) {
      throw new Error("Video Corvanta material name does not match declared asset");
    }

    const relativePath = `assets/${targetName}`;
    const { handle, size } = await openPlainMaterial(material.sourcePath);
    try {
      // Checked before the destination exists, so a file too large from the start costs no
      // copying.
      assertSize(size, existingBytes);
      const copy = await copyMaterialHandle(handle, join(projectRoot, relativePath), existingBytes);
      // A file that shrank or grew within the bounds during the copy is caught here.
      if (copy.bytes !== size) throw new Error("Video Corvanta material copy size mismatch");
      assets.push({ role: material.role.trim(), relativePath, ...copy });
      existingBytes += size;
    } finally {
      await handle.close();
    }
  }
  return assets;
}

function assertSize(bytes: number, existingBytes: number): void {
  if (bytes < 1 || bytes > MAX_ASSET_BYTES || existingBytes + bytes > MAX_TOTAL_ASSET_BYTES) {
    throw new Error("Video Corvanta material size is out of bounds");
  }
}

async function openPlainMaterial(path: string): Promise<{ handle: FileHandle; size: number }> {
  await assertNoSymbolicLinks(path, THROUGH_LINK);
  const before = await lstat(path, { bigint: true });
  if (!before.isFile()) throw new Error("Video Corvanta material must be a file");
  // Big integers keep device and inode numbers exact; plain numbers round above 2^53.
  const isSameFile = (stats: BigIntStats) => stats.isFile() && stats.dev === before.dev && stats.ino === before.ino;

  // Without O_NONBLOCK, a pipe put in the file's place would hold the open for ever.
  const handle = await open(path, constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK);
  try {
    const opened = await handle.stat({ bigint: true });
    // The first test catches a swap between `lstat` and `open`, the second one made just after the
    // open.
    if (!isSameFile(opened) || !isSameFile(await lstat(path, { bigint: true }))) {
      throw new Error("Video Corvanta material changed while opening");
    }
    // `O_NOFOLLOW` refuses a link only in the last component; the real path also shows links in
    // the folders above.
    if (relative(await realpath(path), path) !== "") throw new Error(THROUGH_LINK);
    return { handle, size: Number(opened.size) };
  } catch (error) {
    // Closed here only on failure; on success the caller owns the handle.
    await handle.close();
    throw error;
  }
}

/** The bounds are checked on the way too, since the file may grow. */
async function copyMaterialHandle(source: FileHandle, destination: string, existingBytes: number) {
  const hash = createHash("sha256");
  const copy = await open(destination, "wx", 0o600);
  let bytes = 0;
  try {
    // `autoClose: false` leaves closing the source to `copyMaterials`.
    for await (const chunk of source.createReadStream({ autoClose: false })) {
      bytes += chunk.length;
      assertSize(bytes, existingBytes);
      hash.update(chunk);
      await copy.appendFile(chunk);
    }
  } finally {
    await copy.close();
  }
  return { bytes, sha256: hash.digest("hex") };
}
