// What the panel knows, shared by its tabs.
import type { CloudflareConfig } from "../../../../shared/publishing/cloudflare.ts";
import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import {
  type PagesDeployProgress,
  type PagesDeployResult,
  type R2UploadProgress,
  type R2UploadResponse,
  RUN_STOPPED,
  type SourcePreview,
  type UnfinishedRun,
} from "../../../../shared/publishing/runs.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import type { PanelServices } from "../../panel.ts";
import { type TextKey, t } from "./texts.ts";

export type Services = Pick<PanelServices, "api" | "preflights" | "back" | "close">;

/** It is worded at each render, so that it follows the language. */
export interface Notice {
  text(): string;
  tone: "muted" | "info" | "error";
}

export const notice = (key: TextKey, tone: Notice["tone"] = "muted", values: Record<string, string> = {}): Notice => ({
  text: () => t(key, values),
  tone,
});

export function failure(prefix: TextKey, error: unknown): Notice {
  const reason = errorReason(error);
  return reason === RUN_STOPPED ? notice("stopped") : { text: () => t(prefix) + reason, tone: "error" };
}

export interface Run<Progress> {
  state: "active" | "done" | "failed";
  progress: Progress;
  startedAt: number;
}

export type Field = "bucket" | "prefix" | "accountId" | "token" | "model";
type Task = "authorize" | "check" | "save" | "test" | "list" | "pick" | "settle";
type Place = "authorization" | "deploy" | "upload" | "workers" | "footer";

export class Workbench {
  tab: "html" | "cdn" | "workers" = "html";
  isShown = false;
  isInstalling = false;
  config: CloudflareConfig | null = null;
  hasConnector = false;
  showsGuide = true;
  /** What the user has typed and not saved. It takes precedence over the configuration, also over one that arrives. */
  typed: Partial<Record<Field, string>> = {};
  readonly busy = new Set<Task>();
  notices: Partial<Record<Place, Notice | null>> = {};

  source: CloudflarePublishSource | null = null;
  /** Of the source, once it is known. */
  preview: SourcePreview | null = null;
  deploy: Run<PagesDeployProgress> | null = null;
  deployed: PagesDeployResult | null = null;

  unfinished: UnfinishedRun[] = [];
  /** Resolves once it is known what the host was at when the window opened. */
  resumed: Promise<void> = Promise.resolve();
  /** The source of a deploy that an earlier window began, until the panel is opened for it. */
  resumedSource: string | null = null;

  buckets: string[] | null = null;
  uploadPaths: string[] = [];
  /** What the chosen folder keeps back. */
  withheld: string[] = [];
  createsBucket = true;
  /** By bucket name: what the user has chosen in the box, or true once an upload has made the bucket public. */
  readonly publicBuckets = new Map<string, boolean>();
  /** That of an upload that an earlier window began without public access. It isn't made public unasked. */
  privateBucket: string | null = null;
  upload: Run<R2UploadProgress> | null = null;
  uploaded: R2UploadResponse | null = null;

  readonly page: Services;
  readonly render: () => void;

  constructor(page: Services, render: () => void) {
    this.page = page;
    this.render = render;
  }

  get isAuthorized(): boolean {
    return this.config?.authStatus === "authorized";
  }

  get isDeploying(): boolean {
    return this.deploy?.state === "active";
  }

  get isUploading(): boolean {
    return this.upload?.state === "active";
  }

  change(changes: Partial<Workbench>): void {
    Object.assign(this, changes);
    this.render();
  }

  say(place: Place, said: Notice | null): void {
    this.notices[place] = said;
    this.render();
  }

  /** Keeps a task's controls disabled while it runs, and then shows what it returns, or its failure. */
  async run(task: Task, place: Place, failurePrefix: TextKey, work: () => Promise<Notice | null>): Promise<void> {
    if (this.busy.has(task)) return;
    this.busy.add(task);
    this.render();
    const said = await work().catch((error) => failure(failurePrefix, error));
    this.busy.delete(task);
    this.say(place, said);
  }
}
