/*
 * Stores a set-up as a JSON file in a folder beside the host's storage file and points the shot to
 * it. The lookup, the format check and the size limit come before the first write, so a save they
 * refuse changes nothing. The shot is changed once its file is written, and only then is
 * persisting scheduled.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaDirectionSave } from "../../../../shared/drama/requests.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { sha256Of } from "../projects/identifiers.ts";
import { directedShot } from "./directed-shot.ts";

const MOST_BYTES = 5 * 1024 * 1024;

/** Keeps how the director desk was set up for a shot. Earlier set-ups stay on disk. */
export function savePromptCorvantaDramaDirection(
  host: CorvantaBackendHost,
  { projectId, shotId, document }: DramaDirectionSave,
): DramaProjectDocument {
  const { project, shot } = directedShot(host, projectId, shotId);
  if (!isDirection(document)) throw new Error("导演台工程格式不受支持");
  const text = JSON.stringify(document, null, 2);
  // Counts UTF-8 bytes of the indented text, which is what goes to disk, so a Chinese character
  // counts as three.
  if (Buffer.byteLength(text) > MOST_BYTES) throw new Error("导演台工程超过5MB");

  const folder = join(dirname(host.storageFile), "prompt-corvanta-directing");
  // Hashing gives a name of fixed length whatever characters the ids hold. It is the same at each
  // save of a shot, and the time tells the files apart.
  const name = sha256Of(`${projectId}|${shotId}`).slice(0, 24);
  const file = join(folder, `${name}-${Date.now()}.json`);
  mkdirSync(folder, { recursive: true });
  // "wx" fails where a file exists, so no earlier set-up is overwritten. A second save of the shot
  // in the same millisecond throws before the shot changes.
  writeFileSync(file, text, { flag: "wx" });
  shot.directorDocumentUri = file;
  host.schedulePersist();
  return project;
}

/** The rest of the document is the desk's own. */
function isDirection(document: unknown): boolean {
  if (!isRecord(document) || document.projectSchemaVersion !== 1 || !isText(document.projectFingerprint)) return false;
  const { project } = document;
  return isRecord(project) && project.version === 1 && Array.isArray(project.cameras);
}
