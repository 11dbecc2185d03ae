const sealedPrefix = "sealed:v1:";

/** Keeps secrets out of the clear in the files of the application. */
export interface SecretBox {
  /** False when the desktop has no secure storage: nothing can then be sealed or opened. */
  readonly available: boolean;
  seal(text: string): string;
  /** Fails on a text that this desktop did not seal. */
  open(sealed: string): string;
}

/** The desktop's secure storage, as far as a secret box needs it. */
export interface TextEncryption {
  readonly available: boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

export function createSecretBox(storage: TextEncryption): SecretBox {
  return {
    get available() {
      return storage.available;
    },
    seal: (text) => sealedPrefix + Buffer.from(storage.encrypt(text)).toString("base64"),
    open(sealed) {
      if (!isSealed(sealed)) throw new Error("The text is not sealed");
      return storage.decrypt(Buffer.from(sealed.slice(sealedPrefix.length), "base64"));
    },
  };
}

/** Tells a sealed text from one in the clear, which older files may still hold. */
export function isSealed(text: string): boolean {
  return text.startsWith(sealedPrefix);
}

/** For a host that was given no secure storage. */
export const noSecureStorage: SecretBox = { available: false, seal: () => "", open: () => "" };
