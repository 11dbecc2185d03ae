/*
 * Uploads files to an R2 bucket, lists the buckets, and gathers the paths that the user picks for
 * an upload. An upload runs inside `whilePublishing` and keeps a note of itself on the host while
 * it lasts, so that a later upload to the same bucket can take up what an unfinished one recorded.
 * Picking is a separate step that returns plain paths; the screening of a folder's files happens
 * there and not again in `uploadR2Objects`.
 */
import { readdir, stat } from "node:fs/promises";
import { join, relative } from "node:path";
import type {
  R2UploadProgress,
  R2UploadRequest,
  R2UploadResponse,
  R2Withheld,
} from "../../../../shared/publishing/runs.ts";
import { isSecretPath, secretIn } from "../../../core/storage/secret-files.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { desktopOf } from "../../../host-desktop.ts";
import { askAboutKeys } from "../ask-about-keys.ts";
import { pickerTexts } from "../picker-texts.ts";
import { whilePublishing } from "../runs.ts";
import { ownFolders } from "../site/own-folders.ts";
import { noteRun } from "../unfinished/run-notes.ts";
import { parseR2BucketList } from "../wrangler/read-output.ts";
import { readWranglerStatus } from "../wrangler/read-status.ts";
import { complaintOf, WRANGLER_STATUS_TIMEOUT_MS } from "../wrangler/run-command.ts";
import { runWranglerCommand } from "../wrangler/run-wrangler.ts";
import { askToReplace } from "./ask-to-replace.ts";
import { requireR2Runtime, uploadToBucket } from "./upload.ts";

export function uploadR2Objects(
  host: CorvantaBackendHost,
  request: R2UploadRequest,
  onProgress?: (progress: R2UploadProgress) => void,
): Promise<R2UploadResponse> {
  return whilePublishing(host, "upload", async (signal) => {
    const wrangler = await host.resolveWranglerRuntimeForUse(signal);
    const status = await readWranglerStatus(wrangler);
    signal.throwIfAborted();
    host.updateCloudflareConfig(status);
    const { bucketName, items } = request;
    const { accountId } = host.cloudflareConfig;
    // An unfinished run without an account counts as one of the present account. If none matches,
    // the empty array leaves both names undefined, and the note begins without an earlier id.
    const [id, earlier] =
      [...host.unfinishedRuns].find(
        ([, run]) => run.kind === "upload" && run.name === bucketName && (run.accountId ?? accountId) === accountId,
      ) ?? [];
    // Another account may have a private bucket of that name, and the user may want this one private by now.
    const publicAccess = earlier?.accountId && request.enableDevUrl ? earlier.publicAccess : undefined;
    const note = noteRun(host, { kind: "upload", name: bucketName, count: items.length, accountId, publicAccess }, id);
    // The page shows what became of each file, or why it broke off.
    const response = await uploadToBucket(
      requireR2Runtime(wrangler, host.preferences.language),
      request,
      {
        language: host.preferences.language,
        publicAccess,
        // Noted as soon as it is reported, so the note has it even if the upload breaks off later.
        notePublicAccess: (publicAccess) => note.add({ publicAccess }),
        mayReplace: (key) => askToReplace(host, key, signal),
      },
      onProgress,
    ).finally(note.end);
    // Reached only when the upload resolves; one that throws leaves the remembered bucket as it
    // was.
    host.updateCloudflareConfig({ r2BucketName: request.bucketName });
    return response;
  });
}

export async function listR2Buckets(host: CorvantaBackendHost): Promise<{ buckets: string[] }> {
  const wrangler = requireR2Runtime(await host.resolveWranglerRuntimeForUse(), host.preferences.language);
  // No signal is passed, so the timeout is what bounds this call.
  const list = await runWranglerCommand(wrangler, ["r2", "bucket", "list"], { timeoutMs: WRANGLER_STATUS_TIMEOUT_MS });
  if (list.code !== 0) throw new Error(complaintOf(list).trim());
  return { buckets: parseR2BucketList(list.stdout) };
}

/**
 * A chosen path that can't be read completely contributes nothing. A folder brings neither secrets nor guarded files,
 * since a new bucket is public; such a file goes only when the user picks it by itself, or says so of what may hold a key.
 */
export async function pickR2Uploads(
  host: CorvantaBackendHost,
  mode: "files" | "folder",
  onWithheld: (told: R2Withheld) => void = () => {},
): Promise<string[]> {
  const desktop = desktopOf(host);
  const { language } = host.preferences;
  // `flat` evens out both outcomes: a chosen folder becomes a list of one path, and a null becomes
  // an empty list.
  const chosen =
    mode === "folder"
      ? [(await desktop.chooseFolder(pickerTexts.uploadFolder[language])) ?? []].flat()
      : await desktop.chooseFiles({ ...pickerTexts.uploadFiles[language], several: true });
  async function filesAt(path: string): Promise<string[]> {
    const kind = await stat(path);
    // A file picked by itself returns here, before any screening. What is neither a file nor a
    // folder, such as a pipe, adds nothing.
    if (!kind.isDirectory()) return kind.isFile() ? [path] : [];
    const isReadable = (file: string) =>
      !isSecretPath(relative(path, file)) && !host.findProjectFile(path, file, Infinity).refusal;
    // A file refused by its path or by the host's rules is marked like one with a private key,
    // without its content being searched.
    const files = await mapInSlices(await filesIn(path), async (file) => ({
      file,
      name: relative(path, file),
      secret: isReadable(file) ? await secretIn(file) : "private-key",
    }));
    const doubtful = files.filter(({ secret }) => secret === "access-key").map(({ name }) => name);
    // One question covers all doubtful files of a folder, and none is asked if there are none.
    const bringsDoubtful = doubtful.length > 0 && (await askAboutKeys(host, doubtful));
    // Consent covers only "access-key"; a file marked "private-key" stays behind whatever the user
    // answers.
    const goes = ({ secret }: (typeof files)[number]) => !secret || (secret === "access-key" && bringsDoubtful);
    // Called for each folder that gets this far, even with an empty list.
    onWithheld({ withheld: files.filter((one) => !goes(one)).map(({ name }) => name) });
    return files.filter(goes).map(({ file }) => file);
  }
  // Each path catches its own failure, so one unreadable folder doesn't cost the user the other
  // choices.
  return (await Promise.all(chosen.map((path) => filesAt(path).catch(() => [])))).flat();
}

/** Links inside a folder are skipped. */
async function filesIn(folder: string): Promise<string[]> {
  const files = [];
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    // The recursion applies this at every depth, not just at the top of the chosen folder.
    if (entry.name === ".git" || ownFolders.has(entry.name)) continue;
    const path = join(folder, entry.name);
    if (entry.isDirectory()) files.push(await filesIn(path));
    else if (entry.isFile()) files.push(path);
  }
  // One level is enough, because each nested call has already flattened its own list.
  return files.flat();
}
