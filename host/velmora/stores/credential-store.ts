/*
 * Keeps the API key encrypted in a file and hands it out in plain text only on reading. A read
 * goes from the file through the schema to decryption and a check against the key's hint; a
 * replacement goes the other way and writes the whole document anew. Errors carry a code, which
 * tells a damaged credential from a file or a secure storage that can't be used. The resolver at
 * the end lets the provider layer fetch the key by reference.
 */
import { z } from "zod";
import { type VelmoraSiteId, velmoraSite, velmoraSiteIds } from "../../../shared/account/sites.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { nowIso } from "../../core/clock.ts";
import type { TextEncryption } from "../../core/storage/secret-box.ts";
import { VelmoraCredentialStoreError } from "./store-errors.ts";
import { disconnectedMarker, privateFiles, readFirst, type StoreFiles } from "./store-files.ts";
import { type VelmoraCredential, validateApiKey, velmoraSecretRef } from "./velmora-credential.ts";

/** Keeps the API key of the account, in its file only as the desktop's secure storage encrypts it. */
export interface VelmoraCredentialStore {
  /** Null when no account is connected. */
  read(): Promise<VelmoraCredential | null>;
  /**
   * The result leaves out the key, so it can be passed on for display.
   */
  replace(apiKey: string, siteId: VelmoraSiteId): Promise<Omit<VelmoraCredential, "apiKey">>;
  clear(): Promise<void>;
}

export interface CredentialStoreDependencies {
  secureStorage: TextEncryption;
  files?: StoreFiles;
  now?: () => string;
}

/**
 * A file without a siteId counts as one for "production". Unknown members are dropped, not
 * refused.
 */
const StoredCredential = z.object({
  version: z.literal(1),
  siteId: z.enum(velmoraSiteIds).default("production"),
  secretRef: z.literal(velmoraSecretRef),
  /** Base64 of the encrypted key. */
  encryptedApiKey: z.string().min(1),
  keyHint: z.string().length(4),
  createdAt: z.string().min(1),
  updatedAt: z.string().min(1),
});
type StoredCredential = z.infer<typeof StoredCredential>;

/**
 * Strict, so that a document with further members isn't taken for a disconnection.
 */
const Disconnected = z.strictObject({ version: z.literal(1), status: z.literal("disconnected") });

/** Null for the file that a disconnection leaves. */
export function parsePersistedCredential(content: string): StoredCredential | null {
  try {
    // A stored credential fails the strict schema and falls to the second. That one strips unknown
    // members, so "status" can be present only in the disconnected form.
    const document = Disconnected.or(StoredCredential).parse(JSON.parse(content));
    return "status" in document ? null : document;
  } catch {
    // The parse error isn't attached, as its message may quote the file's text.
    throw new VelmoraCredentialStoreError("credential_invalid", "Velmora credential file is corrupt.");
  }
}

const recovery = {
  holds: { "zh-CN": "保存的 Velmora API Key", "en-US": "The saved Velmora API key" },
  parse: parsePersistedCredential,
};

export function createVelmoraCredentialStore(
  filePath: string,
  dependencies: CredentialStoreDependencies,
  legacyFilePath?: string,
): VelmoraCredentialStore {
  const { secureStorage, files = privateFiles, now = nowIso } = dependencies;
  const unavailable = (message: string) => (cause: unknown) => {
    throw new VelmoraCredentialStoreError("unavailable", message, cause);
  };

  async function readStored(): Promise<StoredCredential | null> {
    const content = await readFirst(files, [filePath, legacyFilePath], recovery).catch(
      unavailable("Unable to read Velmora credentials."),
    );
    // The parse lies outside the catch above, so damage found here keeps the code
    // "credential_invalid" instead of becoming "unavailable". The replacement of a key relies on
    // that difference.
    return content === undefined ? null : parsePersistedCredential(content);
  }

  function requireSecureStorage(): void {
    if (secureStorage.available) return;
    throw new VelmoraCredentialStoreError("secure_storage_unavailable", "System secure storage is unavailable.");
  }

  function decryptKey({ encryptedApiKey, keyHint }: StoredCredential): string {
    try {
      const apiKey = validateApiKey(secureStorage.decrypt(Buffer.from(encryptedApiKey, "base64")));
      // Catches a decryption that yields some other text: with the hint "-key", the key must end
      // in "-key".
      if (!apiKey.endsWith(keyHint)) throw new Error("The key does not end as its hint tells.");
      return apiKey;
    } catch (cause) {
      throw new VelmoraCredentialStoreError("credential_invalid", "Velmora credentials are invalid.", cause);
    }
  }

  return {
    async read() {
      const stored = await readStored();
      if (!stored) return null;
      // Asked only once there is something to decrypt, so a user without an account gets null even
      // where secure storage is missing.
      requireSecureStorage();
      const { secretRef, siteId, keyHint } = stored;
      return { secretRef, siteId, apiKey: decryptKey(stored), keyHint };
    },
    async replace(apiKey, siteId) {
      const site = velmoraSite(siteId);
      // The key and the storage are checked before the file is touched, so a refusal leaves the
      // old credential in place.
      validateApiKey(apiKey);
      requireSecureStorage();
      const updatedAt = now();
      // A damaged file may be overwritten, as the new key doesn't depend on it. Other failures to
      // read stop the replacement.
      const before = await readStored().catch((error) => {
        if (error.code === "credential_invalid") return null;
        throw error;
      });
      const keyHint = apiKey.slice(-4);
      try {
        // The first createdAt survives: a key saved at 10:00 and replaced at 11:00 gives createdAt
        // 10:00 and updatedAt 11:00. After a disconnection or a damaged file both are the new
        // time.
        const document: StoredCredential = {
          version: 1,
          siteId: site.id,
          secretRef: velmoraSecretRef,
          encryptedApiKey: Buffer.from(secureStorage.encrypt(apiKey)).toString("base64"),
          keyHint,
          createdAt: before?.createdAt ?? updatedAt,
          updatedAt,
        };
        // Encryption and writing share one try, so a failure of either is reported as
        // "unavailable".
        await files.write(filePath, `${JSON.stringify(document)}\n`);
      } catch (cause) {
        throw new VelmoraCredentialStoreError("unavailable", "Unable to save Velmora credentials.", cause);
      }
      return { secretRef: velmoraSecretRef, siteId: site.id, keyHint };
    },
    // Needs neither secure storage nor a readable file, so even a damaged credential can be
    // cleared.
    clear: () => files.write(filePath, disconnectedMarker).catch(unavailable("Unable to clear Velmora credentials.")),
  };
}

/** Gives the provider layer the key behind a provider's reference, empty when there is none. */
export function createCredentialResolver(credentials: Pick<VelmoraCredentialStore, "read">) {
  // The store is read at each call, so a replaced key takes effect with the next request. Errors
  // of the store pass through; only a foreign reference or a missing account gives an empty key.
  return async ({ credentialRef }: Pick<ProviderConfig, "credentialRef">): Promise<string> =>
    credentialRef === velmoraSecretRef ? ((await credentials.read())?.apiKey ?? "") : "";
}

/** Stands in where the desktop gives no store: no account is connected, and none can be. */
export const noCredentialStore: VelmoraCredentialStore = {
  read: async () => null,
  async replace() {
    throw new VelmoraCredentialStoreError("secure_storage_unavailable", "System secure storage is unavailable.");
  },
  clear: async () => {},
};
