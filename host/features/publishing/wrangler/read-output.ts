// Wrangler writes for people. These are the few things that are read from it.

const CALLBACK_ADDRESS = "http://localhost:8976/oauth/callback";

/**
 * Tried in this order, so a labelled id wins over a bare one wherever they stand in the text. A
 * label allows 16 or more hex digits; without one it must be exactly 32.
 */
const accountIds = [
  /account\s*id\s*[:|]\s*([0-9a-f]{16,})/i,
  /\baccount\b.*\bid\b.*?\b([0-9a-f]{16,})\b/i,
  /\b([0-9a-f]{32})\b/i,
];
const accountLabels = [
  /account\s*name\s*[:|]\s*([^|\r\n]+)/i,
  /account\s*[:|]\s*([^|\r\n]+)/i,
  // Without the point that ends the sentence.
  /associated\s+with\s+the\s+email\s+['"]?([^'"\s]+@[^'"\s]*[^'"\s.])/i,
  /logged\s+in\s+as\s+([^'"\s]+@[^'"\s]*[^'"\s.])/i,
  /\b([\w.%+-]+@[a-z0-9.-]+\.[a-z]{2,})\b/i,
];

/**
 * The patterns have no "g" flag, so exec starts at the beginning each time. A capture that trims
 * to nothing counts as no match, and the next pattern gets its turn.
 */
const firstMatch = (patterns: RegExp[], text: string) =>
  patterns.map((pattern) => pattern.exec(text)?.[1]?.trim()).find(Boolean);

export function extractCloudflareAccount(output: string): { accountLabel: string; accountId: string | null } {
  return {
    accountLabel: firstMatch(accountLabels, output) ?? "已授权",
    accountId: firstMatch(accountIds, output) ?? null,
  };
}

/** Without any login, "whoami" says so and ends with the code of success. */
export const showsAuthorizationFailure = (output: string): boolean =>
  /not authenticated|not logged in|invalid (?:access|api) token|authentication error|\[code: (?:9109|10000)\]/i.test(
    output,
  );

export const isMissingProject = (output: string): boolean => /\[code: 8000007\]|project not found/i.test(output);

export const showsNetworkFailure = (output: string): boolean =>
  /fetch failed|connectivity issue|timed out|connect timeout|socket hang up|\b(?:ETIMEDOUT|ECONNRESET|ECONNREFUSED|ENOTFOUND|EAI_AGAIN)\b/i.test(
    output,
  );

/** The first address that is a login at one of the hosts with wrangler's own callback. Nothing else is opened. */
export function extractCloudflareAuthUrl(output: string, hosts: readonly string[]): string | null {
  const candidates = (output.match(/https:\/\/[^\s<>"'`]+/g) ?? []).map((text) =>
    URL.parse(text.replace(/[\]}),.;]+$/, "")),
  );
  return candidates.find((address) => address && isLoginAddress(address, hosts))?.href ?? null;
}

function isLoginAddress(
  { username, password, port, hash, hostname, pathname, searchParams: query }: URL,
  hosts: readonly string[],
) {
  // Host and path must be equal, not merely similar. An explicit ":443" passes, since URL drops
  // the default port of https. The last check also refuses empty values, such as "state=".
  return (
    !(username || password || port || hash) &&
    hosts.includes(hostname) &&
    pathname === "/oauth2/auth" &&
    query.get("response_type") === "code" &&
    query.get("code_challenge_method") === "S256" &&
    query.get("redirect_uri") === CALLBACK_ADDRESS &&
    ["client_id", "state", "code_challenge"].every((name) => query.get(name))
  );
}

export function findSiteAddress(output: string, projectName: string): string {
  const addresses = output.match(/https:\/\/[a-z0-9.-]+\.pages\.dev\b/g);
  return addresses?.findLast((address) => address.includes(projectName)) ?? `https://${projectName}.pages.dev`;
}

/**
 * "Uploading... (3/10)" gives done 3 and total 10; any other line gives null.
 */
export function readUploadCount(line: string): { done: number; total: number } | null {
  const match = /Uploading\.\.\. \((\d+)\/(\d+)\)/.exec(line);
  return match && { done: Number(match[1]), total: Number(match[2]) };
}

export function parseR2BucketList(output: string): string[] {
  // One character, 1 to 61 more and a last one make names of 3 to 63 characters. Lowercasing comes
  // before the Set, so "Media" and "media" count once, at the first one's place.
  const lines = output.matchAll(/^[ \t]*name[ \t]*[:|][ \t]*([a-z0-9][a-z0-9-]{1,61}[a-z0-9])[ \t]*$/gim);
  return [...new Set([...lines].map(([, name = ""]) => name.toLowerCase()))];
}

export const findR2DevUrl = (output: string): string | null =>
  /https:\/\/[a-z0-9-]+\.r2\.dev\b/i.exec(output)?.[0] ?? null;
