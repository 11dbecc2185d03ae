import { IMAGE_TO_UI_CODES, type ImageToUiCode } from "../../../shared/image-to-ui/jobs.ts";
import { isOneOf } from "../../../shared/rules.ts";

/** A refusal whose code the page words for the user. The message is for the diagnostics only. */
export class ImageToUiError extends Error {
  readonly code: ImageToUiCode;
  /** The model service's own words, without the key. */
  readonly reason: string | undefined;

  constructor(code: ImageToUiCode, message: string = code, options?: ErrorOptions & { reason?: string | undefined }) {
    super(message, options);
    this.name = "ImageToUiError";
    this.code = code;
    this.reason = options?.reason;
  }
}

const isKnownCode = isOneOf<ImageToUiCode>(IMAGE_TO_UI_CODES);

/** The code of an error, whoever has thrown it; undefined for one without a code of this feature. */
export function codeOf(error: unknown): ImageToUiCode | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  return isKnownCode(code) ? code : undefined;
}
