import type { Route } from "playwright-core";
import { ownAddress, schemeOrigin } from "./addresses.ts";

/** The browser ends the connection, and the application with it, at a message of 100 MB; this is one in base 64. */
const MOST_BYTES = 70 * 1024 * 1024;

export type Respond = (request: Request) => Promise<Response> | Response;

/** Answers an intercepted request with what the handler of its scheme responds. */
export async function serve(route: Route, schemes: ReadonlyMap<string, Respond>): Promise<void> {
  const address = ownAddress(route.request().url());
  const respond = schemes.get(address.slice(0, address.indexOf(":")));
  return respond ? answerWith(route, address, respond, schemes) : route.abort();
}

export async function answerWith(
  route: Route,
  address: string,
  respond: Respond,
  schemes: ReadonlyMap<string, Respond>,
): Promise<void> {
  const asked = route.request();
  const headers = Object.entries(asked.headers()).filter(([name]) => !name.startsWith(":"));
  const body = asked.postDataBuffer() as Uint8Array<ArrayBuffer> | null;
  const request = new Request(address, { method: asked.method(), headers, body });
  const response = await answerOrFailure(respond, request);
  const content = Buffer.from(await response.arrayBuffer());
  const isTooLong = content.length > MOST_BYTES;
  if (isTooLong) console.error(`${request.url} is too long to be served whole: ${content.length} bytes`);
  await route.fulfill({
    status: isTooLong ? 413 : response.status,
    headers: withServedOrigins(Object.fromEntries(response.headers), schemes),
    body: isTooLong ? "" : content,
  });
}

async function answerOrFailure(respond: Respond, request: Request): Promise<Response> {
  try {
    return await respond(request);
  } catch (error) {
    console.error(`${request.url} could not be served:`, error);
    return new Response("", { status: 500 });
  }
}

/** A content policy that allows a registered scheme has to allow the origin under which it is served. */
function withServedOrigins(headers: Record<string, string>, schemes: ReadonlyMap<string, Respond>) {
  const name = "content-security-policy";
  let policy = headers[name];
  if (!policy) return headers;
  for (const scheme of schemes.keys()) policy = policy.replaceAll(`${scheme}:`, schemeOrigin(scheme));
  return { ...headers, [name]: policy };
}

/** Passes a response of an outside site on with its cookies rewritten. */
export async function rewriteCookies(route: Route, rewrite: (cookie: string) => string): Promise<void> {
  const response = await route.fetch({ maxRedirects: 0 });
  const cookies = response.headersArray().filter(({ name }) => name.toLowerCase() === "set-cookie");
  if (cookies.length === 0) return route.fulfill({ response });
  const headers = { ...response.headers(), "set-cookie": cookies.map(({ value }) => rewrite(value)).join("\n") };
  await route.fulfill({ response, headers });
}
