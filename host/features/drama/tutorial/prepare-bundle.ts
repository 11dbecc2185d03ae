/*
 * Turns a manifest into a whole, active bundle on disk. Files are gathered in a staging folder,
 * which is renamed to a bundle folder, read back with its hashes checked, and only then named as
 * active. A failure before that leaves the active record alone, so the older bundle can go on
 * serving. Runs for one manifest share a staging folder and so must not overlap.
 */
import { randomUUID } from "node:crypto";
import { lstat, mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { untilFree } from "../../../core/storage/until-free.ts";
import { sha256Of } from "../projects/identifiers.ts";
import {
  activateBundle,
  isFileOf,
  LEGACY_DIRECTORY,
  readActiveBundle,
  readBundle,
  type TutorialBundle,
  type TutorialMedia,
} from "./bundle.ts";
import { manifestKey, type TutorialManifest } from "./manifest.ts";

const DOWNLOAD_TIMEOUT_MS = 45_000;
const BROKEN = "教程素材校验失败，请重试";

/** Brings the manifest's files into the cache. While that fails, an older bundle goes on serving. */
export async function prepareBundle(
  root: string,
  manifest: TutorialManifest,
  legacyManifest: TutorialManifest,
  fetcher: typeof fetch,
): Promise<TutorialMedia> {
  await mkdir(root, { recursive: true });
  const key = manifestKey(manifest);
  let active = await readActiveBundle(root);
  let media = await readBundle(root, active);
  if (!media) {
    // The legacy folder counts only if its files match the legacy hashes. It is then recorded like
    // any other bundle.
    active = { schemaVersion: 1, directory: LEGACY_DIRECTORY, manifest: legacyManifest };
    media = await readBundle(root, active);
    if (media) await activateBundle(root, active);
  }
  if (media && active && manifestKey(active.manifest) === key) return media;

  try {
    const held = media?.files ?? {};
    return await download(root, manifest, join(root, `staging-${key}`), held, fetcher);
  } catch (error) {
    // Checked again, since its files may have changed during the download.
    const older = media && (await readBundle(root, active));
    if (older) return older;
    const reason = (error instanceof Error && error.message) || "下载失败";
    throw new Error(`教程暂时无法加载，可跳过教程直接创作，联网后重试（${reason}）`, { cause: error });
  }
}

async function download(
  root: string,
  manifest: TutorialManifest,
  staging: string,
  held: Record<string, string>,
  fetcher: typeof fetch,
): Promise<TutorialMedia> {
  // A failure is left to the next line. As `lstat` doesn't follow links, a link to a folder is
  // refused too.
  await mkdir(staging, { recursive: true }).catch(() => {});
  if (!(await lstat(staging)).isDirectory()) throw new Error("教程缓存路径无效");
  for (const [name, hash] of Object.entries(manifest.hashes)) {
    const target = join(staging, name);
    // Left by an attempt that broke off, and still right.
    if (await isFileOf(target, hash)) continue;
    const known = held[name] && (await readFile(held[name]).catch(() => null));
    // A file whose hash is the same in both manifests is copied from the older bundle, without a
    // request.
    const bytes = known && sha256Of(known) === hash ? known : await fetchFile(manifest.baseUrl + name, hash, fetcher);
    await writeWhole(target, bytes);
  }
  const bundle: TutorialBundle = { schemaVersion: 1, directory: `bundle-${randomUUID()}`, manifest };
  await untilFree(() => rename(staging, join(root, bundle.directory)));
  const media = await readBundle(root, bundle);
  if (!media) throw new Error(BROKEN);
  await activateBundle(root, bundle);
  return media;
}

async function fetchFile(address: string, hash: string, fetcher: typeof fetch): Promise<Uint8Array> {
  const response = await fetcher(address, { redirect: "error", signal: AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS) });
  if (!response.ok) throw new Error("教程素材暂时无法加载，请稍后重试");
  const bytes = new Uint8Array(await response.arrayBuffer());
  if (sha256Of(bytes) !== hash) throw new Error(BROKEN);
  return bytes;
}

async function writeWhole(target: string, bytes: Uint8Array): Promise<void> {
  // The final name appears only once the content is complete; a write that breaks off leaves none
  // under it.
  const part = `${target}.${randomUUID()}.part`;
  try {
    await writeFile(part, bytes, { flag: "wx" });
    await untilFree(() => rename(part, target));
  } finally {
    await rm(part, { force: true });
  }
}
