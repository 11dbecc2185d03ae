/*
 * Keeps the Cloudflare credential in one file, encrypted by the system's secure storage inside a
 * small versioned JSON envelope. Writing checks the value, encrypts it and replaces the file;
 * reading goes the same way back and checks the result again. Every failure leaves as a
 * `CloudflareCredentialStoreError` with a fixed code and text, and a missing file reads as null.
 */
import { z } from "zod";
import type { SecureStorage } from "../../../../shared/system/secure-storage.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { keepCopy, readWithCopy, removeWithCopy } from "../../../core/storage/damaged-files.ts";

/** The id goes into addresses. */
export const Account = z.object({ id: z.string().regex(/^[A-Za-z0-9_-]{1,64}$/), name: z.string().min(1) });

export const CloudflareOAuthCredential = z
  .object({
    accessToken: z.string().min(1),
    refreshToken: z.string().min(1),
    expiresAt: z.number(),
    scopes: z.array(z.string().min(1)),
    accountId: z.string().nullable(),
    accounts: z.array(Account),
  })
  .refine(({ accountId, accounts }) => {
    // A set drops repeated ids, so accounts "a" and "a" give 1 against 2 and are refused. A null
    // `accountId` is allowed, as the choice may still be open, but a chosen one must be in the
    // list.
    const ids = new Set(accounts.map(({ id }) => id));
    return ids.size === accounts.length && (accountId === null || ids.has(accountId));
  });
export type CloudflareOAuthCredential = z.infer<typeof CloudflareOAuthCredential>;

const Envelope = z.object({ version: z.literal(1), encryptedCredential: z.string() });

/**
 * Each entry holds the code and then the message. Corrupt and invalid share a code, so only the
 * message tells a broken envelope from a broken content.
 */
const failures = {
  corrupt: ["credential_invalid", "Cloudflare credential file is corrupt."],
  invalid: ["credential_invalid", "Cloudflare credentials are invalid."],
  noStorage: ["secure_storage_unavailable", "System secure storage is unavailable."],
  read: ["unavailable", "Unable to read Cloudflare credentials."],
  save: ["unavailable", "Unable to save Cloudflare credentials."],
  clear: ["unavailable", "Unable to clear Cloudflare credentials."],
} as const;
type Failure = keyof typeof failures;

export class CloudflareCredentialStoreError extends Error {
  readonly code: string;

  constructor(failure: Failure) {
    super(failures[failure][1]);
    this.code = failures[failure][0];
  }
}

export interface CloudflareCredentialStore {
  read(): Promise<CloudflareOAuthCredential | null>;
  write(credential: CloudflareOAuthCredential): Promise<void>;
  clear(): Promise<void>;
}

const parse = (text: string) => Envelope.parse(JSON.parse(text));

const holds = { "zh-CN": "Cloudflare 登录信息", "en-US": "The sign-in to Cloudflare" };

export function createCloudflareCredentialStore(
  filePath: string,
  { safeStorage }: { safeStorage: SecureStorage },
): CloudflareCredentialStore {
  function requireStorage(): void {
    if (!safeStorage.available) throw new CloudflareCredentialStoreError("noStorage");
  }
  function readStored(): string | null {
    try {
      return readWithCopy(filePath, holds, parse);
    } catch (error) {
      // Only a missing file means that there is no credential. Any other error must not pass for
      // that.
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
      throw new CloudflareCredentialStoreError("read");
    }
  }
  return {
    async read() {
      const text = readStored();
      if (text === null) return null;
      const { encryptedCredential } = await failingAs("corrupt", () => parse(text));
      // Comes after the test for null, so that a system without secure storage can still report
      // that nothing is stored.
      requireStorage();
      // Covers a failed decryption, bad JSON and a value that breaks the schema alike.
      return failingAs("invalid", () =>
        CloudflareOAuthCredential.parse(JSON.parse(safeStorage.decrypt(Buffer.from(encryptedCredential, "base64")))),
      );
    },
    async write(value) {
      // Checked before anything is written, so a bad value leaves the stored credential as it was.
      const credential = await failingAs("invalid", () => CloudflareOAuthCredential.parse(value));
      requireStorage();
      await failingAs("save", async () => {
        const encryptedCredential = Buffer.from(safeStorage.encrypt(JSON.stringify(credential))).toString("base64");
        await writeFileAtomic(filePath, `${JSON.stringify({ version: 1, encryptedCredential })}\n`, { mode: 0o600 });
        // Runs only once the new file is in place. If it throws, the write is reported as failed
        // too.
        keepCopy(filePath);
      });
    },
    // Needs no secure storage, so a credential can be removed even where it can't be decrypted.
    clear: () => failingAs("clear", () => removeWithCopy(filePath)),
  };
}

/** The cause is dropped: a parser's message may quote a token. */
async function failingAs<Result>(failure: Failure, work: () => Result | Promise<Result>): Promise<Result> {
  try {
    // The `await` matters: a promise returned as it is would reject outside this `try` and keep
    // its own error.
    return await work();
  } catch {
    throw new CloudflareCredentialStoreError(failure);
  }
}
