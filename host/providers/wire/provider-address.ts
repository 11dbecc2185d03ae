// Where a provider answers. People enter base addresses with and without a version, so each path is joined to both.
import { unescape as decoded } from "node:querystring";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";

const chatPath = "/chat/completions";
/** Many people enter the whole address of the chat. */
const chatPathAtEnd = /\/chat\/completions$/;

/** Adds the scheme that many people leave out. Only a public name stands for a server that has a certificate. */
export function completeAddress(baseUrl: string): string {
  if (!baseUrl || baseUrl.includes("://")) return baseUrl;
  const isPublic = /^[\w.-]+\.(?!(?:local|lan)\b)[a-z]{2,}(?:\/|$)/i.test(baseUrl);
  return `${isPublic ? "https" : "http"}://${baseUrl}`;
}

/**
 * Takes a login out of an address, such as "http://me:word@host", and gives it as the value of an Authorization header.
 * `fetch` refuses such addresses, and whoever sees them reads the password.
 */
export function splitLogin(address: string): { address: string; login: string } {
  const [start = "", scheme = "", user = "", password = ""] = /^(\w+:\/\/)([^/?#:]*):?([^/?#]*)@/.exec(address) ?? [];
  const login = Buffer.from(`${decoded(user)}:${decoded(password)}`).toString("base64");
  return { address: scheme + address.slice(start.length), login: start && `Basic ${login}` };
}

/** The same text for every way to write the same base address. */
export function normalizeBaseUrl(baseUrl: string): string {
  return withoutTrailingSlashes(baseUrl).replace(/\/v1$/, "");
}

/** The address of a path that begins with "/v1", which gives way to the version that the base address names. */
export function providerAddress(baseUrl: string, path: `/v1/${string}`): string {
  const base = withoutTrailingSlashes(baseUrl).replace(chatPathAtEnd, "");
  return base + (namesVersion(base) ? path.slice("/v1".length) : path);
}

export function chatCompletionsAddress(baseUrl: string): string {
  const base = withoutTrailingSlashes(baseUrl);
  if (chatPathAtEnd.test(base)) return base;
  return base.includes("/deployments/") ? base + chatPath : providerAddress(base, `/v1${chatPath}`);
}

/** The one kind that always speaks the Responses protocol; a call can ask others for it. */
export function shouldUseResponsesApi(provider: ProviderConfig): boolean {
  return provider.kind === "openai-codex";
}

export function responsesAddress(provider: ProviderConfig): string {
  return shouldUseResponsesApi(provider)
    ? `${withoutTrailingSlashes(provider.baseUrl)}/responses`
    : providerAddress(provider.baseUrl, "/v1/responses");
}

function namesVersion(base: string): boolean {
  return /\/v\d+$/.test(base);
}

function withoutTrailingSlashes(baseUrl: string): string {
  return baseUrl.trim().replace(/\/+$/, "");
}
