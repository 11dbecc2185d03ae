// Videos that the relay makes and a wallet pays for.
import type { VideoMode } from "../../../shared/account/media-models.ts";
import type { VideoProviderId } from "../../../shared/media/video-providers.ts";
import { isRecord } from "../../../shared/rules.ts";
import type { WalletCredentials } from "../../velmora/stores/wallet-store.ts";
import { RelayUnavailableError, readRelayFailure, relayRequestFailureCategory } from "./relay-errors.ts";
import {
  buildPromptWalletHeaders,
  post,
  postJson,
  type Relay,
  type RelayOptions,
  recordOf,
  unavailable,
} from "./relay-request.ts";
import { type CreditSnapshot, creditSnapshot } from "./relay-wallet.ts";
import { RelayVideoJob } from "./video-job.ts";

/**
 * The order is refused before anything is sent if `fileName` is empty or holds a slash, a
 * backslash or two dots in a row.
 */
export interface RelayReferenceFile {
  fileName: string;
  mimeType: string;
  bytes: Uint8Array<ArrayBuffer>;
}

export interface RelayVideoRequest {
  /** The caller's, so that a request sent twice makes one video. */
  jobId: string;
  providerId: VideoProviderId;
  prompt: string;
  mode?: VideoMode;
  resolution?: string;
  ratio: string;
  durationSeconds: number;
  /**
   * `false` is sent as the text "false", while `null` and `undefined` both leave the field out of
   * the form, so the relay can tell a refusal of sound from no wish at all.
   */
  generateAudio?: boolean | null;
  /**
   * Once this list is given, even an empty one, `reference` is ignored, both in the check of file
   * names and in the form.
   */
  references?: readonly (RelayReferenceFile & { role: string })[];
  /** The only one of an older request, which names no role. */
  reference?: RelayReferenceFile;
}

export interface RelayVideoAnswer extends CreditSnapshot {
  job: RelayVideoJob;
}

/**
 * The order is posted to this path itself. The status and the download add `/status` and
 * `/artifact` to it.
 */
const jobsPath = "/prompt-corvanta/video/jobs";
const jobTimeoutMs = 60_000;

/**
 * Checks the file names, posts the form under the wallet's headers and turns the reply into a job
 * with the wallet's credits. It calls `post` rather than `postJson`, because the body is a form
 * and a refusal needs its own reading for the shortfall. No content type is given here: that of a
 * form carries a boundary, which is only known once the form is encoded.
 */
export async function relayCreatePromptCorvantaVideoJob(
  relay: Relay,
  wallet: WalletCredentials,
  request: RelayVideoRequest,
  { timeoutMs = jobTimeoutMs, fetchImpl }: RelayOptions = {},
): Promise<RelayVideoAnswer> {
  const label = "Prompt Corvanta video creation unavailable";
  const files = request.references ?? (request.reference ? [request.reference] : []);
  // Two dots are refused anywhere in the name, not just as a path step, so "../a.png" fails and
  // "a..png" does too.
  if (files.some(({ fileName }) => !fileName || /[\\/]|\.\./.test(fileName))) {
    throw unavailable(label, "invalid reference");
  }
  const headers = buildPromptWalletHeaders(wallet);
  const response = await post(relay, jobsPath, videoForm(request), { label, headers, timeoutMs, fetchImpl });
  if (!response.ok) {
    // `details` is taken out of the report so that it isn't passed on whole. Only a checked
    // shortfall is put back below.
    const { details, ...report } = await readRelayFailure(response);
    const shortfall = details?.shortfall ?? 0;
    const message = response.status === 402 ? "视频生成次数不足，请前往兑换。" : `${label}: HTTP ${response.status}`;
    // A shortfall of 2 gives `details: { shortfall: 2 }`. With 0, 1.5 or none at all, `isShort` is
    // false, the spread adds nothing and the error has no details.
    const isShort = Number.isInteger(shortfall) && shortfall > 0;
    throw new RelayUnavailableError(message, { ...report, ...(isShort && { details: { shortfall } }) });
  }
  const answer: unknown = await response.json().catch(() => {
    throw unavailable(label, "malformed JSON response");
  });
  return promptVideoJob(recordOf(answer, label), label);
}

/**
 * Asks by the `jobId` under which the video was ordered. The reply has the same form as that of
 * the order and goes through the same checks.
 */
export async function relayPromptCorvantaVideoJobStatus(
  relay: Relay,
  wallet: WalletCredentials,
  jobId: string,
  { timeoutMs = jobTimeoutMs, fetchImpl }: RelayOptions = {},
): Promise<RelayVideoAnswer> {
  const label = "Prompt Corvanta video status unavailable";
  const headers = buildPromptWalletHeaders(wallet);
  const answer = await postJson(relay, `${jobsPath}/status`, { jobId }, { label, headers, timeoutMs, fetchImpl });
  return promptVideoJob(answer, label);
}

/**
 * Fetches the finished video as raw bytes, so it calls `post` and checks the response itself.
 * Relay failures become `RelayUnavailableError`s, but a reply that arrives and isn't a video gives
 * a plain `Error`.
 */
export async function relayDownloadPromptCorvantaVideoArtifact(
  relay: Relay,
  wallet: WalletCredentials,
  jobId: string,
  { timeoutMs = 120_000, fetchImpl }: RelayOptions = {},
): Promise<{ mimeType: "video/mp4"; bytes: Uint8Array<ArrayBuffer> }> {
  const label = "Prompt Corvanta video download unavailable";
  const headers = { ...buildPromptWalletHeaders(wallet), "content-type": "application/json" };
  const request = { label, headers, timeoutMs, fetchImpl };
  const response = await post(relay, `${jobsPath}/artifact`, JSON.stringify({ jobId }), request);
  if (!response.ok) {
    // The body of a refusal isn't read, so it is cancelled to let go of the connection. A failing
    // cancel is swallowed, or it would surface as an unhandled rejection beside the error thrown
    // next.
    response.body?.cancel().catch(() => {});
    throw unavailable(label, `HTTP ${response.status}`, { statusCode: response.status });
  }
  const bytes = await response.bytes().catch((error) => {
    throw unavailable(label, relayRequestFailureCategory(error));
  });
  // "Video/MP4; codecs=avc1" becomes "video/mp4": parameters are cut off and case is ignored.
  const mimeType = response.headers.get("content-type")?.split(";")[0]?.trim().toLowerCase();
  if (mimeType !== "video/mp4" || bytes.length === 0) throw new Error("视频文件校验失败，未保存无效结果。");
  return { mimeType, bytes };
}

function videoForm(request: RelayVideoRequest): FormData {
  const { jobId, providerId, prompt, mode, resolution, ratio, durationSeconds, generateAudio, references } = request;
  const fields = { jobId, providerId, prompt, mode, resolution, ratio, durationSeconds, generateAudio };
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) {
    // Without this check, `String` would send an absent mode as the word "undefined".
    if (value !== undefined && value !== null) form.append(name, String(value));
  }
  const append = (field: string, { bytes, fileName, mimeType }: RelayReferenceFile) =>
    form.append(field, new Blob([bytes], { type: mimeType }), fileName);
  if (references) {
    // The form can't attach a role to a file, so a JSON field describes the files and names the
    // form field of each. Both sides number from the same list: the first file is `reference-0` in
    // the description and in the form.
    const described = references.map(({ role, fileName, mimeType }, index) => ({
      field: `reference-${index}`,
      role,
      name: fileName,
      mimeType,
    }));
    form.append("referenceMetadata", JSON.stringify({ references: described }));
    for (const [index, file] of references.entries()) append(`reference-${index}`, file);
  } else if (request.reference) {
    append("reference", request.reference);
  }
  return form;
}

function promptVideoJob(answer: Record<string, unknown>, label: string): RelayVideoAnswer {
  // The credits are checked before the job, so a reply in which both are wrong is told as an
  // invalid credit snapshot.
  const snapshot = creditSnapshot(answer, label);
  if (!isRecord(answer.job)) throw unavailable(label, "missing job");
  const job = RelayVideoJob.safeParse(answer.job);
  if (!job.success) throw unavailable(label, "invalid job");
  return { job: job.data, ...snapshot };
}
