export interface SecureStorage {
  /** Where its own key lies, when that is a file and not the system's keychain. */
  readonly keyFile?: string;
  readonly available: boolean;
  encrypt(text: string): Uint8Array;
  /** Fails on bytes that this storage did not make. */
  decrypt(bytes: Uint8Array): string;
}
