// Makes one picture at a time over the gateway's image interface, which bills it to the user's account.
import { createHash } from "node:crypto";
import { velmoraSite } from "../../../../shared/account/sites.ts";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { connectionFailure } from "../../../providers/provider-errors.ts";
import { ImageToUiError } from "../failure.ts";
import type { ImageToUiAccount, ImageToUiCredential } from "../models/runtime-port.ts";
import { readBounded } from "./bounded-read.ts";
import { failed, hasRasterSignature, normalizeImage, validateReference } from "./picture-checks.ts";
import { MAX_PNG_BYTES, REQUEST_TIMEOUT_MS } from "./picture-limits.ts";

export const ASSET_MODEL = "gpt-image-2";
const size = "1024x1024";
/**
 * Counted in UTF-16 units, as length does; a prompt of exactly this length still passes.
 */
const mostCharacters = 20_000;

export interface ImageGeneratorAccount extends Pick<ImageToUiAccount, "readSecret"> {
  snapshot(): Promise<{ connected: boolean; siteId: string; models: readonly { id: string }[] }>;
  /**
   * Without this method the key comes from readSecret, is taken to belong to "production", and is
   * read only after the consent.
   */
  readCredential?(): Promise<ImageToUiCredential | null>;
}

export interface ImageGeneratorOptions {
  account: ImageGeneratorAccount;
  /** Asks the user, unless the caller has done so. */
  confirm(question: { prompt: string }): Promise<boolean>;
  /**
   * Ends whatever order is running, just as the order's own signal does.
   */
  shutdownSignal: AbortSignal;
  fetchImpl?: typeof fetch;
  /**
   * Takes the place of normalizeImage. What it returns is still checked for being a non-empty
   * buffer within the size limit.
   */
  validateImage?(bytes: Buffer): Promise<Buffer>;
  timeoutMs?: number;
  /** Counts only beside `fetchImpl`. */
  baseUrl?: string;
}

export interface ReferencePicture {
  /** Base64. */
  data: string;
  mimeType: string;
}

export interface ImageOrder {
  prompt: string;
  signal?: AbortSignal;
  reference?: ReferencePicture;
  /** The user has agreed already. */
  preapproved?: boolean;
  /**
   * Called once all checks have passed, right before the request. An exception from it is ignored.
   */
  onRequestStarted?(): void;
  /** The picture is refused if the account has changed since. */
  expectedCredential?: ImageToUiCredential;
}

export interface GeneratedPicture {
  /** Base64. */
  data: string;
  mimeType: "image/png";
  name: string;
  sha256: string;
}

export interface ImageToUiImageGenerator {
  capabilities(): Promise<{ available: boolean }>;
  generate(order: ImageOrder): Promise<GeneratedPicture>;
}

/** The gateway won't draw this picture, however often it is asked. */
export class PictureRefusedError extends ImageToUiError {
  /**
   * Has the same code as other failed pictures, so callers have to tell it apart by its class, as
   * the asset service does before it leaves its marker.
   */
  constructor(message: string) {
    super("generation_failed", message);
  }
}

/** After any other failure the gateway may have drawn the picture, and charged it. */
const isRefusal = (status: number) => status >= 400 && status < 500 && status !== 408;

/** A request that is wrong in itself, unlike one that the account, the load or the time of day has refused. */
const isFinalRefusal = (status: number) => status === 400 || status === 422 || status === 451;

/**
 * For failures after which the request may have reached the gateway. The user has to hear that the
 * picture may be charged, so such an error must not be turned into a plain failure.
 */
const chargeUnknown = (message: string, cause?: unknown) => new ImageToUiError("charge_unknown", message, { cause });
const connectionRequired = (message: string) => new ImageToUiError("connection_required", message);

export function createImageToUiImageGenerator(options: ImageGeneratorOptions): ImageToUiImageGenerator {
  const { account, confirm, shutdownSignal, fetchImpl, timeoutMs = REQUEST_TIMEOUT_MS } = options;
  const { validateImage = normalizeImage } = options;

  /** The site that will be billed. */
  async function requireSite() {
    // An account whose state can't be read is treated like one that makes no pictures.
    const snapshot = await account.snapshot().catch(() => null);
    if (!snapshot || !supportsImageGeneration(snapshot)) throw connectionRequired("The account makes no pictures");
    return velmoraSite(snapshot.siteId);
  }

  async function readCredential(): Promise<ImageToUiCredential | null> {
    try {
      if (account.readCredential) return await account.readCredential();
      const apiKey = await account.readSecret();
      return apiKey ? { apiKey, siteId: "production" } : null;
    } catch {
      // Whatever keeps the key from being read, there is none to pay with.
      return null;
    }
  }

  // Checks everything that costs nothing first, then asks the user, then reads the credential
  // again, and only then sends. Up to the sending a failure means that nothing was ordered; after
  // it, an unclear outcome is reported as a possible charge.
  async function generate(order: ImageOrder): Promise<GeneratedPicture> {
    const { prompt, reference, preapproved, expectedCredential } = order;
    const signal = AbortSignal.any([shutdownSignal, ...(order.signal ? [order.signal] : [])]);
    const requireRunning = () => {
      if (signal.aborted) throw new ImageToUiError("cancelled");
    };
    const site = await requireSite();
    // The key must be there and belong to the site of the snapshot, which is the one that gets the
    // request.
    const isUsable = (credential: ImageToUiCredential | null): credential is ImageToUiCredential =>
      Boolean(credential?.apiKey) && velmoraSite(credential?.siteId).id === site.id;

    // Read before the user is asked, to have something to compare with afterwards. Without
    // readCredential this stays null, and an order with an expected credential is then refused.
    const first = account.readCredential ? await readCredential() : null;
    if (account.readCredential && !isUsable(first)) throw connectionRequired("The account has no key");
    if (expectedCredential) {
      const isSame = first?.apiKey === expectedCredential.apiKey && isUsable(expectedCredential);
      if (!isSame) throw connectionRequired("The account has changed");
    }
    if (!isNonBlank(prompt) || prompt.length > mostCharacters) throw failed("Invalid prompt");
    // Done before the question, so the user isn't asked to pay for an order that can't be sent.
    const referenceBytes = reference && decodeBase64(reference.data);
    if (referenceBytes) await validateReference(referenceBytes, reference.mimeType);

    requireRunning();
    if (!preapproved && !(await confirm({ prompt }))) throw new ImageToUiError("cancelled", "The user declined");
    // The question may stay open for long, and a cancel during it doesn't end the wait for
    // confirm. The checks after an await catch such a cancel before the next step.
    requireRunning();
    // The user may have changed the account while the question was open. The key that pays must be
    // the one read at first, if there was one.
    const credential = await readCredential();
    if (!isUsable(credential) || (first && credential.apiKey !== first.apiKey)) {
      throw connectionRequired("The account has changed");
    }
    requireRunning();

    // Starts only now, so the time that the user takes to answer doesn't count.
    const timeout = AbortSignal.timeout(timeoutMs);
    const origin = (fetchImpl && options.baseUrl) || site.origin;
    try {
      order.onRequestStarted?.();
    } catch {
      // Whoever watches must not keep the picture from being made.
    }
    const request = referenceBytes
      ? editRequest(prompt, referenceBytes, reference.mimeType)
      : generationRequest(prompt);
    const answer = await send(`${origin}${request.path}`, { ...request, apiKey: credential.apiKey }, signal, timeout);
    // A cancel that comes when the answer is already read still discards the picture.
    requireRunning();
    // The gateway has answered with success, so a picture that is broken, missing or too large may
    // well have been charged.
    const png = await usablePicture(answer).catch((error) => {
      throw chargeUnknown("The picture can't be used", error);
    });
    return {
      data: png.toString("base64"),
      mimeType: "image/png",
      name: "generated-asset.png",
      sha256: createHash("sha256").update(png).digest("hex"),
    };
  }

  async function usablePicture(answer: string): Promise<Buffer> {
    const png = await validateImage(readPicture(answer));
    if (Buffer.isBuffer(png) && png.length > 0 && png.length <= MAX_PNG_BYTES) return png;
    throw failed("The picture is too large");
  }

  async function send(
    address: string,
    { headers, body, apiKey }: ImageRequest & { apiKey: string },
    signal: AbortSignal,
    timeout: AbortSignal,
  ): Promise<string> {
    // The fetch ends with either signal, but the catch below looks at signal alone: the time limit
    // is no cancel by the user.
    const either = AbortSignal.any([signal, timeout]);
    let response: Response;
    try {
      // With redirect "error" the fetch fails rather than carrying the key and the prompt to
      // another address. The authorization comes after the spread, so a request's own headers
      // can't replace it.
      response = await (fetchImpl ?? fetch)(address, {
        method: "POST",
        headers: { accept: "application/json", ...headers, authorization: `Bearer ${apiKey}` },
        body,
        redirect: "error",
        signal: either,
      });
      if (response.ok && !response.redirected && response.type !== "opaque") {
        // Awaited inside the try, so that a connection lost while the body is read is sorted in
        // the same way as one lost before it.
        return await readBounded(response, either, timeout);
      }
    } catch (error) {
      // The cancel is tested first, because an aborted fetch rejects too. Only a gateway that was
      // never reached rules out a charge.
      if (signal.aborted) throw new ImageToUiError("cancelled", "The picture was cancelled", { cause: error });
      if (connectionFailure(error) === "unreachable") throw failed("The gateway can't be reached", error);
      throw chargeUnknown("The gateway's answer is lost", error);
    }
    // The body of a failed answer is not needed. Cancelling it frees the connection, and an error
    // in doing so changes nothing.
    void response.body?.cancel().catch(() => {});
    const message = `The gateway answers ${response.status}`;
    // The final refusals are tested first, since isRefusal holds for them too. So 422 refuses the
    // picture for good, 429 is a plain failure, and 408 or 502 leaves the charge unknown.
    if (isFinalRefusal(response.status)) throw new PictureRefusedError(message);
    throw isRefusal(response.status) ? failed(message) : chargeUnknown(message);
  }

  return {
    // Never rejects for an unreadable account, but reports the feature as unavailable.
    async capabilities() {
      const snapshot = await account.snapshot().catch(() => null);
      return { available: snapshot !== null && supportsImageGeneration(snapshot) };
    },
    generate,
  };
}

/** Gateways serve the model to every account that has one of its family, and needn't list it by this name. */
const supportsImageGeneration = ({ connected, models }: { connected: boolean; models: readonly { id: string }[] }) =>
  connected && models.some(({ id }) => id.startsWith("gpt-image-"));

interface ImageRequest {
  path: string;
  headers: Record<string, string>;
  body: string | FormData;
}

const generationRequest = (prompt: string): ImageRequest => ({
  path: "/v1/images/generations",
  headers: { "content-type": "application/json" },
  body: JSON.stringify({ model: ASSET_MODEL, prompt, size, n: 1, response_format: "b64_json" }),
});

/**
 * Sends no content type of its own: fetch writes it from the form, together with the boundary
 * without which the gateway couldn't split the parts.
 */
function editRequest(prompt: string, reference: Buffer, mimeType: string): ImageRequest {
  const form = new FormData();
  form.append("model", ASSET_MODEL);
  const name = `reference.${mimeType === "image/png" ? "png" : "webp"}`;
  form.append("image", new Blob([new Uint8Array(reference)], { type: mimeType }), name);
  form.append("prompt", prompt);
  form.append("size", size);
  form.append("response_format", "b64_json");
  form.append("n", "1");
  return { path: "/v1/images/edits", headers: {}, body: form };
}

function readPicture(answer: string): Buffer {
  const picture = onlyElement(answer);
  const bytes = isRecord(picture) && isText(picture.b64_json) ? decodeBase64(picture.b64_json) : null;
  if (!bytes || !hasRasterSignature(bytes)) throw failed("The gateway sent no picture");
  return bytes;
}

/**
 * One picture was ordered, so an empty list or a second element makes the answer unusable.
 */
function onlyElement(answer: string): unknown {
  let parsed: unknown;
  try {
    parsed = JSON.parse(answer);
  } catch (error) {
    throw failed("The gateway's answer is no JSON", error);
  }
  const data = isRecord(parsed) ? parsed.data : undefined;
  if (!Array.isArray(data) || data.length !== 1) throw failed("The gateway sent another number of pictures");
  return data[0];
}

/** Some gateways break the text into lines or leave its padding out. */
function decodeBase64(text: string): Buffer {
  // "QUJ", a line break and "D" become "QUJD", which decodes to "ABC"; "QQ" without its padding
  // still gives "A". The test is needed because Buffer.from skips foreign characters without an
  // error. Empty text is refused too.
  const compact = text.replace(/\s+/g, "");
  if (!/^[A-Za-z0-9+/]+={0,2}$/.test(compact)) throw failed("Invalid Base64");
  return Buffer.from(compact, "base64");
}
