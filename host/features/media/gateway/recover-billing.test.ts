/*
 * Checks that a billing lookup without a result raises the attempt count of each receipt but asks
 * for no save and writes no new state. It orders four images, looks twice with the clock moved on
 * in between, and then restarts the host to see that the count was kept.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { json } from "../../../../dev/gateway/answer.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { imageOrder, startMediaHost } from "./media-host.fixture.ts";

test("a look at open costs that learns nothing saves nothing, and is counted all the same", async () => {
  // Only the date is faked. Real timers must go on, since the host's polling and `eventually` wait
  // on them.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { host, gateway, restart } = await startMediaHost();
  // Four receipts with two attempts each make eight empty answers.
  gateway.scriptAnswers("/api/log/token", ...Array(8).fill(json({ success: true, data: [] })));
  await host.runPromptCorvantaImageGen(imageOrder({ count: 4 }));
  const saves = vi.spyOn(host.persistenceScheduler, "request");
  const receipts = () => host.velmoraMediaReceipts.receipts;

  await host.recoverVelmoraMediaBilling();
  expect(receipts().map(({ billing }) => billing.status)).toEqual(Array(4).fill("unknown"));
  await host.saved();
  // What was asked for before must not be written during the look.
  await eventually(() => expect([host.pendingPersistence, host.nextSave]).toEqual([0, null]));
  host.persistenceScheduler.flush(true);
  // Forgets the saves that the order and the first look asked for, so that the check below counts
  // only the second look.
  saves.mockClear();
  const { revision } = host.workbenchStateWriter;
  // Moves the clock on by a minute so that the receipts are due again.
  vi.setSystemTime(Date.now() + 60_000);
  await host.recoverVelmoraMediaBilling();
  expect(receipts().map(({ billingAttempts }) => billingAttempts)).toEqual([2, 2, 2, 2]);
  expect(saves).not.toHaveBeenCalled();
  expect(host.workbenchStateWriter.revision).toBe(revision);

  // No save was asked for, yet the next host must still read two attempts for each receipt.
  const next = await restart();
  expect(next.velmoraMediaReceipts.receipts.map(({ billingAttempts }) => billingAttempts)).toEqual([2, 2, 2, 2]);
});
