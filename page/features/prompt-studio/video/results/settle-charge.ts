/*
 * Replaces the shown result once the account's receipts settle its charge.
 */
import { hasOpenCharge, withSettledCharge } from "../../media-tasks/charges.ts";
import type { VideoStudio } from "../studio.ts";

/** For a poll while the result is in sight. */
export async function settleShownCharge(studio: VideoStudio): Promise<void> {
  const { result } = studio.state;
  if (!result || !hasOpenCharge(result)) return;
  const receipts = (await studio.options.loadAccountTasks?.()) ?? [];
  const settled = withSettledCharge(receipts, result);
  // Getting the same object back means nothing was settled. A different result in the state
  // arrived during the load and must not be overwritten.
  if (settled === result || studio.state.result !== result) return;
  studio.state = { ...studio.state, result: settled };
  studio.renderGallery();
}
