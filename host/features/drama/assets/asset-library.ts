// The user's assets in numbered revisions. A revision and its file never change once they are written.
import { constants, copyFileSync, existsSync, mkdirSync } from "node:fs";
import { extname, isAbsolute, join, resolve } from "node:path";
import type {
  DramaAssetBible,
  NewDramaAsset,
  PromptCorvantaAsset,
  VisualAssetSource,
} from "../../../../shared/drama/asset-records.ts";
import { commandWorkspaceKey } from "../../../../shared/paths.ts";
import { isNonBlank, isOneOf } from "../../../../shared/rules.ts";
import { statsOf } from "../../../core/path-identity.ts";
import { isDramaAssetKind, parseDramaAssetBible } from "../document/asset-revision.ts";
import { isFileSafeId, sha256Of } from "../projects/identifiers.ts";
import { hasSameContent } from "./same-content.ts";

type ImageResult = Extract<VisualAssetSource, { kind: "prompt-image-result" }>;

export interface AssetLibraryOptions {
  initial?: readonly PromptCorvantaAsset[];
  /** Without it, revisions name the given files themselves. */
  assetStorageRoot?: string;
  /** Gets the whole new list. */
  persist?(records: PromptCorvantaAsset[]): void;
}

/**
 * Deleted records are invisible through all four methods: they can't be listed, fetched or
 * revised, and an image that matches one isn't reused.
 */
export interface AssetLibrary {
  create(asset: NewDramaAsset): PromptCorvantaAsset;
  revise(id: string, bible: DramaAssetBible): PromptCorvantaAsset;
  list(kind?: string): PromptCorvantaAsset[];
  get(id: string): PromptCorvantaAsset | undefined;
}

const isAssetType = isOneOf([
  ...["image/png", "image/jpeg", "image/webp", "image/gif"],
  ...["video/mp4", "video/quicktime"],
]);

/** What no file name may hold on one of the platforms. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for.
const FORBIDDEN = /[<>:"/\\|?*\u0000-\u001f]/;

export function createPromptCorvantaAssetLibrary(options: AssetLibraryOptions = {}): AssetLibrary {
  const { initial = [], assetStorageRoot, persist } = options;
  // Two records with one id stop the library from opening, since a lookup by id could then return
  // only the first.
  let records = withUniqueRevisions([...initial]);
  const live = () => records.filter(({ libraryDeletedAt }) => !libraryDeletedAt);

  function add(record: PromptCorvantaAsset): PromptCorvantaAsset {
    // A new array is made each time, so a list that was handed to persist earlier doesn't grow
    // afterwards.
    records = [...records, record];
    persist?.(records);
    return record;
  }

  function store(path: string, assetId: string): Pick<PromptCorvantaAsset, "id" | "revision" | "uri"> {
    // Counts over all records and not just the live ones, so a deleted revision's id is never
    // given out again.
    const next = nextRevision(assetId, records);
    const { revision, uri } = assetStorageRoot
      ? copyIntoStorage(path, assetId, next, assetStorageRoot)
      : { revision: next, uri: resolve(path) };
    // The id uses the number that was really stored, which can be higher than the one asked for
    // when files were in the way.
    return { id: `${assetId}@${revision}`, revision, uri };
  }

  return {
    create(input) {
      const source = input.source?.kind === "prompt-image-result" ? checkImageResult(input.source, input.uri) : null;
      const shown = source && live().find((record) => record.kind === input.kind && isSameImage(record.source, source));
      // The existing record is returned unchanged, so a new name, bible or roles in the input have
      // no effect on a picture that is already there.
      if (shown) return shown;

      // The id of an image follows from its kind and path. If its earlier record was deleted, the
      // picture gets the next number of the same asset.
      const assetId = source ? imageAssetId(input.kind, source) : normalizedAssetId(input.assetId);
      const bible = input.bible && parseDramaAssetBible(input.bible);
      // The bible and the input are checked before anything is stored, so a refused asset leaves
      // no file behind.
      checkNewAsset({ ...input, assetId });
      const { id, revision, uri } = store(input.uri, assetId);
      return add({
        id,
        assetId,
        revision,
        kind: input.kind,
        name: input.name,
        uri,
        mimeType: input.mimeType,
        createdAt: new Date().toISOString(),
        ...(input.roles && { roles: [...input.roles] }),
        ...(input.source && { source: source ?? { ...input.source } }),
        ...(bible && { bible }),
      });
    },

    revise(id, bible) {
      const revised = live().find((record) => record.id === id);
      if (!revised) throw new Error("素材不存在或已从素材库删除");
      const parsed = parseDramaAssetBible(bible);
      // The new revision gets its own copy of the revised one's file. Its number follows the
      // highest of the asset: revising "hero@1" when "hero@3" exists gives "hero@4".
      const stored = store(revised.uri, revised.assetId);
      return add({ ...revised, ...stored, createdAt: new Date().toISOString(), bible: parsed });
    },

    // Without a kind, or with an empty one, all live records are returned.
    list: (kind) => live().filter((record) => !kind || record.kind === kind),
    get: (id) => live().find((record) => record.id === id),
  };
}

/** Deleted revisions keep their numbers. */
export const nextRevision = (assetId: string, records: readonly { assetId: string; revision: number }[]): number =>
  1 +
  records.reduce((highest, record) => (record.assetId === assetId ? Math.max(highest, record.revision) : highest), 0);

/**
 * No file of a revision is ever written over. One whose revision was lost in a crash serves its own content again, and
 * costs any other content only the number.
 */
function copyIntoStorage(sourcePath: string, assetId: string, firstRevision: number, storageRoot: string) {
  // Keeps only lower-case letters, digits and the dot, so ".PNG" becomes ".png". A file without an
  // extension is stored without one.
  const extension = extname(sourcePath)
    .toLowerCase()
    .replace(/[^a-z0-9.]/g, "");
  mkdirSync(storageRoot, { recursive: true });
  for (let revision = firstRevision; ; revision++) {
    const uri = resolve(join(storageRoot, `${assetId}@${revision}${extension}`));
    // COPYFILE_EXCL makes the copy fail if the file has appeared since the check, so it isn't
    // overwritten even then. COPYFILE_FICLONE shares the data blocks where the file system can,
    // and otherwise makes a plain copy.
    if (!existsSync(uri)) copyFileSync(sourcePath, uri, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    else if (!hasSameContent(sourcePath, uri)) continue;
    return { revision, uri };
  }
}

export function normalizedAssetId(given: string): string {
  if (!isNonBlank(given)) throw new Error("素材名称不能为空");
  // A name that can't serve in a file name is replaced by part of its hash. The same name gives
  // the same id each time, so its revisions stay together, and blanks around it make no difference
  // to the hash.
  return isFileSafeId(given) ? given : `asset-${sha256Of(given.trim()).slice(0, 24)}`;
}

function withUniqueRevisions(records: PromptCorvantaAsset[]): PromptCorvantaAsset[] {
  const seen = new Set<string>();
  for (const { id } of records) {
    if (seen.has(id)) throw new Error(`Duplicate asset revision identity: ${id}`);
    seen.add(id);
  }
  return records;
}

function checkNewAsset({ assetId, kind, uri, mimeType }: NewDramaAsset): void {
  // The id becomes part of a file name under the storage root, so separators and the two dot names
  // must not get through.
  if (assetId === "." || assetId === ".." || FORBIDDEN.test(assetId)) throw new Error("Invalid assetId");
  if (!isDramaAssetKind(kind)) throw new Error("Invalid asset kind");
  if (!isAbsolute(uri)) throw new Error("Asset file path must be absolute");
  if (!isAssetType(mimeType)) throw new Error("Unsupported MIME type");
  // Comes last because it is the only check that has to look at the disk.
  if (!statsOf(uri)?.isFile()) throw new Error("Asset file does not exist");
}

/** One picture is one asset of its kind, however often the user adds it. */
function checkImageResult(source: ImageResult, uri: string): ImageResult {
  if (!isAbsolute(source.path)) throw new Error("Image source path must be absolute");
  if (!isAbsolute(uri)) throw new Error("Asset file path must be absolute");
  const path = resolve(source.path);
  // The source path decides which asset a picture belongs to, while the other path names the file
  // that is copied. If they differed, the asset would show another picture than the one it is
  // identified by.
  if (imageKey(path) !== imageKey(uri)) throw new Error("Image source path must match the asset file path");
  return { ...source, path };
}

/**
 * Resolved first, so "/a/./b.png" and "/a/b.png" give the same key.
 */
const imageKey = (path: string) => commandWorkspaceKey(resolve(path));

const isSameImage = (source: VisualAssetSource | undefined, { path }: ImageResult) =>
  source?.kind === "prompt-image-result" && imageKey(source.path) === imageKey(path);

/**
 * The zero character can't occur in a path, so kind and path can't run together into the text of
 * another pair.
 */
const imageAssetId = (kind: string, { path }: ImageResult) =>
  `prompt-image-${sha256Of(`${kind}\0${imageKey(path)}`).slice(0, 24)}`;
