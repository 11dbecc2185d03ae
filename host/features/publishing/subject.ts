/*
 * Gathers the publishing functions of several modules into one subject and declares the state they
 * share on the host. The modules' functions take the host first, while callers leave it out:
 * `noteDeploy(host, source, …)` is reached as `host.noteDeploy(source, …)`. Of the state only the
 * Cloudflare config is saved with the document; runs, turns and the login start empty in
 * `createState`, and notes of killed runs come back through `settleKilledRuns`.
 */
import type { LastRuns } from "../../../shared/publishing/runs.ts";
import { SingleFlight } from "../../core/single-flight.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { type CloudflareRecord, mergeCloudflareConfig } from "./account/config-record.ts";
import * as configuration from "./account/configuration.ts";
import type { CloudflareConnector } from "./account/connector/connector.ts";
import * as connectorActions from "./account/connector-actions.ts";
import { credentialFile } from "./account/credential-files.ts";
import { type CloudflareManualTokenStore, createCloudflareManualTokenStore } from "./account/manual-token-store.ts";
import * as workersAi from "./account/workers-ai.ts";
import * as pages from "./pages/operations.ts";
import * as r2 from "./r2/operations.ts";
import { answerPublishingRequests } from "./requests.ts";
import { type HostRun, type ProjectTurn, stopPublishing } from "./runs.ts";
import * as unfinished from "./unfinished/operations.ts";
import type { NotedRun } from "./unfinished/run-notes.ts";
import * as wrangler from "./wrangler/operations.ts";

export interface PublishingState {
  cloudflareConfig: CloudflareRecord;
  /** The token that the user has pasted for Workers AI. */
  manualCloudflareToken: string | null;
  /**
   * Null where the desktop offers no secure storage; `manualCloudflareToken` then starts as null
   * too.
   */
  cloudflareManualTokenStore: CloudflareManualTokenStore | null;
  /** Ask `findCloudflareConnector` for it. */
  cloudflareConnector: CloudflareConnector | null;
  wranglerLogin: SingleFlight<wrangler.LoginResult>;
  publishingRuns: Set<{ kind: HostRun; controller: AbortController }>;
  readonly projectsInTurn: Set<ProjectTurn>;
  readonly lastPublishingRuns: LastRuns;
  /** Those that the last run of the application has left. */
  killedRunsSettled: Promise<unknown>;
  /** By id, those that have ended without a known outcome. */
  readonly unfinishedRuns: Map<string, NotedRun>;
}

/**
 * Where two modules export the same name, the later spread wins without an error.
 */
const operations = {
  ...configuration,
  ...connectorActions,
  ...workersAi,
  ...wrangler,
  ...pages,
  ...r2,
  ...unfinished,
  stopPublishing,
};

export const publishing: Subject<PublishingState, typeof operations> = {
  operations,
  createState,
  save: { cloudflareDeliveryConfig: (host) => host.cloudflareConfig },
  // A document without the key gives the same defaults as `createState`, since both then merge
  // nothing.
  restore(host, { document }) {
    host.cloudflareConfig = mergeCloudflareConfig(document.cloudflareDeliveryConfig);
  },
  answer: answerPublishingRequests,
  busy(host) {
    // A login alone doesn't count as busy. Left in, it would also turn a mere page build into
    // "Publishing to Cloudflare", as not every kind would be "page".
    const kinds = [...host.publishingRuns].map(({ kind }) => kind).filter((kind) => kind !== "login");
    // `every` is true for an empty list, so without this line an idle host would report a page
    // build.
    if (kinds.length === 0) return false;
    return kinds.every((kind) => kind === "page")
      ? { "zh-CN": "重新生成网页", "en-US": "Building a page again" }
      : { "zh-CN": "发布到 Cloudflare", "en-US": "Publishing to Cloudflare" };
  },
  start: { others: unfinished.settleKilledRuns },
  dispose: {
    publishing(host) {
      // Not awaited, so the runs are stopped at once, however long the cancelling takes.
      void host.cloudflareConnector?.cancel();
      host.stopPublishing();
    },
  },
};

function createState(host: CorvantaBackendHost): PublishingState {
  const secureStorage = host.options.desktop?.secureStorage;
  const store = secureStorage
    ? createCloudflareManualTokenStore(credentialFile(host, "workers-ai"), secureStorage)
    : null;
  // `killedRunsSettled` begins as resolved, so that `listUnfinishedRuns` waits for nothing until
  // `settleKilledRuns` puts the real work there.
  return {
    cloudflareConfig: mergeCloudflareConfig(),
    manualCloudflareToken: store && readManualToken(store),
    cloudflareManualTokenStore: store,
    cloudflareConnector: null,
    wranglerLogin: new SingleFlight(),
    publishingRuns: new Set(),
    projectsInTurn: new Set(),
    lastPublishingRuns: {},
    killedRunsSettled: Promise.resolve(),
    unfinishedRuns: new Map(),
  };
}

/** An unreadable token counts as none for this run. Its file stays, since the keychain may only be locked. */
function readManualToken(store: CloudflareManualTokenStore): string | null {
  // A throw here would leave `createState` without any state to return.
  try {
    return store.read();
  } catch (error) {
    console.warn(`[publishing] ${error}`);
    return null;
  }
}
