import { answerJobs } from "../../../core/workers/answer-jobs.ts";
import type { SourceAdapterInput } from "./adapter.ts";
import { findAdapter } from "./adapter-table.ts";
import type { Conversion } from "./converter.ts";

async function convert(input: SourceAdapterInput): Promise<Conversion> {
  const { normalize } = await findAdapter(input.extension)!.load();
  const { markdownBody, quality } = await normalize(input);
  return { markdown: new TextEncoder().encode(`${markdownBody.trimEnd()}\n`), quality };
}

answerJobs(convert, ({ markdown }) => [markdown.buffer]);
