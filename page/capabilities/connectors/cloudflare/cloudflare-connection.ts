import { disconnectedCloudflare } from "../../../../shared/publishing/cloudflare.ts";
import { isNotBuilt } from "../../connection-reads.ts";
import type { ConnectorsApi, ConnectorsTab, TabState } from "../tab-state.ts";

type Changes = Promise<Partial<TabState>>;

/** A connected account has its capabilities checked anew. */
export async function readCloudflareState(api: ConnectorsApi): Changes {
  if (!api.cfConnectorGetState) return { cloudflare: await api.cfGetConfig() };
  const stored = await api.cfConnectorGetState();
  return {
    cloudflareConnector: stored.phase === "connected" && api.cfConnectorCheck ? await api.cfConnectorCheck() : stored,
  };
}

export async function refreshCloudflareModal({ state, options: { api }, begin, change }: ConnectorsTab): Promise<void> {
  if (!api.cfConnectorGetState) return;
  const isCurrent = begin();
  const known = state.cloudflareConnector;
  if (known?.phase === "connected")
    change({ cloudflareConnector: { ...known, capabilities: disconnectedCloudflare().capabilities } });
  const changes = await readCloudflareState(api).catch((error): Partial<TabState> => {
    if (isNotBuilt(error)) return { missing: state.missing.add("cloudflare") };
    return { cloudflareConnector: { ...disconnectedCloudflare(), phase: "error" } };
  });
  if (isCurrent() && state.modal === "cloudflare") change(changes);
}

export function checkCloudflare({ options: { api }, run }: ConnectorsTab): Promise<void> {
  return run(async () =>
    api.cfConnectorCheck
      ? { cloudflareConnector: await api.cfConnectorCheck() }
      : { cloudflare: await api.cfCheckStatus() },
  );
}

export async function connectCloudflare({ state, options: { api }, run }: ConnectorsTab): Promise<void> {
  if (state.busy) return;
  const inPhase = (phase: "authorizing" | "error") =>
    state.cloudflareConnector && { ...state.cloudflareConnector, phase, message: undefined };
  if (api.cfConnectorConnect) state.cloudflareConnector = inPhase("authorizing");
  await run(() => authorize(api).catch(() => ({ cloudflareConnector: inPhase("error") })));
}

async function authorize(api: ConnectorsApi): Changes {
  if (api.cfConnectorConnect) return { cloudflareConnector: await api.cfConnectorConnect() };
  await api.cfAuthorize();
  return { cloudflare: await api.cfCheckStatus() };
}

/** Frees the dialog at once: the running authorization is ignored, not awaited. */
export async function cancelCloudflare({ options: { api }, begin, change }: ConnectorsTab): Promise<void> {
  const isCurrent = begin();
  change({ busy: false });
  if (!api.cfConnectorCancel) return;
  const cloudflareConnector = await api.cfConnectorCancel().catch(disconnectedCloudflare);
  if (isCurrent()) change({ cloudflareConnector });
}

export function selectCloudflareAccount({ options: { api }, run }: ConnectorsTab, accountId: string): Promise<void> {
  return run(async () =>
    api.cfConnectorSelectAccount ? { cloudflareConnector: await api.cfConnectorSelectAccount(accountId) } : {},
  );
}

export function disconnectCloudflare({ options: { api }, run }: ConnectorsTab): Promise<void> {
  return run(async () =>
    api.cfConnectorDisconnect ? { cloudflareConnector: await api.cfConnectorDisconnect(), modal: "cloudflare" } : {},
  );
}
