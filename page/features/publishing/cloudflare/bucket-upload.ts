/*
 * Decides what an upload to a bucket asks for and carries it out, along with listing the buckets
 * and picking the files. runUploadR2 turns the form into a request, and followUpload puts the run
 * on the bench and records its outcome. followUpload gets the call as `ask`, so it doesn't depend
 * on how the run was begun. The user's decisions on public access live in bench.publicBuckets, by
 * bucket name.
 */
import { displayNameForPath } from "../../../../shared/paths.ts";
import { parentDirectoryOf } from "../../../../shared/publishing/publish-source.ts";
import type {
  R2UploadItem,
  R2UploadProgress,
  R2UploadRequest,
  R2UploadResponse,
} from "../../../../shared/publishing/runs.ts";
import { fieldValue } from "./configuration.ts";
import { type Ask, followRun, startRun } from "./run-progress.ts";
import { failure, type Run, type Workbench } from "./workbench.ts";

export const bucketNameOf = (bench: Workbench): string => fieldValue(bench, "bucket").trim();

/** Until the user decides, only a new bucket becomes public. The host knows best whether it is new. */
export function publicAccessOf(bench: Workbench): R2UploadRequest["enableDevUrl"] {
  const name = bucketNameOf(bench);
  // Three sources are asked, because the list of buckets may not have been read yet.
  const exists = bench.buckets?.includes(name) || [bench.config?.r2BucketName, bench.privateBucket].includes(name);
  // A decision for this very name comes first. With only "a" refused, a new bucket "b" gives
  // false; with "b" itself ticked it gives true.
  return bench.publicBuckets.get(name) ?? (exists || isPublicRefused(bench) ? false : "if-created");
}

/** A consent holds only for its own bucket; a refusal also when the name is typed or corrected afterwards. */
const isPublicRefused = ({ publicBuckets }: Workbench) => [...publicBuckets.values()].includes(false);

/** Files go in by their names alone. If two share one, they keep their folders, or one would replace the other. */
export function uploadItemsOf(paths: string[]): R2UploadItem[] {
  if (new Set(paths.map(displayNameForPath)).size === paths.length) return paths.map((localPath) => ({ localPath }));
  // The character after the folder must be a separator, or "/p/a" would seem to hold
  // "/p/ab/x.png".
  const holdsAll = (folder: string) =>
    paths.every((path) => path.startsWith(folder) && /[\\/]/.test(path[folder.length] ?? ""));
  let folder = parentDirectoryOf(paths[0] ?? "");
  // For "/p/a/x.png" and "/p/b/x.png" it starts at "/p/a", which fails for the second path, and
  // stops at "/p"; both items get the base "/p/".
  while (folder && !holdsAll(folder)) folder = parentDirectoryOf(folder);
  return paths.map((localPath) => ({ localPath, baseDir: `${folder}/` }));
}

export function runListR2Buckets(bench: Workbench): Promise<void> {
  return bench.run("list", "upload", "listFailed", async () => {
    bench.buckets = (await bench.page.api.cfListR2Buckets()).buckets;
    return null;
  });
}

export function runPickR2Uploads(bench: Workbench, mode: "files" | "folder"): Promise<void> {
  return bench.run("pick", "upload", "pickFailed", async () => {
    let kept: string[] = [];
    const paths = await bench.page.api.cfPickR2Uploads(mode, ({ withheld }) => {
      kept = withheld;
    });
    // A cancelled dialog leaves the earlier files and their note. If everything was withheld, the
    // files stay and only the note is replaced.
    if (paths.length > 0) bench.uploadPaths = paths;
    if (paths.length + kept.length > 0) bench.withheld = kept;
    return null;
  });
}

export async function runUploadR2(bench: Workbench): Promise<void> {
  // Waits first, because a resumed upload may already be running; the check after it then stops a
  // second one.
  await bench.resumed;
  if (bench.isUploading) return;
  const request = {
    bucketName: bucketNameOf(bench),
    createIfMissing: bench.createsBucket,
    enableDevUrl: publicAccessOf(bench),
    isPublicRefused: isPublicRefused(bench),
    keyPrefix: fieldValue(bench, "prefix").trim() || null,
    items: uploadItemsOf(bench.uploadPaths),
  };
  const upload = startRun<R2UploadProgress>({ stage: "bucket" });
  const bucket = { name: request.bucketName, accountId: bench.config?.accountId };
  await followUpload(bench, bucket, upload, (onProgress) => bench.page.api.cfUploadR2(request, onProgress));
}

export async function followUpload(
  bench: Workbench,
  bucket: { name: string; accountId: string | null | undefined },
  upload: Run<R2UploadProgress>,
  ask: Ask<R2UploadProgress, R2UploadResponse>,
): Promise<void> {
  bench.change({ upload, uploaded: null });
  bench.say("upload", null);
  await followRun(bench, "upload", upload, async (onProgress) => {
    try {
      bench.uploaded = await ask(onProgress);
      // The account may have changed during the upload, and there the same name can mean another
      // bucket, so the consent isn't recorded.
      const isSameAccount = bench.config?.accountId === bucket.accountId;
      if (bench.uploaded.devUrlBase && isSameAccount) bench.publicBuckets.set(bucket.name, true);
    } catch (error) {
      bench.say("upload", failure("uploadFailed", error));
    }
    return bench.uploaded?.failureCount === 0;
  });
}
