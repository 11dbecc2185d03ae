/*
 * Creates video tasks at the gateway, polls them and streams their content. Creation yields the
 * task id that the two reading calls need. For content, one generator counts the bytes and feeds
 * first the check of the head and then the returned stream, so the checked bytes have to be handed
 * on first. One exchange deadline covers all of this and must be ended on each way out.
 */
import { openBilling, type VelmoraBilling, type VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { supportIdPattern } from "../../../shared/account/support-id.ts";
import { isText } from "../../../shared/rules.ts";
import { readBody } from "../../core/http/read-body.ts";
import { memberAt } from "../media/media-failure.ts";
import { contentTypeOf } from "../media/media-http.ts";
import { MAX_VIDEO_BYTES, type VelmoraVideoInput } from "../media/media-input.ts";
import { isVerifiedMp4 } from "../media/signatures.ts";
import { contentLength, type Exchange, type GatewayLine, json, open, responseError } from "./exchange.ts";
import { invalidInput, VelmoraMediaError } from "./media-error.ts";
import { supportInfo } from "./support-info.ts";
import { videoPayload } from "./video-payload.ts";

export const TASK_ID = supportIdPattern;

export interface VideoStatus {
  status: "completed" | "failed" | "cancelled" | "running";
  support: VelmoraSupport;
  billing: VelmoraBilling;
}

export interface VideoContent {
  stream: ReadableStream<Uint8Array>;
  mimeType: "video/mp4";
  /**
   * Null if no length was declared; the size is then known only once the stream has ended.
   */
  sizeBytes: number | null;
}

/** The gateway passes on the words of its upstream providers. */
const endStates = new Map<string, VideoStatus["status"]>([
  ["completed", "completed"],
  ["succeeded", "completed"],
  ["success", "completed"],
  ["failed", "failed"],
  ["failure", "failed"],
  ["expired", "failed"],
  ["cancelled", "cancelled"],
  ["canceled", "cancelled"],
]);

function statusOf(body: unknown, support: VelmoraSupport): VideoStatus {
  // The top-level status wins over data.status, and case doesn't matter: "SUCCESS" becomes
  // "completed". A missing word or one that endStates lacks counts as running, so it never ends a
  // task.
  const word = String(memberAt(body, "status") ?? memberAt(body, "data.status")).toLowerCase();
  return { status: endStates.get(word) ?? "running", support, billing: openBilling("unknown", support) };
}

export async function createVideo(line: GatewayLine, key: string, input: VelmoraVideoInput): Promise<VideoStatus> {
  const { body, headers } = await json(line, key, "/v1/videos", videoPayload(input));
  const ids = ["id", "task_id", "data.id"].map((path) => memberAt(body, path)).filter(isText);
  const support = supportInfo(
    body,
    headers,
    ids.find((id) => TASK_ID.test(id)),
  );
  // The gateway has answered, but without a usable id the task can't be polled. The error says
  // submitted and carries the ids that were found, so the caller can't take this for a request
  // that was never sent.
  if (!support.velmoraTaskId) throw new VelmoraMediaError("submission_unknown", { submitted: true, support });
  return statusOf(body, support);
}

export async function videoStatus(line: GatewayLine, key: string, id: string): Promise<VideoStatus> {
  try {
    const { body } = await json(line, key, taskPath(id));
    // Request ids name the poll, not the generation.
    const { providerTaskId } = supportInfo(body, undefined, id);
    return statusOf(body, { velmoraTaskId: id, ...(providerTaskId && { providerTaskId }) });
  } catch (error) {
    throw taskReadError(error, id);
  }
}

export async function videoContent(line: GatewayLine, key: string, id: string): Promise<VideoContent> {
  const exchange = await open(line, key, `${taskPath(id)}/content`).catch((error) => {
    throw taskReadError(error, id);
  });
  const fail = (error: unknown): never => {
    exchange.deadline.end();
    throw taskReadError(responseError(exchange, error), id);
  };
  try {
    const sizeBytes = contentLength(exchange, MAX_VIDEO_BYTES);
    const pieces = countedPieces(exchange, sizeBytes);
    // The generator does nothing until this first read, so a wrong content type, a missing body or
    // a bad head rejects the call itself. Later failures reach the caller as errors of the stream.
    const head = await readHead(exchange, pieces);
    const stream = new ReadableStream<Uint8Array>({
      start: (controller) => controller.enqueue(head),
      async pull(controller) {
        const { done, value } = await pieces.next().catch(fail);
        if (done) controller.close();
        else controller.enqueue(value);
      },
      // A reader that stops early never gets to the end of countedPieces, which otherwise ends the
      // deadline.
      cancel: () => exchange.deadline.end(),
    });
    return { stream, mimeType: "video/mp4", sizeBytes };
  } catch (error) {
    return fail(error);
  }
}

async function* countedPieces({ response, deadline, failure }: Exchange, declared: number | null) {
  if (contentTypeOf(response.headers) !== "video/mp4") throw failure("invalid_content_type");
  if (!response.body) throw failure("missing_video_data");
  let length = 0;
  for await (const piece of readBody(response.body, deadline.signal)) {
    length += piece.length;
    // With 100 bytes declared, a total of 101 fails before the last piece is passed on, and an end
    // at 99 fails below as truncated. With none declared, MAX_VIDEO_BYTES is the limit and an
    // early end isn't noticed here.
    if (length > (declared ?? MAX_VIDEO_BYTES)) throw failure("response_too_large");
    yield piece;
  }
  if (length < (declared ?? 0)) throw failure("truncated_content");
  deadline.end();
}

async function readHead({ failure }: Exchange, pieces: AsyncIterator<Uint8Array>): Promise<Buffer> {
  let head = Buffer.alloc(0);
  // Pieces may be of any size, so they are joined until 12 bytes are there. The result may be
  // longer and is returned whole, since the stream has no other copy of it.
  while (head.length < 12) {
    const { done, value } = await pieces.next();
    if (done) throw failure("truncated_content");
    head = Buffer.concat([head, value]);
  }
  // An MP4 file type box opens with its big-endian size. Size, type, major brand and minor version
  // take 4 bytes each, so it can't be smaller than 16.
  if (head.readUInt32BE(0) < 16 || !isVerifiedMp4(head)) throw failure("invalid_video_data");
  return head;
}

function taskPath(id: string): string {
  if (!TASK_ID.test(id)) throw invalidInput();
  return `/v1/videos/${id}`;
}

/** Names the task alone: the id of the failed read must not be recorded as that of the generation. */
function taskReadError(error: unknown, id: string): unknown {
  if (!(error instanceof VelmoraMediaError)) return error;
  const { code, httpStatus } = error;
  return new VelmoraMediaError(code, { submitted: false, httpStatus, support: { velmoraTaskId: id } });
}
