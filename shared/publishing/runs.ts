// What the page asks of a deploy to Pages or an upload to R2, and what it hears back.
import type { CloudflarePublishSource } from "./publish-source.ts";

export type PublishingRun = "deploy" | "upload";

/** The message with which a run fails that the user has stopped. */
export const RUN_STOPPED = "Stopped by the user.";

export interface PagesDeployRequest {
  source?: CloudflarePublishSource;
  /** From older callers, in place of `source`. */
  sourceHtmlPath?: string;
  projectName?: string;
  /** Of the run that this one repeats. It must go to the same account, or the first page would stay public unseen. */
  unfinishedId?: string;
}

export const deployStages = ["inspecting", "preparing", "uploading", "locating"] as const;

export interface PagesDeployProgress {
  stage: (typeof deployStages)[number];
  /** Of the files that are uploaded. */
  count?: { done: number; total: number };
}

export interface PagesDeployResult {
  projectName: string;
  sourceHtmlPath: string | null;
  sourceKind: CloudflarePublishSource["kind"];
  sourcePath: string;
  sourceOrigin: CloudflarePublishSource["origin"];
  buildCommand: string | null;
  buildOutputDirectory: string | null;
  publicDirectory: string;
  /** The files of that folder that were not published, because they may hold secrets or lead out of it. */
  withheld: string[];
  deploymentRecordPath: string;
  url: string;
  /** Where the same source was published before, if that is still on show. */
  earlierUrl: string | null;
  /** "HTTP " and a status code, or "unreachable". */
  smokeStatus: string;
  stdout: string;
  stderr: string;
}

/** What is known of a source before it is published. */
export interface SourcePreview {
  /** By their paths in the site. Empty for a project, which is built first. */
  files: string[];
  /** Where it was published the last time. */
  lastUrl: string | null;
  /** The project that has to build the page first. As it stands, it would be blank. */
  unbuilt?: string;
}

export const authorizationRequirement = {
  code: "CAPABILITY_REQUIRED",
  capability: "cloudflare.authorization",
  recoverable: true,
} as const;

export const otherAccount = { code: "OTHER_ACCOUNT" } as const;

export type PagesDeployAnswer = PagesDeployResult | typeof authorizationRequirement | typeof otherAccount;

/** A run whose outcome isn't known, since it was killed or broke off after Cloudflare had been asked. */
export interface UnfinishedRun {
  id: string;
  /** "page" is the build of a project whose page was edited. */
  kind: PublishingRun | "page";
  /** Of the source, the bucket or the page. */
  name: string;
  source?: CloudflarePublishSource;
  /** Where the site is if it went out. Absent when nothing was sent. */
  address?: string;
  /** Of the chosen files. */
  count?: number;
}

export type TakeDownAnswer = "done" | "unauthorized" | "other-account" | "offline";

export interface R2UploadItem {
  localPath: string;
  /** The key is the path from this folder; without it, the file's name. */
  baseDir?: string;
}

export interface R2UploadRequest {
  bucketName: string;
  createIfMissing: boolean;
  /** Makes the whole bucket readable for everybody. With "if-created", only a bucket that this upload creates. */
  enableDevUrl: boolean | "if-created";
  /** The user has refused public access, to whichever bucket. It is for a window that is reloaded meanwhile. */
  isPublicRefused?: boolean;
  keyPrefix: string | null;
  items: R2UploadItem[];
}

export const uploadStages = ["bucket", "address", "objects"] as const;

export interface R2UploadProgress {
  stage: (typeof uploadStages)[number];
  count?: { done: number; total: number };
}

export interface R2Withheld {
  /** Of the chosen folder, by path in it: possible secrets and protected files. */
  withheld: string[];
}

export interface R2UploadedObject {
  localPath: string;
  key: string;
  publicUrl: string | null;
  ok: boolean;
  error: string | null;
}

export interface R2UploadResponse {
  bucketName: string;
  devUrlBase: string | null;
  objects: R2UploadedObject[];
  successCount: number;
  failureCount: number;
}

export interface RunState<Progress, Answer> {
  progress: Progress;
  /** Absent while it runs. */
  outcome?: { endedAt: number } & ({ answer: Answer } | { failure: string });
}

/** The newest run of its kind, for a window that was reloaded meanwhile. */
export interface LastRun<Request, Progress, Answer> extends RunState<Progress, Answer> {
  request: Request;
  startedAt: number;
}

export interface LastRuns {
  deploy?: LastRun<PagesDeployRequest, PagesDeployProgress, PagesDeployAnswer>;
  upload?: LastRun<R2UploadRequest, R2UploadProgress, R2UploadResponse> & { accountId: string | null };
}
