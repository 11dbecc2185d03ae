/*
 * Gives failures of the media site's requests one error type, whose `code` can be handed to the
 * page, and derives that code from the HTTP status when the site refused.
 */
import type { SyncErrorCode } from "../../../../shared/media/vidora.ts";

export class SyncError extends Error {
  override readonly name = "SyncError";
  readonly code: SyncErrorCode;
  /** Of the site's refusal, if it was one. */
  readonly status?: number;

  constructor(code: SyncErrorCode, status?: number) {
    super(code);
    this.code = code;
    this.status = status;
  }
}

const CODE_OF_STATUS: Record<number, SyncErrorCode> = {
  400: "invalid_request",
  401: "unauthorized",
  403: "forbidden",
  409: "conflict",
};

/**
 * A status outside the table, such as 500, becomes "unavailable".
 */
export const refusalOf = (status: number): SyncError => new SyncError(CODE_OF_STATUS[status] ?? "unavailable", status);
