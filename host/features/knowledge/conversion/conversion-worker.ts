import { answerJobs } from "../../../core/workers/answer-jobs.ts";
import type { SourceAdapterInput } from "./adapter.ts";
import { findAdapter } from "./adapter-table.ts";
import type { ConversionReply } from "./converter.ts";
import { noticeOfFailure } from "./source-quality.ts";

async function convert(input: SourceAdapterInput): Promise<ConversionReply> {
  try {
    const { normalize } = await findAdapter(input.extension)!.load();
    const { markdownBody, quality } = await normalize(input);
    return { markdown: new TextEncoder().encode(`${markdownBody.trimEnd()}\n`), quality };
  } catch (error) {
    // Of a thrown error only the message would reach the host.
    return { failure: noticeOfFailure(error) };
  }
}

answerJobs(convert, (reply) => ("markdown" in reply ? [reply.markdown.buffer] : []));
