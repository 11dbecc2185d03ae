// The evidence files wait on disk for the project's approval: they are too heavy for it, and must survive a restart.
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { ProjectContents } from "../pack/evidence-documents.ts";

export interface StagedEvidence {
  documents: ProjectContents;
  /** As Base64. */
  binaries: ProjectContents;
}

const ENCODINGS = { documents: "utf8", binaries: "base64" } as const;
const KINDS = Object.keys(ENCODINGS) as (keyof StagedEvidence)[];
const ABANDONED_AFTER_MS = 24 * 60 * 60 * 1000;

const stagingRoot = (host: CorvantaBackendHost) =>
  host.options.storageLayout?.pluginStagingRoot("website-cloner") ?? join(host.storageRoot, "website-cloner");

const folderOf = (host: CorvantaBackendHost, approvalId: string) =>
  join(stagingRoot(host), approvalId.replace(/[^\w-]/g, "-"));

export async function stageEvidence(
  host: CorvantaBackendHost,
  approvalId: string,
  evidence: StagedEvidence,
): Promise<void> {
  for (const kind of KINDS) {
    await mkdir(join(folderOf(host, approvalId), kind), { recursive: true });
    for (const [path, content] of evidence[kind]) {
      const file = join(folderOf(host, approvalId), kind, path);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, content, ENCODINGS[kind]);
    }
  }
  await removeAbandoned(host);
}

/** Null if it is gone. */
export async function readStagedEvidence(
  host: CorvantaBackendHost,
  approvalId: string,
): Promise<StagedEvidence | null> {
  const evidence: StagedEvidence = { documents: new Map(), binaries: new Map() };
  for (const kind of KINDS) {
    const folder = join(folderOf(host, approvalId), kind);
    const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => null);
    if (!entries) return null;
    for (const { parentPath, name } of entries.filter((entry) => entry.isFile() && entry.name !== ".DS_Store")) {
      const file = join(parentPath, name);
      evidence[kind].set(relative(folder, file).replaceAll("\\", "/"), await readFile(file, ENCODINGS[kind]));
    }
  }
  return evidence;
}

/** Never fails: what stays behind is removed as abandoned. */
export function discardStagedEvidence(host: CorvantaBackendHost, approvalId: string): Promise<void> {
  return rm(folderOf(host, approvalId), { recursive: true, force: true }).catch(() => {});
}

/** A crash or a deleted thread leaves its evidence. */
async function removeAbandoned(host: CorvantaBackendHost): Promise<void> {
  const waiting = new Set([...host.pendingApprovalBySession.values()].map(({ id }) => folderOf(host, id)));
  for (const name of await readdir(stagingRoot(host))) {
    const folder = folderOf(host, name);
    const changedAt = (await stat(folder).catch(() => null))?.mtimeMs ?? Date.now();
    if (!waiting.has(folder) && Date.now() - changedAt > ABANDONED_AFTER_MS) await discardStagedEvidence(host, name);
  }
}
