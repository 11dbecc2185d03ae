/*
 * Keeps one wallet, an id and a secret made on this computer, sealed in a small JSON file. The
 * first getCredentials call looks at the older path, then at the current one, and makes a wallet
 * just when the current file is missing and has no copy. Content that is there but can't be read
 * as a wallet ends in an error instead, since a new wallet would overwrite it. The promise of that
 * first call is the one piece of state the store holds.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { z } from "zod";
import type { TextEncryption } from "../../core/storage/secret-box.ts";
import { PromptCorvantaWalletError } from "./store-errors.ts";
import { privateFiles, readFirst, type StoreFiles } from "./store-files.ts";

export const WALLET_ID_PATTERN = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
/** 32 bytes as Base64url without padding. */
export const WALLET_SECRET_PATTERN = /^[A-Za-z0-9_-]{43}$/;

const WalletCredentials = z.object({
  walletId: z.string().regex(WALLET_ID_PATTERN),
  walletSecret: z.string().regex(WALLET_SECRET_PATTERN),
});
/** Name the credit wallet of the user at the maker's relay. */
export type WalletCredentials = z.infer<typeof WalletCredentials>;

/**
 * The outer record can be checked without decrypting, which is what recovery does.
 */
const StoredWallet = z.object({ version: z.literal(1), encryptedCredentials: z.string().min(1) });

export interface WalletStoreDependencies {
  secureStorage: TextEncryption;
  files?: StoreFiles;
  /**
   * Ids have to match WALLET_ID_PATTERN: createWallet doesn't check them, but the next read does.
   */
  createId?: () => string;
  createBytes?: (count: number) => Buffer;
}

/** The Base64 text of the encrypted credentials. */
export function parsePersistedWallet(content: string): string {
  try {
    return StoredWallet.parse(JSON.parse(content)).encryptedCredentials;
  } catch {
    throw new PromptCorvantaWalletError("credential_invalid", "Prompt Corvanta wallet file is corrupt.");
  }
}

export function parseWalletCredentials(decrypted: string): WalletCredentials {
  try {
    return WalletCredentials.parse(JSON.parse(decrypted));
  } catch {
    // The error itself stays unsaid: it can quote the secret.
    throw invalidCredentials();
  }
}

const invalidCredentials = (cause?: unknown) =>
  new PromptCorvantaWalletError("credential_invalid", "Prompt Corvanta wallet credentials are invalid.", cause);

/**
 * Without `otherwise`, a damaged file that has no sound copy is handed back as it is and fails in
 * parsePersistedWallet, so it can't pass for a missing one.
 */
const recovery = {
  holds: { "zh-CN": "4K 次数的凭据", "en-US": "The wallet of your 4K credits" },
  parse: parsePersistedWallet,
};

/** The wallet is made once and never replaced: its credits would be lost with it. */
export function createPromptCorvantaWalletStore(
  filePath: string,
  dependencies: WalletStoreDependencies,
  legacyFilePath?: string,
) {
  const { secureStorage, files = privateFiles, createId = randomUUID, createBytes = randomBytes } = dependencies;
  let credentials: Promise<WalletCredentials> | undefined;

  async function readWallet(path: string): Promise<WalletCredentials | undefined> {
    const content = await readFirst(files, [path], recovery).catch((cause) => {
      throw new PromptCorvantaWalletError("unavailable", "暂时无法读取 4K 次数凭据。", cause);
    });
    // Parsed again because readFirst can also return damaged text or that of a later release.
    return content === undefined ? undefined : parseWalletCredentials(decrypt(parsePersistedWallet(content)));
  }

  function decrypt(encrypted: string): string {
    try {
      return secureStorage.decrypt(Buffer.from(encrypted, "base64"));
    } catch (cause) {
      throw invalidCredentials(cause);
    }
  }

  async function loadOrCreate(): Promise<WalletCredentials> {
    if (!secureStorage.available) {
      throw new PromptCorvantaWalletError("secure_storage_unavailable", "系统安全存储不可用，暂时无法使用 4K 次数。");
    }
    if (legacyFilePath && legacyFilePath !== filePath) {
      // An old wallet that can't be read leaves the current one.
      const legacy = await readWallet(legacyFilePath).catch(() => undefined);
      if (legacy) return legacy;
    }
    // An error from readWallet passes through here; undefined alone leads to a new wallet.
    return (await readWallet(filePath)) ?? createWallet();
  }

  async function createWallet(): Promise<WalletCredentials> {
    // 32 bytes are 256 bits, which at 6 bits a character take 43 characters, as
    // WALLET_SECRET_PATTERN asks.
    const wallet = { walletId: createId(), walletSecret: createBytes(32).toString("base64url") };
    try {
      const encryptedCredentials = Buffer.from(secureStorage.encrypt(JSON.stringify(wallet))).toString("base64");
      // Written before it is returned, so no caller gets a new wallet whose write has failed.
      await files.write(filePath, `${JSON.stringify({ version: 1, encryptedCredentials })}\n`);
    } catch (cause) {
      throw new PromptCorvantaWalletError("unavailable", "暂时无法保存 4K 次数凭据。", cause);
    }
    return wallet;
  }

  return {
    /** The first outcome stands until the application ends. */
    getCredentials(): Promise<WalletCredentials> {
      // Set before anything is awaited, so simultaneous calls share one load. A failure is kept as
      // well.
      credentials ??= loadOrCreate();
      return credentials;
    },
  };
}
