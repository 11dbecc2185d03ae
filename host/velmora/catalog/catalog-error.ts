import type { AccountErrorCode } from "../../../shared/account/account-errors.ts";

/** The gateway's model list can't be used. */
export class VelmoraModelCatalogError extends Error {
  override readonly name = "VelmoraModelCatalogError";
}

/** The gateway's model list can't be had. */
export class VelmoraAccountRemoteError extends Error {
  override readonly name = "VelmoraAccountRemoteError";
  readonly code: AccountErrorCode;
  readonly httpStatus: number | undefined;

  constructor(code: AccountErrorCode, message: string, httpStatus?: number) {
    super(message);
    this.code = code;
    this.httpStatus = httpStatus;
  }
}
