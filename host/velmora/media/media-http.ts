// What the gateway's client and the image download both ask of an HTTP exchange.

export type Fetch = (address: string, request: RequestInit) => Promise<Response>;

/** One time limit for a request and the reading of its body. Ending it lets the connection go. */
export class Deadline {
  readonly #controller = new AbortController();
  readonly #timer: NodeJS.Timeout;
  readonly signal = this.#controller.signal;
  #hasPassed = false;

  constructor(milliseconds: number) {
    this.#timer = setTimeout(() => {
      this.#hasPassed = true;
      this.end();
    }, milliseconds).unref();
  }

  /** The code of a failure that has none of its own. */
  get failureCode(): "timeout" | "network_error" {
    return this.#hasPassed ? "timeout" : "network_error";
  }

  end(): void {
    clearTimeout(this.#timer);
    this.#controller.abort();
  }
}

export const isRedirect = ({ redirected, status }: Response): boolean => redirected || (status >= 300 && status < 400);

export const isEncoded = (headers: Headers): boolean =>
  (headers.get("content-encoding") ?? "identity").toLowerCase() !== "identity";

export const contentTypeOf = (headers: Headers): string =>
  (headers.get("content-type") ?? "").split(";")[0]!.trim().toLowerCase();

/** The length of the body as it is read: null when none is declared or only that of the encoded bytes. */
export function declaredLength(headers: Headers): number | null | "invalid" {
  const declared = headers.get("content-length");
  if (declared === null) return null;
  if (!/^\d+$/.test(declared) || !Number.isSafeInteger(Number(declared))) return "invalid";
  return isEncoded(headers) ? null : Number(declared);
}
