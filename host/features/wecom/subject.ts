/*
 * Connects WeCom to the host: it creates the state kept there, answers the page's requests about
 * the connection, and starts and ends the authorization checks. The connector is at the centre.
 * Page requests and the agenda go through it, and it reports changes of the connection to the page
 * by itself. The host must hold the state before requests are answered or checks are started, as
 * both read it from there. One abort controller carries the end of the host to the connector.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { join } from "node:path";
import { wecomMembers } from "../../../bridge/channels/wecom.ts";
import type { WecomRules } from "../../agent/informational/connected/services.ts";
import { clientArtifact, hasClient } from "../../core/programs/clients/client-artifact.ts";
import type { RequestDoor } from "../../core/request-door.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import { desktopOf } from "../../host-desktop.ts";
import type { Subject } from "../../subject.ts";
import type { WecomAgendaPorts } from "../agenda/sources/wecom-ports.ts";
import { vaultDirOf } from "../knowledge/vault/vault-dir.ts";
import { createDesktopWecomWorkspaceConnector } from "./connector/create-connector.ts";
import type { WecomWorkspaceConnector } from "./connector/workspace-connector.ts";
import * as operations from "./operations.ts";
import { createWecomRules } from "./tools/rules.ts";
import type { RunningCheck } from "./waits/running-check.ts";
import { repairWecomAuthorizationHistory } from "./waits/settle.ts";

/**
 * These are reached as members of the host, such as `host.wecomLifetime`, so their names must not
 * clash with those of other subjects.
 */
export interface WecomState {
  readonly wecomWorkspaceConnector: WecomWorkspaceConnector;
  /** Both are absent on a machine without a client, where the model is offered no WeCom tool. */
  readonly wecomCatalog: WecomRules | undefined;
  readonly wecomAgendaPorts: WecomAgendaPorts | undefined;
  /** The turn of each session that may read WeCom. Never stored, so a turn asks again after a restart. */
  readonly wecomReadGrants: Map<string, string>;
  readonly wecomAuthorizationTimers: Map<string, NodeJS.Timeout>;
  readonly wecomAuthorizationChecks: Map<string, RunningCheck>;
  /** Aborted when the host is disposed. */
  readonly wecomLifetime: AbortController;
  /**
   * Runs the work in the async context in which the state was created, so it doesn't inherit that
   * of the calling turn. This holds only as long as the state itself is created outside a turn.
   */
  outsideAnyTurn<Result>(work: () => Result): Result;
}

function createWecomState(host: Host): WecomState {
  const { storageLayout, standIns } = host.options;
  const wecomLifetime = new AbortController();
  const connector = createDesktopWecomWorkspaceConnector({
    pluginRoot: storageLayout?.pluginRoot("wecom") ?? join(host.storageRoot, "wecom"),
    runtimeRoot: storageLayout?.systemRuntimeRoot("wecom-cli") ?? join(host.storageRoot, "wecom-cli"),
    vaultDir: vaultDirOf(host),
    // Looked up when the connector asks for it, since the connector is also created on a machine
    // without a client.
    artifact: () => clientArtifact("wecom", standIns),
    async openAuthorizationUrl(url) {
      // A page that didn't open is reported as a false value, which has to become an error for the
      // connector to notice it.
      if (!(await desktopOf(host).openAddress(url))) throw new Error("The authorization page could not be opened.");
    },
    onConnectionChange: (snapshot) =>
      host.options.sendToPage?.(wecomMembers.onWecomConnectionSnapshot.channel, snapshot),
    lifetime: wecomLifetime.signal,
  });
  const isAvailable = hasClient("wecom", standIns);
  return {
    wecomWorkspaceConnector: connector,
    wecomCatalog: isAvailable ? createWecomRules() : undefined,
    wecomAgendaPorts: isAvailable ? { connector, connection: connector.connection } : undefined,
    wecomReadGrants: new Map(),
    wecomAuthorizationTimers: new Map(),
    wecomAuthorizationChecks: new Map(),
    wecomLifetime,
    outsideAnyTurn: AsyncLocalStorage.snapshot(),
  };
}

function answerWecomRequests(door: RequestDoor, host: Host): void {
  // Read once, when the answers are registered, so a connector put in its place later would not be
  // used.
  const { connection } = host.wecomWorkspaceConnector;
  // Waits for the work and replaces its result with a snapshot. If the work rejects, so does the
  // answer, without a snapshot. The method is passed on without its object, so it must not rely on
  // `this`.
  const snapshotAfter = (work: Promise<unknown>) => work.then(connection.snapshot);
  door.answer(wecomMembers, {
    getWecomConnection: () => snapshotAfter(connection.status()),
    // The snapshot tells of a failure.
    connectWecom: () => snapshotAfter(Promise.allSettled([connection.connect()])),
    disconnectWecom: () => snapshotAfter(connection.disconnect()),
    openWecomAuthorization: () => connection.openAuthorization(),
  });
}

export const wecom: Subject<WecomState, typeof operations> = {
  operations,
  createState: createWecomState,
  bySession: (host) => [host.wecomReadGrants],
  answer: answerWecomRequests,
  start: {
    wecomChecks(host) {
      repairWecomAuthorizationHistory(host);
      // Timers don't survive a restart, so each session with a pending approval has its check
      // scheduled anew.
      for (const sessionId of host.pendingApprovalBySession.keys()) host.scheduleWecomAuthorizationCheck(sessionId);
    },
  },
  dispose: {
    wecomChecks(host) {
      host.wecomLifetime.abort();
      // The abort doesn't stop timers, and one left running could begin a check after the host is
      // disposed.
      for (const timer of host.wecomAuthorizationTimers.values()) clearTimeout(timer);
    },
  },
};
