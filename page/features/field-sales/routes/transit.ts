/*
 * Measures the public-transit legs between neighbouring points and keeps the points in the order
 * given. For each pair the relay is asked first while its gate is open; if that gives no leg, the
 * map's script is asked. A leg that neither can measure is only counted, so one bad leg doesn't
 * cost the caller the others.
 */
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { AmapSdk } from "../map/load-sdk.ts";
import { type AmapRelayGate, createAmapRelayGate } from "../map/relay-gate.ts";
import { answerInTime } from "../map/sdk-answers.ts";
import {
  placeOf,
  type RouteLeg,
  type RoutePoint,
  type RouteProvider,
  readLeg,
  relayedLeg,
  siteIdsOf,
} from "./route-provider.ts";

const TRANSIT_LEG_TIMEOUT_MS = 10_000;

interface ForeignPlans {
  plans?: unknown[];
}

export async function searchOneLegSdk(
  sdk: AmapSdk,
  city: string,
  from: RoutePoint,
  to: RoutePoint,
): Promise<RouteLeg | null> {
  // Each outcome other than a readable, complete answer is logged and ends in a null leg, which
  // the provider counts as failed.
  const search = sdk.call("measureTransit", city, placeOf(from), placeOf(to));
  const answer = await answerInTime(search, TRANSIT_LEG_TIMEOUT_MS);
  if (!answer) console.warn("[field-sales] AMap.Transfer 超时未回调", from.siteId, to.siteId);
  else if (answer.status === "failed") console.warn("[field-sales] AMap.Transfer 插件初始化失败", answer.result);
  else if (answer.status !== "complete") console.warn("[field-sales] AMap.Transfer 非 complete", answer);
  else {
    // Just the first plan is read. A null result or an empty list hands undefined to readLeg.
    const leg = readLeg((answer.result as ForeignPlans | null)?.plans?.[0]);
    if (!leg) console.warn("[field-sales] AMap.Transfer 结果缺少 distance/time");
    return leg;
  }
  return null;
}

type TransitApi = Pick<CorvantaApi, "amapTransitRoute">;

export async function searchOneLegRelay(
  api: TransitApi,
  city: string,
  from: RoutePoint,
  to: RoutePoint,
  gate?: AmapRelayGate,
): Promise<RouteLeg | null> {
  const answer = await api.amapTransitRoute({ origin: placeOf(from), destination: placeOf(to), city });
  gate?.observe(answer);
  return relayedLeg(answer);
}

/** Measures one leg after another, each through the relay or the map's own script. */
export function createTransitProviderWithFallback(api: TransitApi, sdk: AmapSdk, city: string): RouteProvider {
  // One gate serves the whole provider, so what it learns from one leg counts for later legs and
  // later calls.
  const gate = createAmapRelayGate();
  return {
    async orderStops(points) {
      const legs: RouteLeg[] = [];
      let failedLegCount = 0;
      // slice(1) shifts the index by one: entry 0 is points[1], so points[0] is its start. Three
      // points make two legs, one point makes none.
      for (const [place, to] of points.slice(1).entries()) {
        const from = points[place]!;
        const relayed = gate.isOpen() ? await searchOneLegRelay(api, city, from, to, gate) : null;
        const leg = relayed ?? (await searchOneLegSdk(sdk, city, from, to));
        if (leg) legs.push(leg);
        else failedLegCount++;
      }
      // Failed legs leave no gap in legs. Four points whose second leg fails give two legs and a
      // count of 1, so positions in legs then no longer match the points.
      return { orderedSiteIds: siteIdsOf(points), legs, failedLegCount };
    },
  };
}
