import type { VelmoraSupport } from "../../../shared/account/media-billing.ts";

export interface MediaErrorDetails {
  /** True if a paid generation may have been started. */
  submitted: boolean;
  httpStatus?: number;
  support?: VelmoraSupport;
  /** The host of an image address that was refused. */
  outputHost?: string;
  upstreamCode?: "model_not_found";
}

/** The only error of the provider once a request is under way. Its message is its code, and never the gateway's words. */
export class VelmoraMediaError extends Error implements MediaErrorDetails {
  override name = "VelmoraMediaError";
  readonly code: string;
  readonly submitted: boolean;
  readonly httpStatus?: number;
  readonly support?: VelmoraSupport;
  readonly outputHost?: string;
  readonly upstreamCode?: "model_not_found";

  constructor(code: string, details: MediaErrorDetails) {
    super(code);
    this.code = code;
    this.submitted = details.submitted;
    this.httpStatus = details.httpStatus;
    this.support = details.support;
    this.outputHost = details.outputHost;
    this.upstreamCode = details.upstreamCode;
  }
}

/** An argument breaks its rule; nothing was sent. */
export const invalidInput = (): Error => new Error("invalid_velmora_request");
