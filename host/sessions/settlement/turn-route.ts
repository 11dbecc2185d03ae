// Which model a prompt's turn asks: the one that it began with, for as long as the user has it.
import { isDeepStrictEqual } from "node:util";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { resolveFrozenRoute } from "../../providers/service/route-resolution.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";
import { changeSession } from "../state/live-session.ts";

type RouteOwner = Pick<SessionSubmissionSnapshot, "sessionId" | "frozenRoute">;

const texts = {
  title: { "zh-CN": "模型已更换", "en-US": "The model has changed" },
  text: {
    "zh-CN": "这个任务开始时所用的模型设置已经没有了，现在用 {model} 继续。",
    "en-US": "The model is no longer set up as it was when the task began. The task goes on with {model}.",
  },
};

/** The route of a waiting prompt, which from then on is the session's. */
export function fixRoute(
  host: CorvantaBackendHost,
  { sessionId, frozenRoute }: RouteOwner,
): FrozenProviderRoute | null {
  const own = frozenRoute ?? host.frozenRouteBySession.get(sessionId) ?? null;
  const route = own && isSetUp(host, own) ? own : (host.resolveFrozenProviderRoute(sessionId) ?? own);
  host.frozenRouteBySession.set(sessionId, route);
  return route;
}

/** The same for a turn that has begun, whose thread says when another model goes on with it. */
export function fixRouteOfTurn(host: CorvantaBackendHost, turn: RouteOwner): FrozenProviderRoute | null {
  const route = fixRoute(host, turn);
  if (route && turn.frozenRoute && !isDeepStrictEqual(route, turn.frozenRoute)) {
    const t = textReader(texts, () => host.preferences.language);
    const note = createMessage("system", t("title"), t("text", { model: route.model }));
    changeSession(host, turn.sessionId, ({ messages }) => ({ messages: [...messages, note] }));
  }
  return route;
}

function isSetUp(host: CorvantaBackendHost, route: FrozenProviderRoute): boolean {
  const settings = host.providerService.getSettings();
  const { provider, missing } = resolveFrozenRoute(settings, "reasoning", route);
  if (!provider?.enabled || missing.length > 0) return false;
  if (provider.id === accountProviderId)
    return host.accountModelCatalog?.entries.some(({ id }) => id === route.model) ?? true;
  const { providerId, model } = settings.modelBindings.reasoning;
  return route.model === provider.model || (providerId === provider.id && route.model === model);
}
