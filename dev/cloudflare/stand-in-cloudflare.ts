// Cloudflare on the loopback address: its authorization server, its API, and the sites that were published to it.
import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { isFromForeignPage } from "../gateway/own-callers.ts";
import { embeddingsOf } from "../gateway/wires/embeddings.ts";
import { bearerOf, type Files, type Handler, jsonOf, type Routes, refusal, success } from "./answers.ts";
import { oauthRoutes } from "./oauth.ts";
import { pagesRoutes } from "./pages.ts";
import { type Bucket, r2Routes } from "./r2.ts";
import { speechRoutes } from "./speech.ts";
import { writeStandInWrangler } from "./wrangler-runtime.ts";

export const practiceAccount = { id: "0123456789abcdef0123456789abcdef", name: "练习账号（仅在本机）" };
/**
 * Accepted from the start, so a client can call the API without passing the consent page.
 */
export const practiceApiToken = "practice-api-token";

export type StandInCloudflare = Awaited<ReturnType<typeof startStandInCloudflare>>;

/** The folder is for its wrangler; all that is published stays in memory. */
export async function startStandInCloudflare(folder: string) {
  /** What a test may change at any time. `before` runs ahead of every route, and may answer in its place. */
  const behaviour = {
    accounts: [practiceAccount],
    tokenLifetimeSeconds: 3600,
    withheldScopes: [] as string[],
    spokenText: undefined as string | undefined,
    before: (_path: string): Response | undefined | Promise<Response | undefined> => undefined,
  };
  // Shared with the OAuth and Pages routes, which add the tokens they hand out. `answer` checks
  // against this same set.
  const accessTokens = new Set([practiceApiToken]);
  /** By host name. */
  const sites = new Map<string, Files>();
  const buckets = new Map<string, Bucket>();
  // Method and path of the requests that reached `answer`, in order, including those it refused.
  // Requests to a site's own origin aren't listed.
  const asked: string[] = [];
  const servers: Server[] = [];
  // Holds promises rather than addresses, so that two requests for the same host arriving together
  // share one server instead of starting two.
  const siteOrigins = new Map<string, Promise<string>>();

  const routes: Routes = {
    ...oauthRoutes(behaviour, accessTokens),
    ...pagesRoutes(sites, accessTokens),
    ...speechRoutes(behaviour),
    ...r2Routes(buckets, sites),
    "GET /client/v4/accounts"({ url }) {
      const query = new URL(url).searchParams;
      const [page, per_page] = [Number(query.get("page") ?? 1), Number(query.get("per_page") ?? 20)];
      const total_count = behaviour.accounts.length;
      // Pages count from 1: page 2 of 20 takes entries 20 to 39. With 45 accounts there are 3
      // pages, and a page past the end is empty.
      const result = behaviour.accounts.slice((page - 1) * per_page, page * per_page);
      const total_pages = Math.ceil(total_count / per_page);
      return success(result, { result_info: { page, per_page, total_pages, total_count, count: result.length } });
    },
    "GET /client/v4/user": () => success({ email: "practice@example.com" }),
    "GET /client/v4/user/tokens/verify": () => success({ status: "active" }),
    "GET /client/v4/memberships": () =>
      success(behaviour.accounts.map((account) => ({ account, roles: ["Super Administrator - All Privileges"] }))),
    "GET /client/v4/accounts/[^/]+/ai/models/search": () => success([{ name: "@cf/baai/bge-m3" }]),
    "POST /client/v4/accounts/[^/]+/ai/v1/embeddings": (_, body) =>
      jsonOf(body).model?.startsWith("@cf/")
        ? Response.json(embeddingsOf(jsonOf(body)))
        : refusal(400, 5007, "No such model."),
    // A site gets an origin of its own, so that its addresses from the root work.
    async "GET /practice/([^/]+)(.*)"(_, _body, host = "", path = "") {
      if (!sites.has(host)) return refusal(404, 7000, "Nothing was published there.");
      if (!siteOrigins.has(host)) siteOrigins.set(host, listen(serveSite(host)));
      return Response.redirect(`${await siteOrigins.get(host)}${path}`);
    },
  };

  // Looks the site up at each request, so a new deployment shows at an origin that is already
  // open, and a deleted site turns into 404.
  const serveSite =
    (host: string): Handler =>
    ({ url }) => {
      // An address that ends in a slash means the index page there: "/docs/" is looked up as
      // "/docs/index.html". The path is decoded because the files are stored under plain names.
      const file = sites.get(host)?.get(decodeURIComponent(new URL(url).pathname).replace(/\/$/, "/index.html"));
      if (!file) return new Response("Not found", { status: 404 });
      return new Response(new Uint8Array(file.bytes), { headers: { "content-type": file.type } });
    };

  // Handles whatever reaches the main origin. The order matters: the request is noted, then a test
  // may answer it, then token and account are checked, and only then is a route looked for.
  const answer: Handler = async (request, body) => {
    const { pathname } = new URL(request.url);
    asked.push(`${request.method} ${pathname}`);
    // Comes ahead of the token check, so a test can script an answer for any path, whoever asks.
    const scripted = await behaviour.before(pathname);
    if (scripted) return scripted;
    if (pathname.startsWith("/client/")) {
      // Only API paths need a token. The OAuth routes and the published sites are open, since a
      // browser visits them without one.
      if (!accessTokens.has(bearerOf(request))) {
        return /\/accounts\/|\/pages\//.test(pathname)
          ? refusal(401, 10000, "Authentication error")
          : refusal(403, 9109, "Invalid access token");
      }
      const accountId = /\/accounts\/([^/]+)/.exec(pathname)?.[1];
      // Compares with the accounts of this moment, so a test that removes one makes its paths fail
      // from then on.
      if (accountId && !behaviour.accounts.some(({ id }) => id === accountId)) {
        return refusal(403, 10000, "Authentication error");
      }
    }
    for (const [pattern, handler] of Object.entries(routes)) {
      // The pattern must fit the whole of method and path. Its groups become the handler's
      // arguments after the body, so "(GET|PUT)" in the bucket route hands over the method first
      // and the bucket's name second. The first route that fits wins.
      const match = new RegExp(`^${pattern}$`).exec(`${request.method} ${pathname}`);
      if (match) return handler(request, body, ...match.slice(1));
    }
    return refusal(404, 7000, "No route for that URI");
  };

  // Starts a server for the API or for one site, and translates between Node's requests and the
  // web's Request and Response that handlers use.
  async function listen(handler: Handler): Promise<string> {
    const server = createServer(async (incoming, outgoing) => {
      // Refused before the body is read or any handler runs.
      if (isFromForeignPage(incoming)) return outgoing.writeHead(403).end();
      try {
        const { method = "GET", headers, url } = incoming;
        // Made without the body, which handlers get as bytes in their second argument.
        const request = new Request(`http://${headers.host}${url}`, {
          method,
          headers: headers as Record<string, string>,
        });
        const response = await handler(request, await buffer(incoming));
        outgoing.writeHead(response.status, Object.fromEntries(response.headers)).end(await response.bytes());
      } catch (error) {
        // Whatever a handler throws, such as a syntax error from a body that isn't JSON, becomes
        // an answer instead of an unhandled rejection.
        outgoing.writeHead(400).end(String(error));
      }
    });
    servers.push(server);
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await once(server.listen(0, "127.0.0.1"), "listening");
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  }

  const origin = await listen(answer);
  return {
    origin,
    behaviour,
    routes,
    accessTokens,
    sites,
    buckets,
    asked,
    /** What replaces the real service's settings. */
    settings: {
      authorizationServer: origin,
      apiBase: `${origin}/client/v4`,
      clientId: "corvanta-practice",
      callbackPort: "0",
      ...(await writeStandInWrangler(folder, `${origin}/client/v4`)),
      practiceSites: `${origin}/practice/`,
    },
    close() {
      // Closing alone would wait for connections that are kept alive, so they are ended too. The
      // list includes the servers of the sites.
      for (const server of servers) server.close().closeAllConnections();
    },
  };
}
