// Speech to text. It can't understand speech, so it says so in every answer, with what it could measure of the sound.
import { runProgramForBytes } from "../../host/core/programs/run-program.ts";
import { jsonOf, type Routes, refusal, success } from "./answers.ts";

const SAMPLE_RATE = 4000;
/**
 * Applies to the JSON as sent. Base64 turns 3 bytes into 4 characters, so the sound itself can
 * have at most about 18.75 MiB.
 */
const MAX_BODY_BYTES = 25 * 1024 * 1024;
/**
 * Compared with 16-bit samples, which reach 32,768.
 */
const SILENCE = 50;

export interface SpeechBehaviour {
  /** What is heard in any sound that isn't silence. */
  spokenText: string | undefined;
}

export function speechRoutes(behaviour: SpeechBehaviour): Routes {
  return {
    async "POST /client/v4/accounts/[^/]+/ai/run/@cf/openai/whisper-large-v3-turbo"(_, body) {
      if (body.length > MAX_BODY_BYTES) return refusal(413, 3006, "Request is too large");
      const { audio, language = "zh", initial_prompt = "" } = jsonOf(body);
      if (typeof audio !== "string" || !/^[a-z]{2}$/.test(language) || typeof initial_prompt !== "string") {
        return refusal(400, 5006, "Type mismatch of '/audio', '/language' or '/initial_prompt'");
      }
      const samples = await decode(Buffer.from(audio, "base64"));
      // Missing output of the decoder also arrives here as zero samples.
      if (samples.length === 0)
        return refusal(400, 3010, "Invalid or incomplete input for the model: failed to decode audio");

      // 10,000 samples make 2.5 seconds.
      const duration = samples.length / SAMPLE_RATE;
      const heard = behaviour.spokenText ?? `（练习转写：这里有 ${Math.round(duration)} 秒声音，练习服务不识别内容。）`;
      // The space in front makes the word count below come out right: " two words" splits into
      // three parts, less one is two, and empty text gives zero.
      const text = samples.some((sample) => Math.abs(sample) > SILENCE) ? ` ${heard}` : "";
      // Cuts minutes to milliseconds out of the ISO time, so 2.5 seconds become 00:02.500.
      const end = new Date(duration * 1000).toISOString().slice(14, 23);
      return success({
        transcription_info: { language, language_probability: 1, duration },
        text,
        word_count: text.split(" ").length - 1,
        segments: text ? [{ start: 0, end: duration, text }] : [],
        vtt: text ? `WEBVTT\n\n00:00.000 --> ${end}\n${heard}` : "WEBVTT\n\n",
      });
    },
  };
}

/**
 * Gets one channel of bare 16-bit samples from ffmpeg. The cache protocol lets it seek in piped
 * input, which some containers need.
 */
async function decode(audio: Buffer): Promise<Int16Array> {
  const args = [
    "-v",
    "quiet",
    "-read_ahead_limit",
    "-1",
    "-i",
    "cache:pipe:0",
    "-ac",
    "1",
    "-ar",
    String(SAMPLE_RATE),
    "-f",
    "s16le",
    "-",
  ];
  const { stdout } = await runProgramForBytes("ffmpeg", args, { input: audio, timeoutMs: 120_000, maxBytes: 2 ** 28 });
  // The copy has a buffer of its own that starts at the first sample, whereas a Node Buffer may be
  // a view into a larger one.
  return new Int16Array(Uint8Array.from(stdout ?? []).buffer);
}
