// The credits of a wallet: reading them, adding a voucher's, and reserving and settling them for images.
import { z } from "zod";
import { isCount, isNonBlank, isText } from "../../../shared/rules.ts";
import { count } from "../../../shared/schemas.ts";
import type { WalletCredentials } from "../../velmora/stores/wallet-store.ts";
import {
  buildPromptWalletHeaders,
  postJson,
  type Relay,
  type RelayOptions,
  type ReservedCredit,
  unavailable,
} from "./relay-request.ts";

/**
 * The object schema drops unknown keys, so spreading a parsed snapshot into a result adds these
 * two fields and nothing else from the relay's answer.
 */
const CreditSnapshot = z.object({ availableCredits: count, reservedCredits: count });
export type CreditSnapshot = z.infer<typeof CreditSnapshot>;

export interface VoucherRequest {
  code: string;
  /** The caller's, by which the relay knows a repeated request. */
  requestId: string;
}

export interface VoucherRedemption extends CreditSnapshot {
  /** How many the voucher held. */
  credits: number;
  /**
   * Zero is allowed here, as for a new wallet, whereas a voucher of zero credits is refused.
   */
  previousAvailableCredits: number;
}

export interface CreditReservation extends CreditSnapshot {
  batchId: string;
  /** One for each reserved credit. */
  itemIds: string[];
  expiresAtMs: number;
}

export interface CreditSettlement extends CreditSnapshot {
  itemStatus: "consumed" | "released";
}

/** The credits that the relay tells in every answer about a wallet. */
export function creditSnapshot(answer: Record<string, unknown>, label: string): CreditSnapshot {
  // This runs before an answer's own fields are looked at, so a bad balance is the first thing
  // told, whatever else is wrong.
  const snapshot = CreditSnapshot.safeParse(answer);
  if (!snapshot.success) throw unavailable(label, "invalid credit snapshot");
  return snapshot.data;
}

/**
 * Image credits and video credits are read from separate paths under the same wallet headers. The
 * two readers differ in path and label alone.
 */
export function relayPromptCorvantaCreditStatus(
  relay: Relay,
  wallet: WalletCredentials,
  options?: RelayOptions,
): Promise<CreditSnapshot> {
  const label = "Prompt Corvanta credit status unavailable";
  return readCredits(relay, "/prompt-corvanta/wallet/status", wallet, label, options);
}

export function relayPromptCorvantaVideoCreditStatus(
  relay: Relay,
  wallet: WalletCredentials,
  options?: RelayOptions,
): Promise<CreditSnapshot> {
  const label = "Prompt Corvanta video credit status unavailable";
  return readCredits(relay, "/prompt-corvanta/video/wallet/status", wallet, label, options);
}

/**
 * The caller should keep `requestId` when it repeats a request, since it is sent to the relay
 * unchanged and no new one is made here.
 */
export function relayRedeemPromptCorvantaVoucher(
  relay: Relay,
  wallet: WalletCredentials,
  voucher: VoucherRequest,
  options?: RelayOptions,
): Promise<VoucherRedemption> {
  const label = "Prompt Corvanta voucher redemption unavailable";
  return redeem(relay, "/prompt-corvanta/wallet/redeem", wallet, voucher, label, options);
}

export function relayRedeemPromptCorvantaVideoVoucher(
  relay: Relay,
  wallet: WalletCredentials,
  voucher: VoucherRequest,
  options?: RelayOptions,
): Promise<VoucherRedemption> {
  const label = "Prompt Corvanta video voucher redemption unavailable";
  return redeem(relay, "/prompt-corvanta/video/wallet/redeem", wallet, voucher, label, options);
}

/**
 * Sets credits aside before images are made. Each item id in the result is later settled on its
 * own, together with the batch id, through `relaySettlePromptCorvantaCredit`.
 */
export async function relayReservePromptCorvantaCredits(
  relay: Relay,
  wallet: WalletCredentials,
  reservation: { count: number },
  options?: RelayOptions,
): Promise<CreditReservation> {
  const label = "Prompt Corvanta credit reservation unavailable";
  const headers = buildPromptWalletHeaders(wallet);
  // `label` and `headers` come after the spread, so nothing in `options` can replace the wallet's
  // headers.
  const answer = await postJson(relay, "/prompt-corvanta/credits/reserve", reservation, { ...options, label, headers });
  const snapshot = creditSnapshot(answer, label);
  const { batchId } = answer;
  // Unfit ids are dropped first and the rest counted below. For a count of 2, `["1", 2]` leaves
  // one id and the whole answer is refused, so a caller never gets fewer ids than it asked credits
  // for. An answer without a list counts as an empty one.
  const itemIds = Array.isArray(answer.itemIds) ? answer.itemIds.filter((id) => isText(id) && id !== "") : [];
  const expiresAtMs = numberOf(answer.expiresAtMs);
  if (!isText(batchId) || !batchId || itemIds.length !== reservation.count || !Number.isFinite(expiresAtMs)) {
    throw unavailable(label, "invalid response");
  }
  return { batchId, itemIds, expiresAtMs, ...snapshot };
}

/** Reports the outcome of the image that a credit was reserved for. The relay replies whether the credit is spent. */
export async function relaySettlePromptCorvantaCredit(
  relay: Relay,
  credit: ReservedCredit,
  settlement: object,
  options?: RelayOptions,
): Promise<CreditSettlement> {
  const label = "Prompt Corvanta credit settlement unavailable";
  // The batch and item ids travel in the headers with the wallet, so `settlement` needs to hold
  // the outcome only.
  const headers = buildPromptWalletHeaders(credit.wallet, credit);
  const answer = await postJson(relay, "/prompt-corvanta/credits/settle", settlement, { ...options, label, headers });
  const snapshot = creditSnapshot(answer, label);
  const { itemStatus } = answer;
  // Any other status is an error, as the caller could not tell from it whether the credit was
  // spent.
  if (itemStatus !== "consumed" && itemStatus !== "released") throw unavailable(label, "invalid response");
  return { itemStatus, ...snapshot };
}

/**
 * Both status paths are posted an empty object, because the headers already say which wallet is
 * meant.
 */
async function readCredits(
  relay: Relay,
  path: string,
  wallet: WalletCredentials,
  label: string,
  options?: RelayOptions,
): Promise<CreditSnapshot> {
  const headers = buildPromptWalletHeaders(wallet);
  return creditSnapshot(await postJson(relay, path, {}, { ...options, label, headers }), label);
}

/**
 * Shared by image and video vouchers. The voucher is posted as it stands, and the answer must hold
 * a valid balance, the credits added and the balance before.
 */
async function redeem(
  relay: Relay,
  path: string,
  wallet: WalletCredentials,
  voucher: VoucherRequest,
  label: string,
  options?: RelayOptions,
): Promise<VoucherRedemption> {
  const headers = buildPromptWalletHeaders(wallet);
  const answer = await postJson(relay, path, voucher, { ...options, label, headers });
  const snapshot = creditSnapshot(answer, label);
  const credits = numberOf(answer.credits);
  const previousAvailableCredits = numberOf(answer.previousAvailableCredits);
  // Credits of "5" become 5 and pass. Credits of 0 fail, as does a previous balance of `null`,
  // which `numberOf` has made NaN.
  if (!isCount(credits) || credits === 0 || !isCount(previousAvailableCredits)) {
    throw unavailable(label, "invalid response");
  }
  return { credits, previousAvailableCredits, ...snapshot };
}

/** The relay writes some numbers as text. */
function numberOf(value: unknown): number {
  // Plain `Number` would turn `null` and blank text into 0, which would pass for a real previous
  // balance. Here they become NaN, which the callers' checks refuse. Text that is no number also
  // gives NaN.
  return typeof value === "number" || isNonBlank(value) ? Number(value) : Number.NaN;
}
