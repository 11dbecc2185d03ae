/*
 * Drives a test host through wallet and image calls against a relay on the loopback interface.
 * start gives each test its own relay, workspace and host, and the relay's handler chooses its
 * answer by path and prompt. A test can script another answer for one route. What the relay was
 * asked is kept in relay.asked, so the tests can check which requests were sent as well as what
 * the host returned.
 */
import { join } from "node:path";
import sharp from "sharp";
import { expect, onTestFinished, test } from "vitest";
import { type Answer, json } from "../../../../dev/gateway/answer.ts";
import { startLoopbackServer } from "../../../../dev/practice/loopback-server.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import { onePixel } from "../../../agent/turn/scripted-host.fixture.ts";
import { createTestFolder, folderWith } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { galleryItemsOf } from "../gateway/gallery-session.ts";

const REDEEM = "POST /prompt-corvanta/wallet/redeem";
const snapshot = { availableCredits: 5, reservedCredits: 0 };
const refusal = (code: string, more = {}, status = 400) => json({ error: { code, ...more } }, status);
const order = { prompt: "A cat", aspectRatio: "1:1", resolution: "1K" };

/**
 * The wallet reader is a parameter so that a test can make opening the wallet fail.
 */
async function start(readWallet = async () => ({ walletId: "wallet", walletSecret: "secret" })) {
  const relay = await startLoopbackServer(async ({ url, body }) => {
    const { count = 0, outcome, prompt } = JSON.parse(body);
    // The status is 502, so the timeout has to be recognized by its failure kind and not by a 504.
    if (prompt === "slow") return refusal("upstream_failed", { failureKind: "timeout" }, 502);
    if (url.pathname === "/image/generate") {
      // The order is for 1K, which comes out as 1024 pixels square. An edge of 1200 is large
      // enough for that, while 512 makes the validation fail.
      const edge = prompt === "small" ? 512 : 1200;
      const jpeg = await sharp({ create: { width: edge, height: edge, channels: 3, background: "red" } })
        .jpeg()
        .toBuffer();
      return json({ mimeType: "image/jpeg", data: jpeg.toString("base64") });
    }
    // One answer serves the reservation, the settlement and the redeeming, since each caller reads
    // only its own fields. A count of 3 gives item0, item1 and item2; a request without a count
    // gives none.
    const reservation = {
      batchId: "batch",
      itemIds: Array.from({ length: count }, (_, index) => `item${index}`),
      expiresAtMs: 1,
    };
    return json({
      ...snapshot,
      ...reservation,
      credits: 2,
      previousAvailableCredits: 3,
      itemStatus: outcome === "failed" ? "released" : "consumed",
    });
  });
  onTestFinished(relay.close);
  const workspace = folderWith({ "cat.png": onePixel });
  // The host reads its wallet from the given function and works in the folder that holds cat.png.
  const host = createTestHost(createTestFolder(), {
    promptCorvantaWalletCredentials: readWallet,
    defaultAccountWorkspace: async () => workspace,
  });
  // Only the web tools settings change, so that the host's relay calls go to the loopback server.
  const settings = host.providerService.getSettings();
  host.providerService.updateSettings({
    ...settings,
    webTools: { ...settings.webTools, enabled: true, relayBaseUrl: relay.origin, relayToken: "" },
  });
  return { host, relay, workspace };
}

test("a voucher is checked before the relay sees it", async () => {
  const { host, relay } = await start();
  // The bad requests are a code of five characters, a code with a hyphen, a blank request id and
  // no request at all.
  for (const request of [
    { code: "abcde", requestId: "r" },
    { code: "abc-de", requestId: "r" },
    { code: "abcdef", requestId: " " },
    null,
  ]) {
    expect(await host.redeemPromptCorvantaCode(request)).toMatchObject({ code: "voucher_invalid" });
  }
  // The code is trimmed and put in lower case before it is sent, and the video variant uses a path
  // of its own.
  expect(await host.redeemPromptCorvantaVideoCode({ code: " AB12CD ", requestId: "r" })).toEqual({
    ok: true,
    credits: 2,
    previousAvailableCredits: 3,
    ...snapshot,
  });
  // The single entry also proves that none of the four bad requests above reached the relay.
  expect(relay.asked.map(({ url, body }) => url.pathname + body)).toEqual([
    '/prompt-corvanta/video/wallet/redeem{"code":"ab12cd","requestId":"r"}',
  ]);
});

// A wait of 0.4 seconds becomes 1, and a missing one becomes 60. A negative balance is treated as
// an unavailable service and not shown.
test.each<[Answer, object]>([
  [refusal("too_many_attempts", { retryAfterSeconds: 0.4 }), { retryAfterSeconds: 1 }],
  [refusal("too_many_attempts"), { retryAfterSeconds: 60 }],
  [refusal("wallet_unauthorized"), { code: "credential_invalid", message: "4K 次数凭据已失效，请联系支持。" }],
  [json({ availableCredits: -1 }), { code: "unavailable", message: "兑换服务暂不可用，请稍后重试。" }],
])("the relay's %j becomes %j", async (answer, failure) => {
  const { host, relay } = await start();
  relay.script(REDEEM, answer);
  expect(await host.redeemPromptCorvantaCode({ code: "abcdef", requestId: "r" })).toMatchObject(failure);
});

test("a balance says why the wallet can't be opened", async () => {
  const { host } = await start(() =>
    Promise.reject(Object.assign(new Error(), { code: "secure_storage_unavailable" })),
  );
  expect(await host.getPromptCorvantaVideoCreditStatus()).toMatchObject({
    message: "系统安全存储不可用，暂时无法使用视频次数。",
  });
  // This host is created without the wallet reader and the relay settings, and reports the general
  // failure.
  expect(await createTestHost().getPromptCorvantaCreditStatus()).toMatchObject({ code: "unavailable" });
});

test("every image of a batch has its credit, its thread and its settlement", async () => {
  const { host, relay, workspace } = await start();
  // The first task takes the prompt "A cat" from the order and adds a reference. The others bring
  // prompts that make the relay time out or send a picture that is too small.
  const tasks = [{ referenceImagePath: join(workspace, "cat.png") }, { prompt: "slow" }, { prompt: "small" }];
  const { promptCorvantaBatch, session } = await host.runPromptCorvantaImageGen({ ...order, tasks });
  const [made, slow, small] = promptCorvantaBatch!.items;
  // The relay sent a JPEG of 1200 pixels; the stored file is a PNG of 1024, so both format and
  // size were changed.
  expect(await sharp(made!.path).metadata()).toMatchObject({ format: "png", width: 1024, height: 1024 });
  expect(slow?.error).toBe(PROMPT_CORVANTA_IMAGE_FEEDBACK.timeoutReleased);
  // This picture was generated but failed validation, so its credit is settled as failed and comes
  // back.
  expect(small?.error).toMatch(/已退回.*4K validation/);
  const settlements = relay.asked.filter(({ url }) => url.pathname.endsWith("settle"));
  // The settlements are sorted because the order in which they arrive is not what is tested. Each
  // must name the item id at its task's position.
  expect(
    settlements.map(({ headers, body }) => `${headers["x-prompt-credit-item-id"]} ${JSON.parse(body).outcome}`).sort(),
  ).toEqual(["item0 succeeded", "item1 failed", "item2 failed"]);

  expect(JSON.stringify(session.messages[0]?.blocks)).toContain("参考图：cat.png");
  expect(session.runtimeSteps?.map(({ title }) => title).sort()).toEqual([
    "Prompt Corvanta image completed",
    "Prompt Corvanta image started",
  ]);
  expect(revisionsOf(session).imageTasks[made!.id]?.context.references).toHaveLength(1);
  // The same task runs again in the same thread. The two different paths below show that the first
  // gallery was kept and the second didn't overwrite its file.
  const again = await host.runPromptCorvantaImageGen({
    ...order,
    continuationSessionId: session.id,
    tasks: [{ taskId: made!.id }],
  });
  expect(new Set(galleryItemsOf(again.session, "image").map(({ path }) => path)).size).toBe(2);
});

// The first four orders fail in the checks before a reservation. The last is a valid order that
// the relay refuses for want of one credit.
test.each([
  [{ count: 5 }, "最多生成 4 张"],
  [{ batchId: "prompt-corvanta-../../out" }, "任务标识无效"],
  [{ billingMode: "velmora", billingVersion: 2 }, "计费方式"],
  [{ referenceImagePath: "/nowhere.png" }, "参考图不存在"],
  [{}, "还差 1 次"],
])("an order with %j ends as a failed thread, and nothing is generated", async (change, reason) => {
  const { host, relay } = await start();
  relay.script("POST /prompt-corvanta/credits/reserve", refusal("insufficient_credits", { shortfall: 1 }, 402));
  expect((await host.runPromptCorvantaImageGen({ ...order, ...change })).runtimeSummary.blockingReason).toContain(
    reason,
  );
  // Only the refused reservation reaches the relay. One request in that case also means that no
  // generation and no settlement followed it.
  expect(relay.asked).toHaveLength(reason.includes("还差") ? 1 : 0);
});
