import { createHash } from "node:crypto";
import type { VelmoraSiteId } from "../../../shared/account/sites.ts";

/** The name under which provider settings refer to the account's key. */
export const velmoraSecretRef = "velmora-primary";

/** The API key is in the clear: whoever holds a credential writes it nowhere. */
export interface VelmoraCredential {
  secretRef: typeof velmoraSecretRef;
  siteId: VelmoraSiteId;
  apiKey: string;
  /** The last four characters of the key. */
  keyHint: string;
}

/** 8 to 512 printable characters of ASCII without blanks. */
export const API_KEY_PATTERN = /^[\x21-\x7e]{8,512}$/;

/** Returns the key, or fails without naming it. */
export function validateApiKey(apiKey: string): string {
  if (!API_KEY_PATTERN.test(apiKey)) throw new Error("The Velmora API Key has an invalid form.");
  return apiKey;
}

/** Tells whose an account state, a receipt or a queued job is without holding the key. */
export function velmoraCredentialFingerprint(apiKey: string, siteId: VelmoraSiteId): string {
  return createHash("sha256").update(`${siteId}\0${apiKey}`).digest("hex");
}
