import { ReadableStream } from "node:stream/web";
import { setImmediate as nextTurn } from "node:timers/promises";
import { z } from "zod";

const MODEL = "@cf/openai/whisper-large-v3-turbo";
/** A multiple of three, so that the Base64 of the slices can be joined. */
const SLICE_BYTES = 3 * 16 * 1024;

export interface SpeechService {
  /** The Workers AI address of the account. */
  address: string;
  apiToken: string;
}

export interface SpeechOptions {
  language?: string | undefined;
  initialPrompt?: string | undefined;
  signal?: AbortSignal | undefined;
}

export interface Speech {
  text: string;
  vtt: string;
}

/** A failure that a second attempt won't cure. */
export class LastingFailure extends Error {}

const Answer = z.object({ result: z.object({ text: z.string().catch(""), vtt: z.string().catch("") }) });
const Errors = z.object({ errors: z.array(z.object({ code: z.unknown() })) });

const buildWhisperUrl = (address: string) => `${address}/run/${MODEL}`;

export async function transcribeAudioBuffer(
  { address, apiToken }: SpeechService,
  audio: Uint8Array,
  options: SpeechOptions,
): Promise<Speech> {
  const { stream, length } = requestBody(audio, options);
  const response = await fetch(buildWhisperUrl(address), {
    method: "POST",
    headers: {
      Authorization: `Bearer ${apiToken}`,
      "Content-Type": "application/json",
      "Content-Length": String(length),
    },
    body: stream,
    signal: options.signal,
    duplex: "half",
    // With these two, fetch keeps no copy of the body for a second request.
    redirect: "error",
    window: null,
    // The browser's types, which this program is checked with, know neither Node's streams nor `duplex`.
  } as unknown as RequestInit).catch(() => {
    throw new Error("无法连接 Cloudflare API，请检查网络或代理设置。");
  });
  // A proxy's page is no JSON; it fails below, by its status or its shape.
  const body: unknown = await response.json().catch(() => null);
  if (!response.ok) throw refusalOf(response.status, Errors.safeParse(body).data?.errors[0]?.code);
  const answer = Answer.safeParse(body);
  if (!answer.success) throw refusalOf(response.status);
  return answer.data.result;
}

/**
 * Encoded slice by slice while it is sent. Whole copies of every piece of a long meeting would call for full garbage
 * collections, which hold the host.
 */
function requestBody(audio: Uint8Array, { language, initialPrompt }: SpeechOptions) {
  const bytes = Buffer.from(audio.buffer, audio.byteOffset, audio.length);
  const members = Object.entries({ language, initial_prompt: initialPrompt })
    .filter(([, value]) => value)
    .map(([name, value]) => `,"${name}":${JSON.stringify(value)}`);
  const [head, tail] = [Buffer.from('{"audio":"'), Buffer.from(`"${members.join("")}}`)];
  async function* slices() {
    yield head;
    for (let start = 0; start < bytes.length; start += SLICE_BYTES) {
      yield Buffer.from(bytes.toString("base64", start, start + SLICE_BYTES), "latin1");
      await nextTurn();
    }
    yield tail;
  }
  return { stream: ReadableStream.from(slices()), length: head.length + 4 * Math.ceil(bytes.length / 3) + tail.length };
}

function refusalOf(status: number, code?: unknown): Error {
  if (code === 4002) return new Error("转写服务暂时不可用（模型路由失败），请稍后重试。");
  const lead = `转写请求失败（HTTP ${status}）：`;
  if (status === 401 || status === 403)
    return new LastingFailure(`${lead}请在 Cloudflare 连接器中重新授权或补充权限。`);
  return new Error(lead + (status === 429 ? "请求过于频繁或共享额度已用尽，请稍后重试。" : "请检查服务状态后重试。"));
}
