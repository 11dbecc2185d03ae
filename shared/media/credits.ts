// What the studios hear of the wallet at the relay. Every outcome is a record; no request throws.

export interface CreditBalance {
  ok: true;
  availableCredits: number;
  /** Held for generations that haven't ended. */
  reservedCredits: number;
}

export interface PromptCorvantaVoucherRedemption extends CreditBalance {
  /** How many the voucher added. */
  credits: number;
  previousAvailableCredits: number;
}

export interface CreditFailure {
  ok: false;
  code: "unavailable" | "secure_storage_unavailable" | "credential_invalid" | "voucher_invalid" | "too_many_attempts";
  message: string;
  /** Only with "too_many_attempts". */
  retryAfterSeconds?: number;
}

export interface RedemptionRequest {
  /** As the user typed it. */
  code: string;
  /** New for each attempt. */
  requestId: string;
}
