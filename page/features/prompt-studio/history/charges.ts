import { hasOpenCharge, withSettledCharge } from "../media-tasks/charges.ts";
import { type ImageStudio, updateCreator } from "../studio/image-studio.ts";

/** For a poll while the results are in sight. */
export async function settleShownCharges(studio: ImageStudio): Promise<void> {
  if (!studio.panelState.creator.results.some(hasOpenCharge)) return;
  const receipts = await studio.options.loadAccountTasks();
  const { results } = studio.panelState.creator;
  const settled = results.map((item) => withSettledCharge(receipts, item));
  if (settled.every((item, index) => item === results[index])) return;
  updateCreator(studio, { results: settled });
  studio.render(false);
  // The balance that was read after the last picture may not have held this charge.
  await studio.options.imageBilling?.renew().then(
    () => studio.render(false),
    () => {},
  );
}
