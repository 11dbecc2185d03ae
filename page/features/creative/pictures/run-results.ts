import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { OrderingPanel } from "../../../../shared/media/panel-images.ts";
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

const POLL_PAUSE_MS = 1_000;

/** Follows an order that an earlier window has made; the host carries it out whatever becomes of the window. */
export async function whenOrderEnds(
  api: Pick<CorvantaApi, "getPanelOrder">,
  panel: OrderingPanel,
  order: SessionResponse,
): Promise<SessionResponse> {
  const isRunning = extractGalleryItems(order).some(({ status }) => status === "queued" || status === "generating");
  if (!isRunning) return order;
  await new Promise((resolve) => setTimeout(resolve, POLL_PAUSE_MS));
  const latest = await api.getPanelOrder(panel);
  // Its thread may have been deleted.
  return latest ? whenOrderEnds(api, panel, latest) : { ...order, session: { ...order.session, messages: [] } };
}
