/**
 * Gives the stores' errors a typed code, so that callers can branch on it without reading the
 * message. Each subclass fixes its codes and its name, and the original failure travels along as
 * the cause.
 */
class StoreError<Code extends string> extends Error {
  readonly code: Code;

  constructor(code: Code, message: string, cause?: unknown) {
    super(message, { cause });
    this.code = code;
  }
}

export class VelmoraAccountStoreError extends StoreError<"unavailable" | "secret_rejected"> {
  override readonly name = "VelmoraAccountStoreError";
}

type SealedStoreCode = "credential_invalid" | "secure_storage_unavailable" | "unavailable";

export class VelmoraCredentialStoreError extends StoreError<SealedStoreCode> {
  override readonly name = "VelmoraCredentialStoreError";
}

export class PromptCorvantaWalletError extends StoreError<SealedStoreCode> {
  override readonly name = "PromptCorvantaWalletError";
}
