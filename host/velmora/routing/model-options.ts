import type { ModelPreference } from "../../../shared/account/model-preference.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { ProviderStyle } from "../../../shared/providers/provider-definitions.ts";
import type { Session } from "../../../shared/session/session.ts";
import { providerRouteContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { accountProviderId } from "../account/account-records.ts";
import {
  resolveReasoningPolicy,
  resolveVelmoraModelRequestProtocol,
  selectableCatalogEntries,
} from "../catalog/model-policy.ts";
import { readRoutableSettings, reasoningProvider } from "./language-models.ts";

/** How a request asks for a model of the account. */
export interface AccountModelOptions {
  modelOverride: string;
  requestProtocol: ProviderStyle;
  /** Null for a request without one. */
  reasoningEffort: string | null;
}

/**
 * What the account adds to a model request of the session; nothing while it has no model to offer. A session without a
 * usable preference of its own gets the account's default for good.
 */
export function resolveSessionAccountModelOptions(
  host: CorvantaBackendHost,
  sessionId?: string,
): Partial<AccountModelOptions> {
  const settings = readRoutableSettings(host);
  const { accountModelCatalog, accountDefaultModelPreference, accountSelectedModelIds } = host;
  if (host.velmoraAccountProjectionUnavailable || !accountModelCatalog || !accountDefaultModelPreference) return {};
  // The request goes where its turn's route or the settings point, which need not be the account.
  const providerId = providerRouteContext.getStore()?.providerId ?? reasoningProvider(settings)?.id;
  if (providerId !== accountProviderId) return {};

  const session = host.sessions.get(sessionId ?? "");
  const offered = selectableCatalogEntries(accountModelCatalog).filter(
    ({ id }) => accountSelectedModelIds.length === 0 || accountSelectedModelIds.includes(id),
  );
  const entryOf = ({ modelId }: ModelPreference) => offered.find(({ id }) => id === modelId);
  const requested = session?.modelPreference ?? accountDefaultModelPreference;
  const preference = entryOf(requested) ? requested : accountDefaultModelPreference;
  const entry = entryOf(preference);
  if (!entry) return {};

  const { effectiveEffort, requestField } = resolveReasoningPolicy(entry.id, preference.reasoningEffort);
  if (session) keepPreference(host, session, { modelId: entry.id, reasoningEffort: effectiveEffort });
  return {
    modelOverride: entry.id,
    requestProtocol: resolveVelmoraModelRequestProtocol(entry.id, entry.endpointTypes),
    reasoningEffort: requestField,
  };
}

function keepPreference(host: CorvantaBackendHost, session: Session, preference: ModelPreference): void {
  const { modelId, reasoningEffort } = session.modelPreference ?? {};
  if (modelId === preference.modelId && reasoningEffort === preference.reasoningEffort) return;
  session.modelPreference = preference;
  // Routes are also resolved for a thread that is only looked at, which makes it no newer.
  const row = host.recentSessions.find(({ id }) => id === session.id);
  host.upsertRecentSession(session, row?.updatedAt ?? nowIso());
  host.schedulePersist();
}

/** The OpenAI protocol on which the account serves the route's model: "responses", or nothing for chat completions. */
export function accountOpenAIWire(
  host: CorvantaBackendHost,
  route: Pick<FrozenProviderRoute, "providerId" | "model"> | null | undefined,
  modelId?: string,
): "responses" | undefined {
  if (route && route.providerId !== accountProviderId) return undefined;
  const entry = host.accountModelCatalog?.entries.find(({ id }) => id === (route?.model ?? modelId));
  if (!entry) return undefined;
  const servesResponses = entry.endpointTypes.some((type) => type.trim().toLowerCase() === "openai-response");
  return servesResponses || (entry.family === "gpt" && entry.modality === "text") ? "responses" : undefined;
}
