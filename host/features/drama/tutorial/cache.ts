/*
 * Serves the tutorial's media from one folder: the wanted manifest is validated, then its bundle
 * is prepared there. Preparations for a folder run one after another; a request for the bundle
 * under way shares its promise. When validation fails, the active bundle answers if it is whole.
 */
import { resolve } from "node:path";
import { builtInManifest } from "./built-in-media.ts";
import { readActiveBundle, readBundle, type TutorialMedia } from "./bundle.ts";
import { manifestKey, type TutorialManifest, validateManifest } from "./manifest.ts";
import { prepareBundle } from "./prepare-bundle.ts";

export interface TutorialCacheOptions {
  root: string;
  /** In place of the files that belong to this release. */
  manifest?: unknown;
  hashes?: unknown;
  fetcher?: typeof fetch;
}

interface Preparation {
  key: string;
  media: Promise<TutorialMedia>;
}

/** One at a time for each folder. */
const preparations = new Map<string, Preparation>();

export async function cacheDramaTutorialMedia(options: TutorialCacheOptions): Promise<TutorialMedia> {
  const root = resolve(options.root);
  const { hashes = builtInManifest.hashes, fetcher = fetch } = options;
  const underWay = preparations.get(root);
  let legacy: TutorialManifest;
  let manifest: TutorialManifest;
  try {
    legacy = validateManifest({ ...builtInManifest, hashes });
    manifest = validateManifest(options.manifest ?? legacy);
  } catch (error) {
    // The running preparation may still change the active record that is read next.
    await underWay?.media.catch(() => {});
    const media = await readBundle(root, await readActiveBundle(root));
    if (!media) throw error;
    return media;
  }

  const key = manifestKey(manifest);
  if (underWay?.key === key) return underWay.media;
  const prepare = () => prepareBundle(root, manifest, legacy, fetcher);
  // The next one starts after success and failure alike.
  const preparation = { key, media: underWay ? underWay.media.then(prepare, prepare) : prepare() };
  preparations.set(root, preparation);
  try {
    return await preparation.media;
  } finally {
    // By now a later request may have put its own preparation here, which must stay.
    if (preparations.get(root) === preparation) preparations.delete(root);
  }
}
