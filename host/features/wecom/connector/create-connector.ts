/*
 * Wires the authorization, the connection service and the workspace connector together for the
 * desktop. A login link goes from the authorization to the connection service, which remembers it
 * and passes it to the opener given in the options. State changes come back through onChange, are
 * logged and then reach the host. State and log lie under pluginRoot, the client under
 * runtimeRoot.
 */
import { join } from "node:path";
import type { WecomConnectionSnapshot } from "../../../../shared/wecom/connection.ts";
import type { ClientArtifact } from "../../../core/programs/clients/client-artifact.ts";
import { WecomAuthorization } from "../connection/authorization.ts";
import { createWecomConnectionService } from "../connection/connection-service.ts";
import { ensure, isKnownDiagnosticCode } from "../errors.ts";
import { ensureWecomRuntime } from "../runtime/install.ts";
import { createDiagnosticLog } from "./diagnostics.ts";
import { createWecomWorkspaceConnector, type WecomWorkspaceConnector } from "./workspace-connector.ts";

export interface WecomConnectorOptions {
  pluginRoot: string;
  runtimeRoot: string;
  vaultDir: string;
  /** Null when there is no client for this machine. */
  artifact(): Promise<ClientArtifact | null>;
  openAuthorizationUrl(url: string): Promise<void>;
  onConnectionChange?(snapshot: WecomConnectionSnapshot): void;
  /** Ends every running client. */
  lifetime?: AbortSignal;
}

/** Reads, starts and downloads nothing until it is used. */
export function createDesktopWecomWorkspaceConnector(options: WecomConnectorOptions): WecomWorkspaceConnector {
  const { pluginRoot, runtimeRoot, vaultDir, openAuthorizationUrl, lifetime } = options;
  const log = createDiagnosticLog(join(pluginRoot, "connection-diagnostics.jsonl"));
  // The two objects need each other. The callback below reads `connection` only when a link
  // arrives, long after both exist, and the written type spares the compiler a circular inference.
  const authorization: WecomAuthorization = new WecomAuthorization({
    stateRoot: join(pluginRoot, "authorization"),
    // Asked for only when the authorization needs the client. A null artifact ends here with a
    // code of its own.
    async runtime() {
      const artifact = await options.artifact();
      ensure(artifact, "WECOM_AUTH_RUNTIME_PREP");
      return ensureWecomRuntime(runtimeRoot, artifact);
    },
    openAuthorizationUrl: (url) => connection.authorizationUrl(url),
    lifetime,
  });
  const connection = createWecomConnectionService({
    authorization,
    openAuthorizationUrl,
    onChange(snapshot) {
      const { state, errorCode, canOpenAuthorization } = snapshot;
      // Labels are left out, and an error code is written only if it is a known one, so free text
      // can't slip into the log.
      log({ state, ...(errorCode && isKnownDiagnosticCode(errorCode) && { errorCode }), canOpenAuthorization });
      options.onConnectionChange?.(snapshot);
    },
  });
  return createWecomWorkspaceConnector({ stateRoot: join(pluginRoot, "workspace"), vaultDir, connection });
}
