import { velmoraImageHost } from "../../../shared/account/sites.ts";

export class ImageDownloadError extends Error {
  override name = "ImageDownloadError";
  readonly code: string;
  readonly httpStatus?: number;
  /** The host of a refused address. */
  readonly outputHost?: string;

  constructor(code: string, { httpStatus, outputHost }: { httpStatus?: number; outputHost?: string } = {}) {
    super(code);
    this.code = code;
    this.httpStatus = httpStatus;
    this.outputHost = outputHost;
  }
}

const MAX_ADDRESS_LENGTH = 16_384;

/** Returns the normalized address if it lies on the one host from which generated images may be fetched. */
export function checkedImageLocator(locator: string, imageHost: string = velmoraImageHost): string {
  const url = URL.parse(locator);
  if (!url) throw new ImageDownloadError("untrusted_image_url");
  // The parser drops an empty user name and an empty fragment, so the text itself is asked about them.
  const authority = /\/\/([^/?#]*)/.exec(locator)?.[1] ?? "";
  const isTrusted =
    url.protocol === "https:" &&
    url.hostname === imageHost.toLowerCase() &&
    !(url.username || url.password || url.port) &&
    !authority.includes("@") &&
    !locator.includes("#") &&
    locator.length <= MAX_ADDRESS_LENGTH;
  if (isTrusted) return url.href;
  const outputHost = /^[A-Za-z0-9.-]{1,253}$/.test(url.hostname) ? url.hostname : undefined;
  throw new ImageDownloadError("untrusted_image_url", { outputHost });
}
