/*
 * Takes one wallet through the practice relay, from empty to paid. A picture is first held back
 * for want of credit, then the voucher is redeemed for both purses and one picture and one film
 * are made. Each purse must end at 10 - 1 = 9 with nothing reserved, so the picture's credit has
 * also been settled.
 */
import { expect, test } from "vitest";
import { shownItems, startMediaHost } from "../../host/features/media/gateway/media-host.fixture.ts";
import { createTestFolder } from "../../host/test-folder.fixture.ts";
import { practiceServices } from "../practice/services.ts";
import { createStandIns } from "../practice/stand-ins.ts";
import { practiceVoucher } from "./stand-in-relay.ts";

test("in a checkout the practice voucher pays for a picture and a film", async () => {
  const wallet = { walletId: "11111111-2222-4333-8444-555555555555", walletSecret: "s".repeat(43) };
  const standIns = createStandIns({ relay: practiceServices.relay! }, createTestFolder(), {});
  const { host } = await startMediaHost({ host: { standIns, promptCorvantaWalletCredentials: async () => wallet } });
  const picture = { prompt: "A cat", aspectRatio: "1:1", resolution: "1K" };
  expect((await host.runPromptCorvantaImageGen(picture)).runtimeSummary.blockingReason).toContain("还差 1 次");

  const voucher = { code: practiceVoucher, requestId: "first" };
  await host.redeemPromptCorvantaCode(voucher);
  await host.redeemPromptCorvantaVideoCode(voucher);
  await host.runPromptCorvantaImageGen(picture);
  const film = { providerId: "minimax-official", prompt: "Waves", ratio: "16:9", durationSeconds: 6 };
  await host.enqueuePromptCorvantaVideoGeneration(film);
  // An error is shown in place of the status, so a failure names its cause. Two items are
  // expected: the picture that was held back leaves none.
  expect(shownItems(host).map(({ status, error }) => error ?? status)).toEqual(["completed", "completed"]);
  const left = { availableCredits: 9, reservedCredits: 0 };
  expect(await host.getPromptCorvantaCreditStatus()).toMatchObject(left);
  expect(await host.getPromptCorvantaVideoCreditStatus()).toMatchObject(left);
}, 60_000);
