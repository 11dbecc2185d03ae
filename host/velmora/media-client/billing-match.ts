/*
 * Finds out what one generation cost by looking up its request or task id in the gateway's log.
 * The log rows and the quota rate are fetched together, then matched without further requests.
 * Doubt about the rows, ids, currency or rate yields "unknown" instead of a guessed amount; only
 * malformed ids throw.
 */
import { billingIdPattern, openBilling, type VelmoraBilling } from "../../../shared/account/media-billing.ts";
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import { isCount, isRecord, isText } from "../../../shared/rules.ts";
import { memberAt } from "../media/media-failure.ts";
import { type GatewayLine, json } from "./exchange.ts";
import { invalidInput } from "./media-error.ts";
import { parseJsonObject } from "./parse-json.ts";
import { TASK_ID } from "./video-tasks.ts";

export interface BillingIdentity {
  requestId?: string;
  taskId?: string;
  accountId?: string | number;
}

type Row = Record<string, unknown>;

const CONSUMPTION = 2;

export async function lookupBilling(
  line: GatewayLine,
  key: string,
  identity: BillingIdentity,
): Promise<VelmoraBilling> {
  const { requestId, taskId, accountId } = identity;
  // Without either id no row could be matched, so nothing is requested.
  if (!requestId && !taskId) return openBilling("unknown");
  const isValid =
    (!requestId || safeSupportId(requestId)) &&
    (!taskId || TASK_ID.test(taskId)) &&
    (accountId === undefined || isCount(accountId) || safeSupportId(accountId));
  if (!isValid) throw invalidInput();
  // What can't be read leaves the billing unknown, and it is asked for again later.
  const dataOf = (path: string) =>
    json(line, key, path).then(
      ({ body }) => (body.success === false ? undefined : body.data),
      () => undefined,
    );
  // An absent id adds no parameter, where passing it on directly would send the text "undefined".
  const query = new URLSearchParams({
    ...(requestId && { request_id: requestId }),
    ...(taskId && { task_id: taskId }),
  });
  // A failed call gives undefined and doesn't reject the pair: without the status, a row that
  // carries its own rate can still be priced.
  const [log, status] = await Promise.all([dataOf(`/api/log/token?${query}`), dataOf("/api/status")]);
  return matchVelmoraBilling(
    Array.isArray(log) ? log : memberAt(log, "items"),
    identity,
    memberAt(status, "quota_per_unit"),
  );
}

/** Reports an amount only if exactly one consumption belongs to the generation, and nothing in the log contradicts it. */
export function matchVelmoraBilling(rows: unknown, identity: BillingIdentity, quotaPerUnit?: unknown): VelmoraBilling {
  const { requestId, taskId } = identity;
  const unknown = openBilling("unknown", { velmoraRequestId: requestId, velmoraTaskId: taskId });
  // Either id is enough to claim a row here; whether the other id disagrees is checked afterwards.
  const own = (Array.isArray(rows) ? rows.filter(isRecord) : []).filter(
    (row) => (requestId && row.request_id === requestId) || (taskId && detailsOf(row).task_id === taskId),
  );
  // The log may repeat a row. Any other second row is another event, or another version of this one.
  const [row] = own;
  if (!row || new Set(own.map(canonicalJson)).size > 1 || contradicts(row, identity)) return unknown;
  const eventId = row.billing_event_id;
  // An event id may be text of the known pattern or a number above 0.
  const isEvent = isText(eventId) ? billingIdPattern.test(eventId) : isCount(eventId) && eventId > 0;
  const actualAmount = dollarsOf(row, quotaPerUnit);
  // The amount is compared with null, so a charge of 0 still counts as reported.
  if (!isEvent || row.type !== CONSUMPTION || actualAmount === null) return unknown;
  return { ...unknown, status: "reported", currency: "USD", actualAmount, billingEventId: String(eventId) };
}

function contradicts(row: Row, { requestId, taskId, accountId }: BillingIdentity): boolean {
  // An id that the log leaves out contradicts nothing; only two present and different ids do.
  const differs = (asked: unknown, logged: unknown) => Boolean(asked && logged) && asked !== logged;
  // The account is stricter: once given, a row without a user id is foreign too. Both sides become
  // text, so 7 and "7" agree.
  const isForeign = accountId !== undefined && String(row.user_id) !== String(accountId);
  return isForeign || differs(requestId, row.request_id) || differs(taskId, detailsOf(row).task_id);
}

function dollarsOf(row: Row, quotaPerUnit: unknown): number | null {
  const details = detailsOf(row);
  const pricing = asRecord(details.video_pricing);
  const isInDollars = [row, details, pricing].every(({ currency }) => currency === undefined || currency === "USD");
  // A rate in the row's own pricing comes first, even an unusable one: null there gives no amount
  // and doesn't fall back to the general rate. A quota of 500 at 1000 per dollar makes 0.5.
  const divisor = Object.hasOwn(pricing, "quota_per_usd") ? pricing.quota_per_usd : quotaPerUnit;
  if (!isInDollars || !isCount(row.quota) || typeof divisor !== "number" || !Number.isFinite(divisor) || divisor <= 0)
    return null;
  const amount = row.quota / divisor;
  // A tiny divisor can push the quotient past the number range, and Infinity is no amount.
  return Number.isFinite(amount) ? amount : null;
}

const detailsOf = (row: Row) => asRecord(row.other);

/** The gateway sends nested records either as they are or as JSON text. */
function asRecord(value: unknown): Row {
  // Text that yields no JSON object becomes an empty record, so callers can read members without
  // checking.
  if (isText(value)) return parseJsonObject(Buffer.from(value)) ?? {};
  return isRecord(value) ? value : {};
}
