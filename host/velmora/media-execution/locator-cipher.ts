// The address of a finished image waits on disk under a key that only its owner's API key yields.
import { createCipheriv, createDecipheriv, createHash, randomBytes } from "node:crypto";

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Stored receipts depend on this label. */
const keyOf = (apiKey: string) => createHash("sha256").update(`corvanta-velmora-output-locator-v1\0${apiKey}`).digest();

export function encryptLocator(locator: string, apiKey: string): string {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv("aes-256-gcm", keyOf(apiKey), nonce);
  const encrypted = Buffer.concat([cipher.update(locator, "utf8"), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]).toString("base64");
}

export function decryptLocator(ciphertext: string, apiKey: string): string {
  const bytes = Buffer.from(ciphertext, "base64");
  const nonce = bytes.subarray(0, NONCE_BYTES);
  const decipher = createDecipheriv("aes-256-gcm", keyOf(apiKey), nonce, { authTagLength: TAG_BYTES });
  decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
  return Buffer.concat([decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)), decipher.final()]).toString();
}
