/*
 * Encrypts one token with the system's secure storage and keeps it as base64 text in a versioned
 * JSON envelope at the given path. Reading takes the envelope apart and decrypts it; writing does
 * the reverse, replaces the file, and then calls for its copy. Nothing is cached, and apart from a
 * missing file on reading, failures surface only as general messages.
 */
import { z } from "zod";
import type { SecureStorage } from "../../../../shared/system/secure-storage.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { keepCopy, readWithCopy, removeWithCopy } from "../../../core/storage/damaged-files.ts";

const Envelope = z.object({ version: z.literal(1), encryptedToken: z.string() });

/** Keeps the API token that the user has pasted for Workers AI. */
export interface CloudflareManualTokenStore {
  read(): string | null;
  /** Null removes the token. */
  write(token: string | null): void;
}

const parse = (text: string) => Envelope.parse(JSON.parse(text));

const holds = { "zh-CN": "Cloudflare Workers AI 的令牌", "en-US": "The token for Cloudflare Workers AI" };

export function createCloudflareManualTokenStore(
  path: string,
  secureStorage: SecureStorage,
): CloudflareManualTokenStore {
  function storage(): SecureStorage {
    if (!secureStorage.available) throw new Error("System secure storage is unavailable.");
    return secureStorage;
  }
  return {
    read() {
      try {
        const { encryptedToken } = parse(readWithCopy(path, holds, parse));
        // A decrypted text without characters is given out as null, like a missing token.
        return storage().decrypt(Buffer.from(encryptedToken, "base64")) || null;
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
        throw new Error("Cloudflare secure storage could not be read.");
      }
    },
    write(token) {
      try {
        // Stands before storage(), so a token can be removed even while secure storage is
        // unavailable.
        if (token === null) return removeWithCopy(path);
        const encryptedToken = Buffer.from(storage().encrypt(token)).toString("base64");
        writeFileAtomicSync(path, JSON.stringify({ version: 1, encryptedToken }), { mode: 0o600 });
        keepCopy(path);
      } catch {
        throw new Error("Cloudflare secure storage could not be updated.");
      }
    },
  };
}
