import { parentPort } from "node:worker_threads";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { SourceAdapterInput } from "./adapter.ts";
import { findAdapter } from "./adapter-table.ts";
import type { ConversionReply } from "./converter.ts";

const port = parentPort!;

port.on("message", async (input: SourceAdapterInput) => {
  try {
    const { normalize } = await findAdapter(input.extension)!.load();
    const { markdownBody, quality } = await normalize(input);
    const markdown = new TextEncoder().encode(`${markdownBody.trimEnd()}\n`);
    port.postMessage({ markdown, quality } satisfies ConversionReply, [markdown.buffer]);
  } catch (error) {
    port.postMessage({ failure: errorMessage(error) } satisfies ConversionReply);
  }
});
