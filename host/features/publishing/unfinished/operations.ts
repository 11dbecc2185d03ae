import type { CloudflarePublishSource } from "../../../../shared/publishing/publish-source.ts";
import type { TakeDownAnswer, UnfinishedRun } from "../../../../shared/publishing/runs.ts";
import { settlesWithin } from "../../../core/settles-within.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requireWrangler } from "../pages/deploy.ts";
import { inTurnOfProject } from "../runs.ts";
import { reachableAddress, readCloudflareSettings } from "../settings.ts";
import { isMissingProject, showsAuthorizationFailure, showsNetworkFailure } from "../wrangler/read-output.ts";
import { complaintOf, outputOf } from "../wrangler/run-command.ts";
import { runWranglerCommand } from "../wrangler/run-wrangler.ts";
import type { Wrangler } from "../wrangler/runtime.ts";
import { clearLeftovers, projectOfRun } from "./leftovers.ts";
import { forgetRun, type NotedRun, noteRun, type RunNote, readNotedRuns, saveRun } from "./run-notes.ts";

const mostSettleMs = 10_000;

export interface NotedDeploy extends RunNote {
  projectName: string;
  /** As an earlier try has left it. */
  mayBePublic: boolean;
}

/** Once, at a start. The user is told when they ask. */
export function settleKilledRuns(host: CorvantaBackendHost): void {
  const settled = readNotedRuns(host).map(([id, run]) =>
    settleKilledRun(host, id, run).catch((error) =>
      console.warn("[publishing] An unfinished run can't be noted:", error),
    ),
  );
  host.killedRunsSettled = Promise.all(settled);
}

async function settleKilledRun(host: CorvantaBackendHost, id: string, run: NotedRun): Promise<void> {
  const { unfinishedRuns } = host;
  const isPage = run.kind === "page";
  // A new page stays, and only the last build was still to be cleared away.
  const isKnown = run.isForgotten || (isPage && run.lastBuild?.isReplaced);
  if (!isPage && !isKnown) unfinishedRuns.set(id, run);
  const cleared = await clearInTurn(host, run);
  // The user may have answered meanwhile.
  if (isKnown || (!isPage && !unfinishedRuns.has(id))) return forgetRun(host, id, cleared);
  // They hear that a project is as it was, so not before it is.
  if (!isPage || (!cleared.changedFiles && !cleared.lastBuild)) unfinishedRuns.set(id, cleared);
  saveRun(host, id, cleared);
}

/** Who edits or publishes at once waits until the run that was killed is put in order. */
function clearInTurn(host: CorvantaBackendHost, run: NotedRun): Promise<NotedRun> {
  const clear = () => clearLeftovers(run);
  const folder = projectOfRun(run);
  return folder ? inTurnOfProject(host, folder, undefined, clear) : clear();
}

export async function listUnfinishedRuns(host: CorvantaBackendHost): Promise<UnfinishedRun[]> {
  // A build that goes on without the application keeps its run from being settled.
  await settlesWithin(host.killedRunsSettled, mostSettleMs);
  const settings = await readCloudflareSettings(host.options.standIns);
  return [...host.unfinishedRuns].map(([id, { kind, name, source, projectName, mayBePublic, count }]) => ({
    id,
    kind,
    name,
    ...(source && { source }),
    ...(mayBePublic && { address: reachableAddress(settings, `https://${projectName}.pages.dev`) }),
    ...(count && { count }),
  }));
}

/**
 * A source whose last deploy has no known outcome goes to the same project, so that none stays public unseen. Where there
 * are several, `unfinishedId` says which.
 */
export function noteDeploy(
  host: CorvantaBackendHost,
  source: CloudflarePublishSource,
  freshName: string,
  unfinishedId?: string,
): NotedDeploy {
  const { accountId } = host.cloudflareConfig;
  const [id, earlier] =
    [...host.unfinishedRuns].find(
      ([id, run]) =>
        run.kind === "deploy" &&
        run.source?.sourcePath === source.sourcePath &&
        run.accountId === accountId &&
        (!unfinishedId || id === unfinishedId),
    ) ?? [];
  const projectName = earlier?.projectName ?? freshName;
  const name = source.displayName || source.sourcePath;
  const mayBePublic = earlier?.mayBePublic ?? false;
  const run: NotedRun = { kind: "deploy", name, source, accountId, projectName, mayBePublic };
  return { ...noteRun(host, run, id), projectName, mayBePublic };
}

/** There its project would only be missing, and the page would stay public. */
export function isOfOtherAccount(host: CorvantaBackendHost, id: string, wrangler: Wrangler | null): boolean {
  const accountId = host.unfinishedRuns.get(id)?.accountId;
  return Boolean(accountId) && accountId !== (wrangler?.credentials?.accountId ?? host.cloudflareConfig.accountId);
}

/** Removes the project of an unfinished deploy from Cloudflare, with all that it shows. */
export async function takeDownDeploy(host: CorvantaBackendHost, id: string): Promise<TakeDownAnswer> {
  const run = host.unfinishedRuns.get(id);
  if (!run?.projectName) return "done";
  const wrangler = requireWrangler(await host.resolveWranglerRuntimeForUse(), host.preferences.language);
  if (wrangler.credentials === null) return "unauthorized";
  if (isOfOtherAccount(host, id, wrangler)) return "other-account";
  const deletion = await runWranglerCommand(wrangler, ["pages", "project", "delete", run.projectName, "--yes"]);
  const output = outputOf(deletion);
  if (showsAuthorizationFailure(output)) return "unauthorized";
  if (deletion.code !== 0 && !isMissingProject(output)) {
    if (showsNetworkFailure(output)) return "offline";
    throw new Error(complaintOf(deletion).trim());
  }
  forgetRun(host, id);
  return "done";
}

export function forgetUnfinishedRun(host: CorvantaBackendHost, id: string): void {
  if (host.unfinishedRuns.has(id)) forgetRun(host, id);
}
