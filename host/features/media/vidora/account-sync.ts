// Keeps the media site's copy of the account's tasks current, so that the account's other clients can list them.
import { safeSupportId } from "../../../../shared/account/support-id.ts";
import type { PromptCorvantaMediaCatalog, PromptCorvantaMediaTask } from "../../../../shared/media/generation.ts";
import type { VidoraTaskSummary } from "../../../../shared/media/vidora.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { ServiceFetch } from "../service-fetch.ts";
import { type Account, CurrentAccount, type ReadCredential } from "./current-account.ts";
import { type RetryMarker, revokeSession, SiteClient } from "./site-client.ts";
import { createSiteLists } from "./site-lists.ts";
import { SyncError } from "./sync-error.ts";
import { toVidoraTaskSummary } from "./task-summary.ts";

/**
 * Used twice: as the interval of the timer, and as the shortest gap between two batches of one
 * account.
 */
const PERIOD_MS = 60_000;
/**
 * With 50 changed tasks, the first two batches take 20 each and the third takes 10.
 */
const MAX_BATCH = 20;
/** As many as there can be receipts. With fewer, forgotten tasks would be sent again in every period. */
const MAX_TRACKED_TASKS = 10_000;

export interface AccountSyncDependencies {
  fetch: ServiceFetch;
  readCredential: ReadCredential;
  readTasks(): Promise<PromptCorvantaMediaTask[]>;
  readCatalog(): Promise<PromptCorvantaMediaCatalog>;
  now?(): number;
}

export type VidoraAccountSync = ReturnType<typeof createVidoraAccountSync>;

export function createVidoraAccountSync({
  fetch,
  readCredential,
  readTasks,
  readCatalog,
  now = Date.now,
}: AccountSyncDependencies) {
  // A session that the current account gives up is revoked at the site, without waiting for the
  // answer.
  const current = new CurrentAccount(readCredential, (session) => void revokeSession(fetch, session));
  const client = new SiteClient(fetch, current);
  const batches = new SingleFlight<void>();
  let timer: NodeJS.Timeout | undefined;
  let isDisposed = false;

  /** The account comes with the result only if it was the current one before and after the read. */
  async function readFor<Result>(read: () => Promise<Result>): Promise<[Result, Account | undefined]> {
    // Without an account the read still goes ahead, and its result comes back alone. Only an error
    // of the read itself reaches the caller.
    const account = await current.capture().catch(() => undefined);
    const result = await read();
    return [
      result,
      account &&
        (await current.assertCurrent(account).then(
          () => account,
          () => undefined,
        )),
    ];
  }

  /** Never fails: what a batch leaves over waits for a later one. */
  function send(account: Account, tasks: PromptCorvantaMediaTask[]): Promise<void> {
    return batches.run(undefined, () => sendBatch(account, tasks).catch(() => {}));
  }

  async function sendBatch(account: Account, tasks: PromptCorvantaMediaTask[]): Promise<void> {
    // Calls within the period end here, so frequent reads of the task list don't cause more
    // uploads.
    if (now() < account.nextUploadAt) return;
    // Tasks of another site don't belong in this account's copy, and one without a time of change
    // is left out too.
    const own = tasks.filter(({ siteId, updatedAt }) => siteId === account.siteId && updatedAt !== undefined);
    // A task counts as changed if its event id differs from the one last recorded for it. Tasks
    // without a summary drop out.
    const changed = (await mapInSlices(own, toVidoraTaskSummary)).flatMap((summary) =>
      summary && account.uploaded.get(summary.taskId) !== summary.eventId ? summary : [],
    );
    if (changed.length === 0) return;
    // Set before the uploads, so a failing batch also waits a full period. The return above comes
    // earlier: with nothing to send, the next change isn't held back.
    account.nextUploadAt = now() + PERIOD_MS;
    const retry: RetryMarker = {};
    // One after the other, with one retry marker for the whole batch. The first error that isn't
    // final ends the loop, and the tasks not yet recorded count as changed next time.
    for (const summary of changed.slice(0, MAX_BATCH)) await upload(account, summary, retry);
  }

  async function upload(account: Account, summary: VidoraTaskSummary, retry: RetryMarker): Promise<void> {
    try {
      await client.authorized(account, { method: "POST", path: "/api/client-task-summaries", body: summary }, retry);
    } catch (error) {
      // The site will never take this one. A refused login says nothing about it.
      const isFinal = error instanceof SyncError && (error.status === 400 || error.status === 409) && account.session;
      if (!isFinal) throw error;
    }
    const { uploaded } = account;
    // A summary that was finally refused is recorded as well, or it would take up a place in each
    // later batch. Once the task changes, its new event id lets it through again.
    uploaded.set(summary.taskId, summary.eventId);
    // A Map keeps the order of insertion, so the first key is the task that was added earliest.
    if (uploaded.size > MAX_TRACKED_TASKS) uploaded.delete(uploaded.keys().next().value!);
  }

  async function syncNow(): Promise<void> {
    // A failed read gives an empty list, which leaves both names undefined, so the timer never
    // meets a rejected promise.
    const [tasks, account] = await readFor(readTasks).catch(() => []);
    if (tasks && account) await send(account, tasks);
  }

  return {
    ...createSiteLists(current, client),
    syncNow,
    changeAccount: <Result>(action: () => Promise<Result>) => current.change(action),

    async getMediaTasks(): Promise<PromptCorvantaMediaTask[]> {
      const [tasks, account] = await readFor(readTasks);
      // The caller gets the tasks at once, and the upload goes on in the background.
      if (account) void send(account, tasks);
      return tasks;
    },

    async getMediaCatalog(): Promise<PromptCorvantaMediaCatalog> {
      const [catalog, account] = await readFor(readCatalog);
      const verifiedId = safeSupportId(catalog.account?.id);
      if (!account || !verifiedId) return catalog;
      account.verifiedId = verifiedId;
      // The catalog names the account that the credential really belongs to. A session opened for
      // another one is revoked and dropped, so it can't be used for later uploads.
      if (account.session && account.session.accountId !== verifiedId) {
        void revokeSession(fetch, account.session);
        account.session = undefined;
      }
      return catalog;
    },

    start(): void {
      // A second start adds no second timer, and after dispose none is started at all.
      if (timer || isDisposed) return;
      // The timer doesn't keep the process alive. Its first tick comes after a full period, hence
      // the direct call below.
      timer = setInterval(syncNow, PERIOD_MS).unref();
      void syncNow();
    },

    dispose(): void {
      isDisposed = true;
      clearInterval(timer);
      current.dispose();
    },
  };
}
