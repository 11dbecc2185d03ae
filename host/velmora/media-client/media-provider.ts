/*
 * Puts the media functions of one site behind a single object. The constructor checks the time
 * limit, resolves the site and prepares two connection settings that differ only in their time
 * limit. Each method passes one of them on with its arguments. The key comes with each call and
 * isn't kept, so one instance can serve several accounts.
 */
import type { VelmoraBilling } from "../../../shared/account/media-billing.ts";
import type { VelmoraMediaCatalog } from "../../../shared/account/media-catalog.ts";
import { type VelmoraSiteId, velmoraSite } from "../../../shared/account/sites.ts";
import { patientFetch } from "../../providers/transport/http/patient-fetch.ts";
import type { ImageContent } from "../media/download-image.ts";
import type { Fetch } from "../media/media-http.ts";
import type { VelmoraImageInput, VelmoraVideoInput } from "../media/media-input.ts";
import { type BillingIdentity, lookupBilling } from "./billing-match.ts";
import type { GatewayLine } from "./exchange.ts";
import { type GeneratedImage, type GenerateImageOptions, generateImage, imageContent } from "./generate-image.ts";
import { catalog } from "./media-catalog.ts";
import { invalidInput } from "./media-error.ts";
import { createVideo, type VideoContent, type VideoStatus, videoContent, videoStatus } from "./video-tasks.ts";

export interface MediaProviderOptions {
  siteId?: VelmoraSiteId;
  fetchImpl?: Fetch;
  /** For one call, the reading of its answer included. */
  timeoutMs?: number;
  /** In place of the one in the settings. */
  imageHost?: string;
}

/** Somebody waits for a small read, and it can be repeated; only generations and downloads get the whole time. */
const MAX_LOOKUP_MS = 30_000;

/** The client of one site's media endpoints. It keeps no state and never repeats a request. */
export class VelmoraMediaProvider {
  readonly siteId: VelmoraSiteId;
  readonly #line: GatewayLine;
  readonly #lookups: GatewayLine;

  constructor({ siteId, fetchImpl = patientFetch, timeoutMs = 120_000, imageHost }: MediaProviderOptions = {}) {
    // Written as a negation so that NaN is refused too. The upper bound is the longest delay a
    // Node timer takes; a longer one would fire almost at once.
    if (!(timeoutMs > 0 && timeoutMs <= 2 ** 31 - 1)) throw invalidInput();
    // The site may be left out, so the id is taken from the result and not from the option.
    const { id, origin } = velmoraSite(siteId);
    this.siteId = id;
    this.#line = { origin, fetchImpl, timeoutMs, imageHost };
    // The default of 120,000 ms is cut to 30,000 for lookups, while a limit of 10,000 stays as it
    // is.
    this.#lookups = { ...this.#line, timeoutMs: Math.min(timeoutMs, MAX_LOOKUP_MS) };
  }

  generateImage(key: string, input: VelmoraImageInput, options: GenerateImageOptions = {}): Promise<GeneratedImage> {
    // The bare name is the imported function, not this method, so nothing calls itself here; the
    // same holds below.
    return generateImage(this.#line, key, input, options);
  }

  /**
   * Takes no key, as the download is made from the address alone. A stored address can thus be
   * fetched again without a new generation.
   */
  imageContent(locator: string): Promise<ImageContent> {
    return imageContent(this.#line, locator);
  }

  createVideo(key: string, input: VelmoraVideoInput): Promise<VideoStatus> {
    return createVideo(this.#line, key, input);
  }

  videoStatus(key: string, id: string): Promise<VideoStatus> {
    return videoStatus(this.#lookups, key, id);
  }

  videoContent(key: string, id: string): Promise<VideoContent> {
    // A film is a download and can take long, so it gets the full limit, unlike the status of its
    // task.
    return videoContent(this.#line, key, id);
  }

  catalog(key: string): Promise<VelmoraMediaCatalog> {
    return catalog(this.#lookups, key);
  }

  lookupBilling(key: string, identity: BillingIdentity): Promise<VelmoraBilling> {
    // A lookup reads what was already charged, so the short limit is enough.
    return lookupBilling(this.#lookups, key, identity);
  }
}
