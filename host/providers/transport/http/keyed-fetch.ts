import { patientFetch } from "./patient-fetch.ts";

const mostRedirects = 5;

/** The headers of our requests that hold a secret, beside Authorization. */
const secretHeaders = ["x-api-key", "x-prompt-wallet-secret"];

/**
 * `fetch` drops an Authorization header on a redirect to another origin, but would carry any other secret along. A request
 * with one follows redirects only within its origin; any other comes back as the response that it is.
 */
export async function fetchWithKey(
  address: string,
  request: RequestInit,
  send: typeof patientFetch = patientFetch,
): Promise<Response> {
  const headers = new Headers(request.headers);
  if (!secretHeaders.some((name) => headers.has(name))) return send(address, request);
  for (let url = new URL(address), redirects = 0; ; redirects += 1) {
    const response = await send(url, { ...request, redirect: "manual" });
    const location = [307, 308].includes(response.status) ? response.headers.get("location") : null;
    const target = location === null ? null : URL.parse(location, url);
    if (target?.origin !== url.origin || redirects === mostRedirects) return response;
    await response.body?.cancel();
    url = target;
  }
}
