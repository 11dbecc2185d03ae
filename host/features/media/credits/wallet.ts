import type { CreditFailure } from "../../../../shared/media/credits.ts";
import { isRecord } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { Relay, RelayOptions } from "../../../providers/relay/relay-request.ts";
import type { WalletCredentials } from "../../../velmora/stores/wallet-store.ts";

export interface WalletAccess {
  relay: Relay;
  wallet: WalletCredentials;
  options: RelayOptions;
}

export interface WalletTexts {
  unavailable: string;
  noSecureStorage: string;
  damaged: string;
  revoked: string;
}

export const IMAGE_CREDIT_TEXTS: WalletTexts = {
  unavailable: "4K 次数服务暂不可用，请稍后重试。",
  noSecureStorage: "系统安全存储不可用，暂时无法使用 4K 次数。",
  damaged: "4K 次数凭据已损坏，请联系支持。",
  revoked: "4K 次数凭据已失效，请联系支持。",
};

export const VIDEO_CREDIT_TEXTS: WalletTexts = {
  unavailable: "视频次数服务暂不可用，请稍后重试。",
  noSecureStorage: "系统安全存储不可用，暂时无法使用视频次数。",
  damaged: "视频次数凭据已损坏，请联系支持。",
  revoked: "视频次数凭据已失效，请联系支持。",
};

/** The relay that the settings name, else a checkout's practice relay. Null if there is none, or it is switched off. */
export async function creditRelay(host: CorvantaBackendHost): Promise<Relay | null> {
  const { webTools } = host.providerService.getSettings();
  const { standIns } = host.options;
  if (!webTools.enabled) return null;
  if (webTools.relayBaseUrl) return webTools;
  return standIns?.has("relay") ? { relayBaseUrl: (await standIns.settingsOf("relay")).origin! } : null;
}

/** Fails before the wallet is read, or made, while no relay is set up. */
export async function openWallet(host: CorvantaBackendHost): Promise<WalletAccess> {
  const relay = await creditRelay(host);
  const { promptCorvantaWalletCredentials: readWallet, promptCorvantaRelayFetchImpl: fetchImpl } = host.options;
  if (!relay || !readWallet) throw new Error("The relay is not set up.");
  return { relay, wallet: await readWallet(), options: { fetchImpl } };
}

/** For a failure of the wallet's store or of the relay. */
export function walletFailure(error: unknown, texts: WalletTexts): CreditFailure {
  const { code, relayCode } = isRecord(error) ? error : {};
  if (code === "secure_storage_unavailable") return { ok: false, code, message: texts.noSecureStorage };
  if (code === "credential_invalid") return { ok: false, code, message: texts.damaged };
  if (relayCode === "wallet_unauthorized") return { ok: false, code: "credential_invalid", message: texts.revoked };
  return { ok: false, code: "unavailable", message: texts.unavailable };
}
