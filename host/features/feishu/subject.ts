/*
 * Gives the host its Feishu side without loading the connector at startup. If there is a client,
 * the state holds thin forwarders, and the first call that needs the connector imports and
 * assembles it for all later ones. If there is none, the two connector fields are null and the
 * login questions get harmless answers. One abort signal, handed to the assembly, ends the
 * client's processes when the host is disposed of.
 */
import { feishuMembers } from "../../../bridge/channels/feishu.ts";
import { hasClient } from "../../core/programs/clients/client-artifact.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import type { AgendaSourceCoordinator } from "../agenda/sources/coordinator.ts";
import type { assembleFeishu } from "./assemble.ts";
import type { FeishuWorkspaceConnector } from "./documents/connector.ts";

export interface FeishuState {
  /** Both are null while there is no client to run. */
  readonly larkAgendaSourceCoordinator: AgendaSourceCoordinator | null;
  readonly feishuWorkspaceConnector: FeishuWorkspaceConnector | null;
  hasFeishuLogin(): Promise<boolean>;
  /** Ends an authorization that waits for the user in the browser. */
  cancelFeishuAuthorization(): Promise<void>;
  /** Ends every process of the client. */
  readonly feishuLifetime: AbortController;
}

/** The connector is loaded at its first use. */
export function createFeishuState(host: Host): FeishuState {
  // Made before the client is looked for, so disposal can abort it in either case.
  const feishuLifetime = new AbortController();
  if (!hasClient("feishu", host.options.standIns))
    return {
      larkAgendaSourceCoordinator: null,
      feishuWorkspaceConnector: null,
      hasFeishuLogin: async () => false,
      cancelFeishuAuthorization: async () => {},
      feishuLifetime,
    };

  let loading: Promise<ReturnType<typeof assembleFeishu>> | undefined;
  function load() {
    // The promise is kept, not its result, so calls that arrive during the import share one
    // assembly.
    loading ??= import("./assemble.ts").then(({ assembleFeishu }) => assembleFeishu(host, feishuLifetime.signal));
    return loading;
  }
  return {
    feishuLifetime,
    hasFeishuLogin: async () => (await load()).hasLogin(),
    // Reads the promise without starting it: before the first use no authorization can be waiting,
    // and cancelling should not load the connector.
    cancelFeishuAuthorization: async () => (await loading)?.cancelAuthorization(),
    larkAgendaSourceCoordinator: {
      getConnections: async () => (await load()).agenda.getConnections(),
      snapshotState: async () => (await load()).agenda.snapshotState(),
      connect: async (request) => (await load()).agenda.connect(request),
      disconnect: async (request) => (await load()).agenda.disconnect(request),
      refresh: async (request) => (await load()).agenda.refresh(request),
      deleteTask: async (request) => (await load()).agenda.deleteTask(request),
    },
    feishuWorkspaceConnector: {
      searchDocuments: async (...request) => (await load()).documents.searchDocuments(...request),
      fetchDocument: async (...request) => (await load()).documents.fetchDocument(...request),
      accountId: async () => (await load()).documents.accountId(),
      createDocument: async (...request) => (await load()).documents.createDocument(...request),
    },
  };
}

export const feishu: Subject<FeishuState> = {
  operations: {},
  createState: createFeishuState,
  answer: (door, host) =>
    door.answer(feishuMembers, {
      // Answered from the null field alone, so asking loads nothing; the question about the login
      // does load the connector.
      hasFeishuClient: () => host.feishuWorkspaceConnector !== null,
      hasFeishuLogin: () => host.hasFeishuLogin(),
      cancelFeishuAuthorization: () => host.cancelFeishuAuthorization(),
    }),
  dispose: { others: (host) => host.feishuLifetime.abort() },
};
