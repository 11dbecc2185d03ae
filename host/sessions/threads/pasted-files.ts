// What was pasted, or dropped without a path, lies in the system's temporary folder, which is emptied now and then.
import { readdirSync, rmSync } from "node:fs";
import { copyFile, mkdir } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { retainedOutputFolder } from "../../core/session-log/session-log-names.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { sessionEventRoot } from "../state/session-events.ts";

export const PASTED_PICTURES = "quenvara-clipboard";
export const UPLOADS = "quenvara-composer-upload";

/** The thread keeps a copy of each beside the outputs of its commands, which go when it is deleted. */
export function keepPastedFiles(
  host: CorvantaBackendHost,
  sessionId: string,
  attachments: readonly PromptAttachmentSnapshot[],
): Promise<PromptAttachmentSnapshot[]> {
  const folders = pastedFolders(host, sessionId);
  return Promise.all(
    attachments.map(async (attachment) => {
      const kept = folders.find(({ temporary }) => temporary === dirname(attachment.path))?.kept;
      if (!kept) return attachment;
      const path = join(kept, basename(attachment.path));
      try {
        await mkdir(kept, { recursive: true });
        await copyFile(attachment.path, path);
        return { ...attachment, path };
      } catch (error) {
        console.warn("A pasted file could not be kept with its thread:", error);
        return attachment;
      }
    }),
  );
}

/** Removes the originals of what the thread keeps. */
export function removePastedOriginals(host: CorvantaBackendHost, sessionId: string): void {
  for (const { temporary, kept } of pastedFolders(host, sessionId)) {
    for (const name of namesIn(kept)) rmSync(join(temporary, name), { force: true });
  }
}

function pastedFolders(host: CorvantaBackendHost, sessionId: string) {
  const root = host.options.desktop?.folders.temporary;
  if (!root) return [];
  const threadFolder = retainedOutputFolder(sessionEventRoot(host), sessionId);
  return [PASTED_PICTURES, UPLOADS].map((name) => ({ temporary: join(root, name), kept: join(threadFolder, name) }));
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    // Most threads keep nothing.
    return [];
  }
}
