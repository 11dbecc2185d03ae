/*
 * Runs in the worker thread: picks the adapter by extension, converts one file for search or
 * reading, and replies with Markdown or a notice of what failed.
 */
import { answerJobs } from "../../../core/workers/answer-jobs.ts";
import { findAdapter } from "./adapter-table.ts";
import type { ConversionJob, ConversionReply } from "./converter.ts";
import { noticeOfFailure } from "./source-quality.ts";

async function convert({ purpose, ...input }: ConversionJob): Promise<ConversionReply> {
  try {
    const { normalize, read = normalize } = await findAdapter(input.extension)!.load();
    const { markdownBody, quality } = await (purpose === "reading" ? read : normalize)(input);
    // Trailing whitespace is replaced by exactly one newline.
    return { markdown: new TextEncoder().encode(`${markdownBody.trimEnd()}\n`), quality };
  } catch (error) {
    // Of a thrown error only the message would reach the host.
    return { failure: noticeOfFailure(error) };
  }
}

// The buffer is moved to the host, so the worker can't use it afterwards.
answerJobs(convert, (reply) => ("markdown" in reply ? [reply.markdown.buffer] : []));
