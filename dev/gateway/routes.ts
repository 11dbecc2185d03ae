// What a feature adds to the stand-in gateway. `features.ts` lists them.
import type { AccountBook } from "./account-book.ts";
import type { Answer } from "./answer.ts";
import type { ModelReply, ModelRequest } from "./model-call.ts";
import type { ModelServer } from "./model-server.ts";
import type { AskedRequest } from "./stand-in-gateway.ts";

export interface GatewayFeature {
  /** Runs once for each gateway, so that the routes can share state, such as a list of jobs. */
  routes?(gateway: { book: AccountBook; modelServer?: ModelServer }): Routes;
  /** What the practice partner says to the feature's prompts, given the results of its calls; null for any other. */
  reply?(prompt: string, results: readonly string[], request: ModelRequest): ModelReply | null;
}

export interface RouteRequest extends AskedRequest {
  /** The path's parameters, decoded. */
  params: Record<string, string>;
  /** The gateway's own, for answers that contain addresses. */
  origin: string;
  requestId: string;
}

type Respond = (request: RouteRequest) => Answer | Promise<Answer>;

/** By method and path, as in "GET /v1/videos/:id" or "GET /files/*path". A route asks for the key unless it says otherwise. */
export type Routes = Record<string, Respond | { withoutKey: Respond }>;

export interface FoundRoute {
  needsKey: boolean;
  answer(requestId: string): Answer | Promise<Answer>;
}

/** The first route that fits wins. */
export function createRouter(tables: readonly Routes[]): (request: AskedRequest) => FoundRoute | undefined {
  const routes = tables
    .flatMap((table) => Object.entries(table))
    .map(([name, route]) => ({ pattern: patternOf(name), route }));
  return (request) => {
    for (const { pattern, route } of routes) {
      const match = pattern.exec(`${request.method} ${request.path}`);
      if (!match) continue;
      const params = Object.entries(match.groups ?? {}).map(([name, value]) => [name, decodeURIComponent(value)]);
      const asked = { ...request, params: Object.fromEntries(params), origin: `http://${request.headers.host}` };
      const respond = "withoutKey" in route ? route.withoutKey : route;
      return { needsKey: respond === route, answer: (requestId) => respond({ ...asked, requestId }) };
    }
    return undefined;
  };
}

function patternOf(name: string): RegExp {
  const source = name
    .replace(/[.+?^$()[\]{}|\\]/g, "\\$&")
    .replace(/\/([:*])(\w+)/g, (_, kind, parameter) => `/(?<${parameter}>${kind === ":" ? "[^/]" : "."}+)`);
  return new RegExp(`^${source}$`);
}
