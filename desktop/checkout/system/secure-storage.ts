/*
 * Encrypts and decrypts texts with AES-256-GCM under one key that lives in a file. The key is
 * read, or made, at the first call of either method and then stays in memory. What encrypt joins
 * into one buffer, decrypt cuts apart by the same lengths, so the two must change together.
 */
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { SecureStorage } from "../../../shared/system/secure-storage.ts";

const keyLength = 32;
const nonceLength = 12;
const tagLength = 16;

/** Secure storage of a checkout: a random key in a file that only its owner may read. */
export function createSecureStorage(keyFile: string): SecureStorage {
  let key: Buffer | undefined;
  const readKey = () => {
    key ??= readOrMakeKey(keyFile);
    return key;
  };
  return {
    keyFile,
    available: true,
    encrypt(text) {
      const nonce = randomBytes(nonceLength);
      const cipher = createCipheriv("aes-256-gcm", readKey(), nonce);
      const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      // The tag exists only after final(). A text of 3 bytes gives 12 + 16 + 3 = 31 bytes.
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
    },
    decrypt(bytes) {
      const decipher = createDecipheriv("aes-256-gcm", readKey(), bytes.subarray(0, nonceLength));
      decipher.setAuthTag(bytes.subarray(nonceLength, nonceLength + tagLength));
      // final() throws when the tag does not match, so altered bytes or another key give an error
      // and no text.
      return decipher.update(bytes.subarray(nonceLength + tagLength), undefined, "utf8") + decipher.final("utf8");
    },
  };
}

/** Only the process that holds the profile comes here. */
function readOrMakeKey(file: string): Buffer {
  const stored = existsSync(file) ? readFileSync(file) : undefined;
  if (stored?.length === keyLength) return stored;
  // A file of the wrong length is kept under another name, and a new key takes its place.
  if (stored) renameSync(file, `${file}.corrupt-${Date.now()}`);
  const key = randomBytes(keyLength);
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  // The key is flushed under a temporary name first, so that a crash midway leaves no half key
  // under the real one.
  writeFileSync(`${file}.tmp`, key, { mode: 0o600, flush: true });
  renameSync(`${file}.tmp`, file);
  return key;
}
