import type { Schemes } from "../../desktop/desktop-runtime.ts";
import { land, rivers } from "./outlines.ts";
import { childrenOf, findAddress, placeOf, places, roadBetween } from "./places.ts";
import { defineStandInMap } from "./stand-in-sdk.ts";

/** Where the real service keeps its script. */
export const MAP_SCRIPT_ORIGIN = "https://webapi.amap.com";

/** Returns the stand-in's script for a key; the real service also sends one for a key that it doesn't know. */
export function standInMapScript(key: string): string {
  // The gazetteer's functions find each other by their names.
  const gazetteer = `const places = ${JSON.stringify(places)}; const placeOf = ${placeOf}; const childrenOf = ${childrenOf};`;
  const data = JSON.stringify({ key, places, land, rivers });
  return `{ ${gazetteer} (${defineStandInMap})(${data}, ${findAddress}, ${roadBetween}); }`;
}

/** Answers for the real service, so that the application asks at the same address. */
export function serveStandInMap(schemes: Schemes): void {
  schemes.serveOrigin(MAP_SCRIPT_ORIGIN, (request) => {
    const { pathname, searchParams } = new URL(request.url);
    if (pathname !== "/maps") return new Response("", { status: 404 });
    return new Response(standInMapScript(searchParams.get("key") ?? ""), {
      headers: { "content-type": "text/javascript; charset=utf-8" },
    });
  });
}
