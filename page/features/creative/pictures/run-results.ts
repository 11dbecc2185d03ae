import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";

/** The pictures of a run, which has a thread of its own. */
export function extractGalleryItems({ session }: Pick<SessionResponse, "session">): GalleryItem[] {
  const blocks = session.messages.flatMap((message) => message.blocks ?? []);
  return blocks.findLast((block) => block.kind === "image_gallery")?.items ?? [];
}

/** The newest run that failed, in which the host says why it refused an order. */
export const failedExecution = ({ executionHistory }: Pick<SessionResponse, "executionHistory">) =>
  executionHistory.find(({ status }) => status === "failed");

export const executionFailure = ({ stderr, summary }: ExecutionRecord, otherwise: string): string =>
  stderr || summary || otherwise;
