/*
 * Asks a gateway site two questions with the same key: first for its models, then for its owner.
 * Both go through one request helper, which turns each failure into a VelmoraAccessError with a
 * code. The first answer decides whether the key is usable, and the second may fail without
 * spoiling the result, unless it says that the key is refused. Texts taken from answers are
 * checked for the key itself before they are passed on as a request number or an owner.
 */
import type { VelmoraCapabilities } from "../../../shared/account/account-records.ts";
import { type VelmoraSiteId, velmoraSite } from "../../../shared/account/sites.ts";
import { looksLikeCredential, safeSupportId } from "../../../shared/account/support-id.ts";
import { isCount, isNonBlank, isRecord } from "../../../shared/rules.ts";
import { nowIso } from "../../core/clock.ts";
import { statusCode, VelmoraAccessError } from "./account-errors.ts";
import { velmoraCapabilities } from "./capabilities.ts";
import { readVelmoraResponseData } from "./envelope.ts";
import {
  boundedJson,
  type GatewayRequestOptions,
  MODEL_BYTES,
  openGatewayRequest,
  USAGE_BYTES,
} from "./gateway-request.ts";
import { hasControlCharacter, parseVelmoraModelRows, type VelmoraModelRow } from "./model-rows.ts";

/** The gateway account behind a key. */
export interface VelmoraKeyOwner {
  id: string;
  /**
   * Null when the gateway sent no name, or one that isAccountName turns down.
   */
  name: string | null;
}

export interface VelmoraAccessInspection {
  siteId: VelmoraSiteId;
  capabilities: VelmoraCapabilities;
  modelRows: VelmoraModelRow[];
  /**
   * Null when the owner couldn't be found out; the key itself still works then.
   */
  account: VelmoraKeyOwner | null;
}

export type InspectAccess = (apiKey: string, siteId?: VelmoraSiteId) => Promise<VelmoraAccessInspection>;

/** Checks a key against a site: which models it can use, and whose it is. */
export function createVelmoraAccessClient(options: GatewayRequestOptions & { now?: () => string } = {}): InspectAccess {
  const { now = nowIso } = options;

  // Resolves only with the body of a successful answer that doesn't refuse the key. The limit
  // bounds how much of a body is read, for failures as well.
  async function get(url: string, key: string, limit: number): Promise<unknown> {
    try {
      const { response, deadline } = await openGatewayRequest(url, key, options);
      if (!response.ok) {
        // The status decides; a body that can't be read in time only tells no request number.
        const body = await boundedJson(response, limit, deadline).catch(() => undefined);
        throw new VelmoraAccessError(statusCode(response.status), {
          httpStatus: response.status,
          supportId: supportId(response, body, key),
        });
      }
      // Reading the body gets the deadline that came with the response, so a slow body can't hold
      // the check open without end.
      const body = await boundedJson(response, limit, deadline);
      if (refusesKey(body)) {
        throw new VelmoraAccessError("invalid_api_key", { supportId: supportId(response, body, key) });
      }
      return body;
    } catch (error) {
      // Errors that already have a code pass through, such as a refused key; anything else, such
      // as a cut connection, counts as the network's fault.
      throw error instanceof VelmoraAccessError ? error : new VelmoraAccessError("network_unavailable");
    }
  }

  return async (apiKey, siteId) => {
    const site = velmoraSite(siteId);
    // Trimming is for this test only; the key is sent as it was given.
    if (!apiKey.trim()) throw new VelmoraAccessError("invalid_api_key");
    const modelRows = parseVelmoraModelRows(await get(`${site.origin}/v1/models`, apiKey, MODEL_BYTES));
    const capabilities = velmoraCapabilities(modelRows, site.id, now());
    const { llm, image, video } = capabilities;
    // Unsupported media don't count: a key that offers nothing but those ends here, before the
    // owner is asked for.
    if (llm.length + image.length + video.length === 0) throw new VelmoraAccessError("no_usable_models");
    const account = await get(`${site.origin}/api/usage/token/`, apiKey, USAGE_BYTES)
      .then((body) => accountFrom(body, apiKey))
      .catch((error) => {
        // Whose key it is matters less than that it works.
        if (error instanceof VelmoraAccessError && error.code === "invalid_api_key") throw error;
        return null;
      });
    return { siteId: site.id, capabilities, modelRows, account };
  };
}

/** The gateway can refuse a key in an answer whose HTTP status is a success. */
function refusesKey(body: unknown): boolean {
  if (!isRecord(body)) return false;
  // The comparison is strict: a numeric 401 counts as a refusal, the text "401" doesn't.
  return body.code === 401 || (isRecord(body.error) && body.error.code === "invalid_api_key");
}

/** The number under which the gateway knows a request. */
export function supportId(response: Response, raw: unknown, key: string): string | undefined {
  const headers = ["x-oneapi-request-id", "x-request-id", "request-id"].map((name) => response.headers.get(name));
  const body = isRecord(raw) ? raw : {};
  const members = [body, isRecord(body.error) ? body.error : {}].flatMap((part) => [
    part.request_id,
    part.requestId,
    part.supportId,
  ]);
  // Headers come before the body, and the body's own members before those of its "error". The
  // first candidate that passes both tests wins; one that contains the key is skipped, so the key
  // can't end up in a message through its request number.
  return [...headers, ...members].map(safeSupportId).find((id) => id && !id.includes(key));
}

export function accountFrom(raw: unknown, key: string): VelmoraKeyOwner | null {
  const data = readVelmoraResponseData(raw);
  const account = isRecord(data) ? data.account : undefined;
  if (!isRecord(account)) return null;
  // A numeric id becomes text first, so 7 gives "7"; either form then has to pass the same check.
  const id = safeSupportId(isCount(account.id) ? String(account.id) : account.id);
  // Without a usable id there is no owner at all, whereas an unusable name only leaves the name
  // null.
  if (!id || id.includes(key)) return null;
  return { id, name: isAccountName(account.name, key) ? account.name.trim() : null };
}

function isAccountName(value: unknown, key: string): value is string {
  // The length is measured before accountFrom trims the name, so spaces around it count towards
  // the 128.
  if (!isNonBlank(value) || value.length > 128 || hasControlCharacter(value)) return false;
  return !looksLikeCredential(value) && !value.includes(key);
}
