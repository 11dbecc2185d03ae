/*
 * Fetches a release feed, checks its members and decides whether the release is newer than the
 * installation. `loadDesktopRemoteUpdateMetadata` takes the raw record from `fetchFeed`, picks the
 * members it needs and has them validated before it returns them. The eligibility check validates
 * once more, so it can also be given metadata from elsewhere. The staging percentage is checked
 * for its range but has no influence on that verdict.
 */
import semver from "semver";
import { parse as parseYaml } from "yaml";
import { isCount, isRecord, isText } from "../../../../shared/rules.ts";
import { readCappedBody } from "../../../core/http/read-body.ts";

const FEED_TIMEOUT_MS = 30_000;
const MAX_FEED_BYTES = 128 * 1024;
const MAX_REDIRECTS = 5;

export interface InstallationIdentity {
  version: string;
  /** The build number; 0 for a build that has none. */
  internalVersion: number;
}

export interface RemoteUpdateMetadata extends InstallationIdentity {
  /** The share of installations that the release is offered to. */
  stagingPercentage: number;
  releaseNotes: string | null;
}

export interface UpdateEligibility {
  eligible: boolean;
  reason: "eligible" | "internal-version-not-newer" | "semver-not-newer";
}

export async function fetchFeed(feedUrl: string, fetchImpl = fetch): Promise<Record<string, unknown>> {
  const response = await requestFeed(new URL(feedUrl), fetchImpl);
  if (!response.ok) {
    // The body of a refused answer isn't read, so it is cancelled to let go of the connection.
    await response.body?.cancel();
    throw Object.assign(new Error(`Update metadata returned HTTP ${response.status}.`), {
      code: response.status === 404 ? "UPDATE_FEED_NOT_CONFIGURED" : "UPDATE_FEED_HTTP_ERROR",
      statusCode: response.status,
    });
  }
  // The search for repeated keys takes quadratic time, during which the host stands still.
  const feed: unknown = parseYaml(await readFeedText(response), { uniqueKeys: false });
  // An empty document parses to null and becomes an empty record, which then fails validation for
  // want of a version.
  return isRecord(feed) ? feed : {};
}

/** The feed vouches for the program that gets installed, so no redirect may lead it onto a line that others can write to. */
async function requestFeed(first: URL, fetchImpl: typeof fetch): Promise<Response> {
  // One signal serves all hops, so the 30 seconds cover the whole chain of redirects and don't
  // start anew with each.
  const signal = AbortSignal.timeout(FEED_TIMEOUT_MS);
  let url = first;
  // The first request is round 0, so up to six are sent: five redirects are followed, a sixth ends
  // in the error below.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    // With "manual", fetch hands each redirect back, so the target can be checked before anything
    // is requested from it.
    const response = await fetchImpl(url.href, { cache: "no-store", redirect: "manual", signal });
    const location = response.headers.get("location");
    if (!location || response.status < 300 || response.status >= 400) return response;
    await response.body?.cancel();
    url = new URL(location, url);
    // HTTPS may lead to another host, plain HTTP only to the origin of the first address. An
    // origin includes the scheme, so a feed that starts on HTTPS can't be moved to HTTP at all.
    if (url.protocol !== "https:" && url.origin !== first.origin) {
      throw new Error("Update metadata was redirected to an address without HTTPS.");
    }
  }
  throw new Error("Update metadata was redirected too often.");
}

async function readFeedText(response: Response): Promise<string> {
  const bytes = await readCappedBody(response, MAX_FEED_BYTES);
  if (!bytes) throw new Error("Update metadata is too large.");
  return bytes.toString();
}

export async function loadDesktopRemoteUpdateMetadata(feedUrl: string, fetchImpl = fetch) {
  const feed = await fetchFeed(feedUrl, fetchImpl);
  // `Number` reads the text "42" as 42 and makes NaN of an absent member, which is no integer.
  // Unusable release notes become null and don't spoil the release.
  return validateRemoteUpdateMetadata({
    version: isText(feed.version) ? feed.version : "",
    internalVersion: Number(feed.internalVersion),
    stagingPercentage: Number(feed.stagingPercentage),
    releaseNotes: isText(feed.releaseNotes) ? feed.releaseNotes : null,
  });
}

export function validateRemoteUpdateMetadata(metadata: RemoteUpdateMetadata): RemoteUpdateMetadata {
  const { version, internalVersion, stagingPercentage } = metadata;
  if (!semver.valid(version)) throw new Error(`Remote version must be valid SemVer: ${version}`);
  requireDesktopInternalVersion(internalVersion);
  if (!isCount(stagingPercentage) || stagingPercentage > 100) {
    throw new Error("stagingPercentage must be an integer from 0 through 100.");
  }
  return metadata;
}

/**
 * Zero is accepted only for the local side, where a build may have no number; a release needs at
 * least 1.
 */
export function requireDesktopInternalVersion(value: unknown, { allowZero = false } = {}): void {
  const least = allowZero ? 0 : 1;
  if (!isCount(value) || value < least) throw new Error(`internalVersion must be an integer of at least ${least}.`);
}

/** Both the build number and the version have to rise. */
export function evaluateDesktopUpdateEligibility(
  local: InstallationIdentity,
  remote: RemoteUpdateMetadata,
): UpdateEligibility {
  validateRemoteUpdateMetadata(remote);
  if (!semver.valid(local.version)) throw new Error(`Local version must be valid SemVer: ${local.version}`);
  requireDesktopInternalVersion(local.internalVersion, { allowZero: true });
  // With 1.4.0 and build 12 installed, 1.5.0 with build 12 is refused here, while 1.4.0 with build
  // 13 passes and is refused by the next line.
  if (remote.internalVersion <= local.internalVersion) return { eligible: false, reason: "internal-version-not-newer" };
  if (!semver.gt(remote.version, local.version)) return { eligible: false, reason: "semver-not-newer" };
  return { eligible: true, reason: "eligible" };
}
