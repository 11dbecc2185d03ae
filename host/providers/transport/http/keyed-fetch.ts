import { patientFetch } from "./patient-fetch.ts";

const mostRedirects = 5;

/**
 * `fetch` drops an Authorization header on a redirect to another origin, but would carry "x-api-key" along. A request
 * with that header follows redirects only within its origin; any other comes back as the response that it is.
 */
export async function fetchWithKey(address: string, request: RequestInit): Promise<Response> {
  if (!new Headers(request.headers).has("x-api-key")) return patientFetch(address, request);
  for (let url = new URL(address), redirects = 0; ; redirects += 1) {
    const response = await patientFetch(url, { ...request, redirect: "manual" });
    const location = [307, 308].includes(response.status) ? response.headers.get("location") : null;
    const target = location === null ? null : URL.parse(location, url);
    if (target?.origin !== url.origin || redirects === mostRedirects) return response;
    await response.body?.cancel();
    url = target;
  }
}
