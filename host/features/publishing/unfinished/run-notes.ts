// What a publishing run touches is noted in a file until its outcome is known. After a kill the next start puts the user's
// files in order by it, and the user hears of the run.
import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** What a build leaves in its project when it is killed. */
const BuildTraces = z.object({
  /** Only where it outlives a killed application. */
  builder: z.object({ pid: z.number(), startedAt: z.number() }).optional(),
  /** The "node_modules" that the build is the first to fill. */
  installing: z.string().optional(),
  /** The files of the build before lie in `kept`. Once the new build is done, only the user's own are wanted back. */
  lastBuild: z
    .object({
      folder: z.string(),
      kept: z.string(),
      /** By name, where each link of the folder has led; "." is the folder itself. */
      links: z.record(z.string(), z.string()).optional(),
      isReplaced: z.boolean(),
      /** Also the pages and scripts that the build has changed are wanted back. */
      isUndone: z.boolean().optional(),
    })
    .optional(),
  /** Is only to be removed. */
  siteCopy: z.string().optional(),
});
export type BuildTraces = z.infer<typeof BuildTraces>;

const NotedRun = BuildTraces.extend({
  kind: z.enum(["deploy", "upload", "page"]),
  /** Of the source, the bucket or the page. */
  name: z.string(),
  source: z.custom<CloudflarePublishSource>(isRecord).optional(),
  projectName: z.string().optional(),
  accountId: z.string().nullish(),
  /** Cloudflare was asked to make the project. */
  mayBePublic: z.boolean().optional(),
  /** Of a bucket that the run has made: it is to become public, or it was made so and may have been closed since. */
  publicAccess: z.enum(["wanted", "given"]).optional(),
  /** Of the uploaded files. */
  count: z.number().optional(),
  workingFolder: z.string().optional(),
  /** The user needs to hear no more of it, and only what couldn't be put back yet is left to do. */
  isForgotten: z.boolean().optional(),
  /** Source files of the user that the run has changed for a trial, in base64; null for one that it made. */
  changedFiles: z.array(z.object({ path: z.string(), original: z.string().nullable(), digest: z.string() })).optional(),
});
export type NotedRun = z.infer<typeof NotedRun>;

export interface RunNote {
  /** Lies in the application's own data, for what a run may have to put back. */
  folder: string;
  add(changes: Partial<NotedRun>): void;
  /** The outcome is known, or nothing has happened that the user would have to know of. */
  end(): void;
  /** Keeps it for the user to decide if Cloudflare was asked for anything. */
  leave(): void;
}

const folderOf = ({ storageRoot }: CorvantaBackendHost) => join(storageRoot, "publishing-runs");
const fileOf = (host: CorvantaBackendHost, id: string) => join(folderOf(host), `${id}.json`);

/** It may take the place of an unfinished run. */
export function noteRun(host: CorvantaBackendHost, first: NotedRun, unfinishedId?: string): RunNote {
  const id = randomUUID();
  let run = first;
  const add = (changes: Partial<NotedRun>) => {
    run = { ...run, ...changes };
    saveRun(host, id, run);
  };
  add({});
  if (unfinishedId) forgetRun(host, unfinishedId);
  const end = () => forgetRun(host, id, { ...run, changedFiles: undefined });
  return {
    folder: folderOf(host),
    add,
    end,
    leave: () => void (run.mayBePublic ? host.unfinishedRuns.set(id, run) : end()),
  };
}

export function saveRun(host: CorvantaBackendHost, id: string, run: NotedRun): void {
  mkdirSync(folderOf(host), { recursive: true });
  writeFileAtomicSync(fileOf(host, id), JSON.stringify(run), { mode: 0o600 });
}

/** What it couldn't put back yet is left for the next start. */
export function forgetRun(host: CorvantaBackendHost, id: string, run = host.unfinishedRuns.get(id)): void {
  host.unfinishedRuns.delete(id);
  if (run?.lastBuild || run?.changedFiles || run?.installing) saveRun(host, id, { ...run, isForgotten: true });
  else rmSync(fileOf(host, id), { force: true });
}

/** Those that the last run of the application has left. */
export function readNotedRuns(host: CorvantaBackendHost): [id: string, run: NotedRun][] {
  let names: string[] = [];
  try {
    names = readdirSync(folderOf(host)).filter((name) => name.endsWith(".json"));
  } catch {
    // Nothing was ever published.
  }
  return names.flatMap((name) => {
    try {
      return [
        [name.slice(0, -".json".length), NotedRun.parse(JSON.parse(readFileSync(join(folderOf(host), name), "utf8")))],
      ];
    } catch (error) {
      console.warn(`[publishing] The note of an unfinished run can't be read: ${name}`, error);
      return [];
    }
  });
}
