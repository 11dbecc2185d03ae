/*
 * Reads and changes the Cloudflare connection through the host's API and hands the results to the
 * tab as partial state. A host with a connector is followed by a phased snapshot, one without it
 * by a plain configuration, and a null snapshot tells the two apart. Checking, connecting,
 * choosing an account and disconnecting go through run, which takes one operation at a time.
 * Refreshing and cancelling call begin themselves, so that answers to older work are dropped.
 */
import { CONNECTOR_UNAVAILABLE, disconnectedCloudflare } from "../../../../shared/publishing/cloudflare.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import type { ConnectorsApi, ConnectorsTab, TabState } from "../tab-state.ts";

type Changes = Promise<Partial<TabState>>;

/** A connected account has its capabilities checked anew. A host without a connector has only its configuration. */
export async function readCloudflareState(api: ConnectorsApi): Changes {
  try {
    const stored = await api.cfConnectorGetState();
    return { cloudflareConnector: stored.phase === "connected" ? await api.cfConnectorCheck() : stored };
  } catch (error) {
    if (errorReason(error) !== CONNECTOR_UNAVAILABLE) throw error;
    return { cloudflare: await api.cfGetConfig(), cloudflareConnector: null };
  }
}

/**
 * A known connection first gets the capabilities of a disconnected snapshot, so that no old result
 * shows while the check runs. A failed read becomes the error phase.
 */
export async function refreshCloudflareModal({ state, options: { api }, begin, change }: ConnectorsTab): Promise<void> {
  const isCurrent = begin();
  const known = state.cloudflareConnector;
  if (known?.phase === "connected")
    change({ cloudflareConnector: { ...known, capabilities: disconnectedCloudflare().capabilities } });
  const changes = await readCloudflareState(api).catch(
    (): Partial<TabState> => ({ cloudflareConnector: { ...disconnectedCloudflare(), phase: "error" } }),
  );
  // Moving on to the disconnect question doesn't call begin, so the modal has to be compared as
  // well.
  if (isCurrent() && state.modal === "cloudflare") change(changes);
}

export function checkCloudflare({ state, options: { api }, run }: ConnectorsTab): Promise<void> {
  return run(async () =>
    state.cloudflareConnector
      ? { cloudflareConnector: await api.cfConnectorCheck() }
      : { cloudflare: await api.cfCheckStatus() },
  );
}

export async function connectCloudflare({ state, options: { api }, run }: ConnectorsTab): Promise<void> {
  // Without this, run would refuse the second call only after the phase had been set to
  // authorizing, with nothing left to end it.
  if (state.busy) return;
  const known = state.cloudflareConnector;
  if (!known) return run(async () => ({ cloudflare: await api.cfAuthorize() }));
  const inPhase = (phase: "authorizing" | "error") => ({ ...known, phase, message: undefined });
  // Assigned without change, because run draws at once when it marks the tab busy.
  state.cloudflareConnector = inPhase("authorizing");
  await run(async () => ({ cloudflareConnector: await api.cfConnectorConnect().catch(() => inPhase("error")) }));
}

/** Frees the dialog at once: the running authorization is ignored, not awaited. */
export async function cancelCloudflare({ options: { api }, begin, change }: ConnectorsTab): Promise<void> {
  const isCurrent = begin();
  // run resets busy only for work that is still current, and begin has just outdated that work.
  change({ busy: false });
  const cloudflareConnector = await api.cfConnectorCancel().catch(disconnectedCloudflare);
  if (isCurrent()) change({ cloudflareConnector });
}

export function selectCloudflareAccount({ options: { api }, run }: ConnectorsTab, accountId: string): Promise<void> {
  return run(async () => ({ cloudflareConnector: await api.cfConnectorSelectAccount(accountId) }));
}

export function disconnectCloudflare({ options: { api }, run }: ConnectorsTab): Promise<void> {
  // Success leads from the confirmation back to the dialog; a failure brings only a message, so
  // the confirmation stays open.
  return run(async () => ({ cloudflareConnector: await api.cfConnectorDisconnect(), modal: "cloudflare" }));
}
