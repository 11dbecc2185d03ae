/*
 * Works through the open video jobs for up to two payers, one after the other, and then arms a
 * timer for the next round. A flag on the host keeps two drains from overlapping. The count of
 * setbacks, also on the host, lengthens the pause while rounds bring nothing to an end.
 */
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { creditRelay } from "../credits/wallet.ts";
import { fingerprintOfOwnerId, ownerIdOf } from "../gateway/execution-context.ts";
import { isFinished, type PromptCorvantaVideoGenerationJob as Job } from "./video-queue.ts";
import { gatewayWorker, relayWorker } from "./workers.ts";

/**
 * The pause doubles with each setback: 5, 10, 20, 40, 80 and 160 seconds, then 300, since 320 is
 * over the limit.
 */
const WAKE_MS = 5_000;
const LONGEST_WAKE_MS = 300_000;

const openJobs = (host: CorvantaBackendHost) =>
  host.promptCorvantaVideoGenerationQueue.snapshot().jobs.filter((job) => !isFinished(job));
const isOfGateway = ({ ownerId }: Job) => fingerprintOfOwnerId(ownerId) !== null;

/** Runs the jobs of the current account, then those of the wallet, and comes back by itself while any are left. */
export async function drainPromptCorvantaVideoQueue(host: CorvantaBackendHost): Promise<void> {
  const queue = host.promptCorvantaVideoGenerationQueue;
  if (host.promptCorvantaVideoQueueDraining) return queue.chooseAgain();
  const before = openJobs(host);
  if (before.length === 0 || host.disposed) return;
  // Set before the first `await`, so no other call can slip in between the check and this line.
  host.promptCorvantaVideoQueueDraining = true;
  const served: string[] = [];
  try {
    const owner = before.some(isOfGateway) && !host.velmoraMediaReceiptsBlocked && (await host.currentVelmoraOwner());
    if (owner) {
      served.push(ownerIdOf(owner));
      await queue.drain((job, context) => gatewayWorker(host, job, context), ownerIdOf(owner));
    }
    // The jobs are read again, since the first drain may have taken long. `every` is true for an
    // empty list, so the wallet isn't asked for nothing.
    const wallet =
      !openJobs(host).every(isOfGateway) &&
      (await creditRelay(host)) &&
      (await host.options.promptCorvantaWalletCredentials?.());
    if (wallet) {
      served.push(wallet.walletId);
      await queue.drain((job, context) => relayWorker(host, job, context), wallet.walletId);
    }
  } catch {
    // The key or the wallet can't be read now. The jobs wait for the next drain.
  } finally {
    host.promptCorvantaVideoQueueDraining = false;
    armWake(host, before, served);
  }
}

function armWake(host: CorvantaBackendHost, before: readonly Job[], served: string[]): void {
  clearTimeout(host.promptCorvantaVideoQueueWake);
  const open = openJobs(host);
  const count = (ownerId: string, status: Job["status"]) =>
    open.filter((job) => job.ownerId === ownerId && job.status === status).length;
  // A job has finished once it is no longer open. Owner and id are compared together.
  const hasFinishedOne = before.some(
    ({ ownerId, id }) => !open.some((job) => job.ownerId === ownerId && job.id === id),
  );
  const isStuck = !hasFinishedOne && served.some((ownerId) => count(ownerId, "unknown") > 0);
  const setbacks = isStuck ? host.promptCorvantaVideoQueueSetbacks : 0;
  host.promptCorvantaVideoQueueSetbacks = isStuck ? setbacks + 1 : 0;
  if (open.length === 0 || host.disposed) return;
  // If no payer was served, this is false and the next try comes after 5 seconds.
  const canStartOne = served.some((ownerId) => count(ownerId, "queued") > 0 && count(ownerId, "unknown") < 2);
  const delayMs = canStartOne ? 0 : Math.min(LONGEST_WAKE_MS, WAKE_MS * 2 ** setbacks);
  // `unref` keeps a waiting timer from holding the process open.
  host.promptCorvantaVideoQueueWake = setTimeout(host.drainPromptCorvantaVideoQueue, delayMs).unref();
}
