// The relay's wallet, pictures and films. It serves no web tools, and forgets everything when it ends.
import { randomUUID } from "node:crypto";
import { type Answer, bytes, json } from "../gateway/answer.ts";
import { drawPicture, makeFilm } from "../gateway/media/drawing.ts";
import { type LoopbackServer, type ServiceRequest, startLoopbackServer } from "../practice/loopback-server.ts";

/** Each wallet can redeem it once for pictures and once for films. */
export const practiceVoucher = "lianxi";
const VOUCHER_CREDITS = 10;
const FILM_HEIGHT = 480;

/**
 * Pictures move a credit from available to reserved until it is settled. Films take it from
 * available at once, so `reservedCredits` stays 0 in their purse.
 */
interface Purse {
  availableCredits: number;
  reservedCredits: number;
}

interface Wallet {
  secret: string;
  images: Purse;
  videos: Purse;
  /** The id of the request that redeemed the voucher. */
  redeemedBy: Map<Purse, string>;
  /**
   * Keyed by batch and item id, for pictures only. A credit goes from "reserved" to "used" when
   * drawing starts, and from either to "consumed" or "released", where it stays.
   */
  credits: Map<string, "reserved" | "used" | "consumed" | "released">;
  jobs: Map<string, { job: Record<string, unknown>; film?: Buffer }>;
}

type Route = (wallet: Wallet, request: ServiceRequest) => Answer | Promise<Answer>;

const refusal = (status: number, code: string, more = {}) => json({ error: { code, ...more } }, status);
/**
 * Must build the same key as `reserve`. Absent headers give "undefined/undefined", which no
 * reservation has, so the request is refused.
 */
const creditOf = ({ headers }: ServiceRequest) =>
  `${headers["x-prompt-credit-batch-id"]}/${headers["x-prompt-credit-item-id"]}`;

const routes: Record<string, Route> = {
  "/prompt-corvanta/wallet/status": ({ images }) => json(images),
  "/prompt-corvanta/video/wallet/status": ({ videos }) => json(videos),
  "/prompt-corvanta/wallet/redeem": (wallet, { body }) => redeem(wallet, wallet.images, JSON.parse(body)),
  "/prompt-corvanta/video/wallet/redeem": (wallet, { body }) => redeem(wallet, wallet.videos, JSON.parse(body)),
  "/prompt-corvanta/credits/reserve": reserve,
  "/prompt-corvanta/credits/settle": settle,
  "/image/generate": generateImage,
  "/prompt-corvanta/video/jobs": createJob,
  "/prompt-corvanta/video/jobs/status": ({ jobs, videos }, { body }) => {
    const { job } = jobs.get(JSON.parse(body).jobId) ?? {};
    return job ? json({ ...videos, job }) : refusal(404, "job_not_found");
  },
  "/prompt-corvanta/video/jobs/artifact": ({ jobs }, { body }) => {
    // A job that is running or has failed has no film, so it is answered with 404 just like an
    // unknown one.
    const { film } = jobs.get(JSON.parse(body).jobId) ?? {};
    return film ? bytes(film, "video/mp4") : refusal(404, "job_not_found");
  },
};

export function startStandInRelay(): Promise<LoopbackServer> {
  const wallets = new Map<string, Wallet>();
  return startLoopbackServer((request) => {
    const route = request.method === "POST" && routes[request.url.pathname];
    if (!route) return refusal(404, "not_found");
    const { "x-prompt-wallet-id": id, "x-prompt-wallet-secret": secret } = request.headers;
    if (typeof id !== "string" || typeof secret !== "string") return refusal(401, "wallet_unauthorized");
    // The first request with an id creates the wallet and fixes its secret. Later requests with
    // that id must bring the same secret.
    const wallet = wallets.get(id) ?? emptyWallet(secret);
    wallets.set(id, wallet);
    return wallet.secret === secret ? route(wallet, request) : refusal(401, "wallet_unauthorized");
  });
}

function emptyWallet(secret: string): Wallet {
  // Called once for each purse, since `redeemedBy` tells them apart by object identity. One shared
  // object would also mix their credits.
  const purse = () => ({ availableCredits: 0, reservedCredits: 0 });
  return { secret, images: purse(), videos: purse(), redeemedBy: new Map(), credits: new Map(), jobs: new Map() };
}

/**
 * Can be repeated after a lost answer: request "first" adds 10 credits, "first" again succeeds and
 * adds none, and "second" is refused for the same purse.
 */
function redeem({ redeemedBy }: Wallet, purse: Purse, voucher: { code: string; requestId: string }): Answer {
  const earlier = redeemedBy.get(purse);
  if (voucher.code !== practiceVoucher || (earlier && earlier !== voucher.requestId)) {
    return refusal(400, "voucher_invalid");
  }
  if (!earlier) purse.availableCredits += VOUCHER_CREDITS;
  redeemedBy.set(purse, voucher.requestId);
  return json({ ...purse, credits: VOUCHER_CREDITS, previousAvailableCredits: 0 });
}

/**
 * Reserves all or nothing. With 1 credit available and 3 wanted, it reports a shortfall of 2 and
 * changes nothing; with 10 it leaves 7 available and 3 reserved.
 */
function reserve({ images, credits }: Wallet, { body }: ServiceRequest): Answer {
  const { count } = JSON.parse(body);
  const shortfall = count - images.availableCredits;
  if (shortfall > 0) return refusal(402, "insufficient_credits", { shortfall });
  const batchId = randomUUID();
  const itemIds = Array.from({ length: count }, () => randomUUID());
  for (const itemId of itemIds) credits.set(`${batchId}/${itemId}`, "reserved");
  images.availableCredits -= count;
  images.reservedCredits += count;
  return json({ ...images, batchId, itemIds, expiresAtMs: Date.now() + 3_600_000 });
}

async function generateImage({ credits }: Wallet, request: ServiceRequest): Promise<Answer> {
  const credit = creditOf(request);
  if (credits.get(credit) !== "reserved") return refusal(409, "credit_not_reserved");
  // Marked before the drawing is awaited, so a second request with this credit is refused
  // meanwhile. The purse changes only in `settle`, which can still return the credit if drawing
  // fails.
  credits.set(credit, "used");
  const { prompt, size } = JSON.parse(request.body);
  const [width, height] = size.split("x").map(Number);
  const picture = await drawPicture(prompt, { width, height }, credit);
  return json({ mimeType: "image/png", data: picture.toString("base64") });
}

/**
 * The first outcome stands: settling again reports the same status and leaves the purse alone.
 * From 9 available and 1 reserved, "failed" leads to 10 and 0, and any other outcome to 9 and 0.
 */
function settle({ images, credits }: Wallet, request: ServiceRequest): Answer {
  const credit = creditOf(request);
  const status = credits.get(credit);
  if (!status) return refusal(404, "credit_not_reserved");
  if (status === "reserved" || status === "used") {
    const isReturned = JSON.parse(request.body).outcome === "failed";
    credits.set(credit, isReturned ? "released" : "consumed");
    images.reservedCredits -= 1;
    if (isReturned) images.availableCredits += 1;
  }
  return json({ ...images, itemStatus: credits.get(credit) });
}

async function createJob({ videos, jobs }: Wallet, { body, headers }: ServiceRequest): Promise<Answer> {
  // `Response` parses the form for us, but needs the original content type, which holds the
  // boundary between the fields.
  const form = await new Response(body, { headers: { "content-type": headers["content-type"] ?? "" } }).formData();
  const field = (name: string) => String(form.get(name));
  const jobId = field("jobId");
  const known = jobs.get(jobId);
  // A repeated job id gets the existing job and costs nothing. Nothing is awaited from this check
  // until the job is stored, so two requests with one id can't both pay.
  if (known) return json({ ...videos, job: known.job });
  if (videos.availableCredits < 1) return refusal(402, "insufficient_credits", { shortfall: 1 });
  videos.availableCredits -= 1;
  const job = {
    ...{ jobId, providerId: field("providerId"), ratio: field("ratio") },
    ...{ durationSeconds: Number(field("durationSeconds")), status: "running", artifactReady: false },
    ...{ referenceKind: null, outputMimeType: null, outputSizeBytes: null, errorCode: null, errorMessage: null },
    ...{ createdAtMs: Date.now(), updatedAtMs: Date.now() },
  };
  jobs.set(jobId, { job });
  // Not awaited: the answer leaves with the job "running", and the client asks for its status
  // later. Each outcome replaces the stored job, and a failure first returns the credit.
  makeFilm(field("prompt"), filmSize(job.ratio), job.durationSeconds, jobId).then(
    (film) => jobs.set(jobId, { job: { ...job, status: "succeeded", artifactReady: true }, film }),
    () => {
      videos.availableCredits += 1;
      jobs.set(jobId, { job: { ...job, status: "failed" } });
    },
  );
  return json({ ...videos, job });
}

/** The encoder needs even edges. A ratio that is left to the model becomes 16:9. */
function filmSize(ratio: string) {
  const [across, down] = ratio.split(":").map(Number);
  const proportion = across && down ? across / down : 16 / 9;
  // Halved, rounded and doubled to stay even: 16:9 gives 853.3, then 427 pairs, so 854 by 480.
  return { width: 2 * Math.round((FILM_HEIGHT * proportion) / 2), height: FILM_HEIGHT };
}
