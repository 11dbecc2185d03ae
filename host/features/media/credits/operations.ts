/*
 * Answers four requests about image and video credits: read a balance or redeem a voucher for
 * either kind. The exported functions differ only in the relay call and the texts they pass on;
 * readBalance and redeem do the work. Both open the wallet, ask the relay and spread its answer
 * into an ok result. What openWallet or the relay call throws is turned into a CreditFailure, so a
 * caller has to check ok instead of catching.
 */
import type {
  CreditBalance,
  CreditFailure,
  PromptCorvantaVoucherRedemption,
} from "../../../../shared/media/credits.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { RelayUnavailableError } from "../../../providers/relay/relay-errors.ts";
import {
  relayPromptCorvantaCreditStatus,
  relayPromptCorvantaVideoCreditStatus,
  relayRedeemPromptCorvantaVideoVoucher,
  relayRedeemPromptCorvantaVoucher,
} from "../../../providers/relay/relay-wallet.ts";
import { IMAGE_CREDIT_TEXTS, openWallet, VIDEO_CREDIT_TEXTS, type WalletTexts, walletFailure } from "./wallet.ts";

export { runCreditImageGen } from "./credit-images.ts";

type Balance = Promise<CreditBalance | CreditFailure>;
type Redemption = Promise<PromptCorvantaVoucherRedemption | CreditFailure>;

const INVALID_VOUCHER: CreditFailure = { ok: false, code: "voucher_invalid", message: "兑换码无效或已使用" };
const NO_SECURE_STORAGE = "系统安全存储不可用，暂时无法兑换。";

export function getPromptCorvantaCreditStatus(host: CorvantaBackendHost): Balance {
  return readBalance(host, relayPromptCorvantaCreditStatus, IMAGE_CREDIT_TEXTS);
}

export function getPromptCorvantaVideoCreditStatus(host: CorvantaBackendHost): Balance {
  return readBalance(host, relayPromptCorvantaVideoCreditStatus, VIDEO_CREDIT_TEXTS);
}

export function redeemPromptCorvantaCode(host: CorvantaBackendHost, request: unknown): Redemption {
  // Only the text for an unreachable service changes here. The texts for a damaged or revoked
  // wallet stay those of the balance, and redeem replaces the one for secure storage.
  const texts = { ...IMAGE_CREDIT_TEXTS, unavailable: "兑换服务暂不可用，请稍后重试。" };
  return redeem(host, request, relayRedeemPromptCorvantaVoucher, texts);
}

export function redeemPromptCorvantaVideoCode(host: CorvantaBackendHost, request: unknown): Redemption {
  const texts = { ...VIDEO_CREDIT_TEXTS, unavailable: "视频兑换服务暂不可用，请稍后重试。" };
  return redeem(host, request, relayRedeemPromptCorvantaVideoVoucher, texts);
}

async function readBalance(
  host: CorvantaBackendHost,
  ask: typeof relayPromptCorvantaCreditStatus,
  texts: WalletTexts,
): Balance {
  try {
    const { relay, wallet, options } = await openWallet(host);
    // The await has to stay inside the try: a promise returned as it is would reject past the
    // catch, and the caller would get an exception instead of a CreditFailure.
    return { ok: true, ...(await ask(relay, wallet, options)) };
  } catch (error) {
    return walletFailure(error, texts);
  }
}

async function redeem(
  host: CorvantaBackendHost,
  request: unknown,
  ask: typeof relayRedeemPromptCorvantaVoucher,
  texts: WalletTexts,
): Redemption {
  // Anything but a record counts as an empty request, so both fields become "" and the check below
  // turns it down.
  const typed = isRecord(request) ? request : {};
  const trimmed = (value: unknown) => (isText(value) ? value.trim() : "");
  // " Ab12Cd " becomes "ab12cd" and passes the pattern. The request id is trimmed too, but keeps
  // its case.
  const voucher = { code: trimmed(typed.code).toLowerCase(), requestId: trimmed(typed.requestId) };
  // Runs before openWallet, which may make a wallet, so a mistyped code such as "abc-12" touches
  // neither the wallet nor the relay.
  if (!/^[a-z0-9]{6}$/.test(voucher.code) || !voucher.requestId) return INVALID_VOUCHER;
  try {
    const { relay, wallet, options } = await openWallet(host);
    return { ok: true, ...(await ask(relay, wallet, voucher, options)) };
  } catch (error) {
    // The relay's verdict on the voucher is looked at first, since walletFailure doesn't know
    // these codes and would report both as "unavailable".
    return refusalOf(error) ?? walletFailure(error, { ...texts, noSecureStorage: NO_SECURE_STORAGE });
  }
}

function refusalOf(error: unknown): CreditFailure | null {
  if (!(error instanceof RelayUnavailableError)) return null;
  if (error.relayCode === "voucher_invalid") return INVALID_VOUCHER;
  if (error.relayCode !== "too_many_attempts") return null;
  // Whole seconds, and at least one: 0.2 rounds to 0 and is raised to 1. Without a number from the
  // relay the wait is 60.
  const retryAfterSeconds = Math.max(1, Math.round(error.details?.retryAfterSeconds ?? 60));
  return { ok: false, code: "too_many_attempts", message: "Too Many Attempts", retryAfterSeconds };
}
