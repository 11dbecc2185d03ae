/*
 * Turns a made-up media catalog into prices, refusals, balance texts and confirmation rows, and
 * compares them with the exact words the user reads. For a quote, a fresh billing object loads the
 * catalog first, since its image and video ports answer from that cached copy. The tests about
 * reading order hold promises open by hand and so decide which answer lands first. Amount texts
 * and confirmation rows come from direct calls with plain values.
 */
import { expect, test, vi } from "vitest";
import { ownMediaModel } from "../../../../shared/account/media-models.ts";
import { dramaVelmoraImageModel } from "../../../../shared/drama/image-model.ts";
import type { PromptCorvantaMediaCatalog } from "../../../../shared/media/generation.ts";
import { formatBillingAmount } from "./amount-text.ts";
import { promptCorvantaGenerationConfirmationDetails } from "./confirm-generation.ts";
import { dramaBillingQuoteLabel } from "./drama-quote-label.ts";
import { createVelmoraMediaBilling } from "./media-billing.ts";

const image = { id: "gpt-image-2-c", kind: "image", label: "GPT-Image2", availability: "catalog" } as const;
/**
 * There is no "8K" here, which is how the table below gets a task without a price.
 */
const tiers = { "1K": 0.05, "2K": 0.1, "4K": 0.2 };

/**
 * The spread is shallow: a changed `balance` or `models` replaces the whole field, so `usd(0.29)`
 * has to bring its currency along.
 */
const catalogWith = (changes: Partial<PromptCorvantaMediaCatalog> = {}): PromptCorvantaMediaCatalog => ({
  models: [
    { ...image, quote: { kind: "base_estimate", currency: "USD", tiers } },
    { id: "gemini-nano-banana-2.1", kind: "image", label: "", availability: "catalog", quote: null },
    { id: "unknown", kind: "image", label: "", availability: "catalog", quote: null },
    { id: "seedance-2.5", kind: "video", label: "", availability: "catalog", quote: null },
  ],
  account: { id: "7", name: null },
  balance: { currency: "USD", amount: 0.3 },
  availability: "available",
  billingMode: "velmora",
  billingVersion: 1,
  admission: { status: "open" },
  ...changes,
});

/**
 * The load has to finish before a quote is asked for, or each row would be refused for a missing
 * catalog. An "unavailable" answer is cached too, so its row reaches the check on availability.
 */
async function billingOf(catalog: PromptCorvantaMediaCatalog) {
  const billing = createVelmoraMediaBilling({ getPromptCorvantaMediaCatalog: async () => catalog });
  await billing.load();
  return billing;
}

const tasks = (...resolutions: string[]) => resolutions.map((resolution) => ({ model: image.id, resolution }));
const usd = (amount: number) => ({ balance: { currency: "USD", amount } });

// Several rows pin the order of the checks in `quoteTasks`. The unreadable account is also paused,
// yet the user is told to refresh, because availability is tested before admission. The forbidden
// model wins over the missing price before it, because permission is settled before prices are
// read. Three times 0.1 sums to 0.30000000000000004, and the tolerance of about 2e-16 lets that
// fit into 0.3, while 0.29 falls short by a real cent.
test.each([
  ["three times 0.1 fit into 0.3", {}, tasks("2K", "2K", "2K"), true, 0.3, ""],
  ["and not into 0.29", usd(0.29), tasks("2K", "2K", "2K"), false, null, "Velmora 余额不足以覆盖基础预计费用。"],
  ["tiers are added up", {}, tasks("4K", "1K"), true, 0.25, ""],
  ["another currency isn't compared", { balance: { currency: "CNY", amount: 0.01 } }, tasks("4K"), true, 0.2, ""],
  ["no tasks", {}, [], false, null, "请先选择需要生成的任务。"],
  ["a paused account", { billingMode: "paused" }, tasks("1K"), false, null, "媒体生成已暂停，请稍后重试。"],
  [
    "an unreadable one",
    { availability: "unavailable", admission: { status: "paused" } },
    tasks("1K"),
    false,
    null,
    "模型与余额暂不可用，请刷新后重试。",
  ],
  [
    "a key without image models",
    { models: [] },
    tasks("1K"),
    false,
    null,
    "当前 Key 未授权图片模型，仍可查看历史作品。",
  ],
  ["an empty one", usd(0), tasks("1K"), false, null, "Velmora 余额不足，请充值后重试。"],
  ["no price", {}, tasks("1K", "8K"), true, null, "实际费用以 Velmora 账单为准。"],
  [
    "a forbidden model after one without a price",
    {},
    [{ model: "gemini-nano-banana-2.1", resolution: "4K" }, { model: "unknown" }],
    false,
    null,
    "请选择当前账户授权的明确模型。",
  ],
] as const)("quote: %s", async (_, changes, order, allowed, amount, message) => {
  const quote = (await billingOf(catalogWith(changes as object))).image.quote(order);
  // An allowed quote without an amount asks for acknowledgement here because each row keeps a
  // balance. With a null balance it would not.
  expect(quote).toMatchObject({ allowed, message, requiresAcknowledgement: allowed && amount === null });
  if (amount === null) expect([quote.amount, quote.amountLabel]).toEqual([null, "暂未公布"]);
  else expect(quote.amount).toBeCloseTo(amount);
});

test("where Velmora bills nothing, no balance is shown or checked, and the user is told who does", async () => {
  const own = { ...ownMediaModel("image", "paint-1"), availability: "catalog", quote: null } as const;
  const { image: port } = await billingOf(catalogWith({ models: [own, ...catalogWith().models], balance: null }));
  // "4K" has a published price for the GPT model, so the free label below proves that a null
  // balance ends the quote before prices are looked up.
  const labelOf = (model: string) => port.quote([{ model, resolution: "4K" }]).amountLabel;
  expect([port.balanceLabel(), port.models()[0]?.label]).toEqual(["", "paint-1"]);
  expect([labelOf(own.id), labelOf(image.id)]).toEqual(["由你的模型服务商计费", "练习作品，不收费"]);
});

test("a catalog that was asked for before an invalidation lands nowhere", async () => {
  const answers = [
    Promise.withResolvers<PromptCorvantaMediaCatalog>(),
    Promise.withResolvers<PromptCorvantaMediaCatalog>(),
  ];
  let asked = 0;
  // Hands out the promises in the order of the requests. A third request would find no promise and
  // throw.
  const ask = vi.fn(() => answers[asked++]!.promise);
  const { load, refresh, image: port, video } = createVelmoraMediaBilling({ getPromptCorvantaMediaCatalog: ask });
  // Nothing has been asked for yet, so the balance reads as unavailable. While a first load runs
  // it would be empty instead.
  expect([port.balanceLabel(), port.quote(tasks("1K")).message]).toEqual([
    "Velmora 可用余额暂不可用，请重试",
    "模型与余额暂不可用，请刷新后重试。",
  ]);
  // Both calls share one request, which the count of 2 at the end relies on.
  const first = [load(), load()];
  // Raises the generation and forgets the pending load, so this one sends a second request instead
  // of joining the first.
  const second = refresh();
  answers[1]!.resolve(catalogWith(usd(2)));
  await second;
  // The old answer comes last and would overwrite $2.00 with $1.00 if `read` didn't compare
  // generations.
  answers[0]!.resolve(catalogWith(usd(1)));
  // The extra `load` finds an available catalog in the cache and resolves without a request.
  await Promise.all([...first, load()]);
  expect([port.balanceLabel(), port.preferredModel(), video.preferredModel(), ask.mock.calls.length]).toEqual([
    "Velmora 可用余额 $2.00",
    image.id,
    "seedance-2.5",
    2,
  ]);
});

test("prices that were asked for before the newest ones don't take their place", async () => {
  const early = Promise.withResolvers<PromptCorvantaMediaCatalog>();
  // The first answer fills the cache; the second stays pending until the test releases it.
  const ask = vi.fn().mockResolvedValueOnce(catalogWith()).mockReturnValueOnce(early.promise);
  const { load, image: port } = createVelmoraMediaBilling({ getPromptCorvantaMediaCatalog: ask });
  await load();
  // Not awaited on purpose: this is reading 2, still open when reading 3 starts. `renew` leaves
  // the generation alone, so the number of the reading has to sort them out. Reading 3 sets
  // `taken` to 3, and the late answer is dropped because 2 < 3.
  const afterAnOrder = port.renew();
  ask.mockResolvedValue(catalogWith(usd(1)));
  await port.renew();
  early.resolve(catalogWith(usd(2)));
  await afterAnOrder;
  expect(port.balanceLabel()).toContain("$1.00");
});

test("a failed catalog is asked for again", async () => {
  const ask = vi.fn().mockRejectedValueOnce(new Error("offline")).mockResolvedValue(catalogWith());
  const { load, image: port } = createVelmoraMediaBilling({ getPromptCorvantaMediaCatalog: ask });
  await expect(load()).rejects.toThrow("offline");
  // Works because a failed request clears `loading`; otherwise this call would get the same
  // rejection again.
  await load();
  // "unknown" is listed by the catalog but not known to the application, and the video model
  // belongs to the other port. The rest keep the catalog's order.
  expect(port.models().map(({ id }) => id)).toEqual([image.id, "gemini-nano-banana-2.1"]);
});

// Amounts show at least two decimals and at most eight, rounded. A positive amount too small for
// eight reads as less than the smallest one, so it doesn't look free. A currency without a symbol
// here follows the number.
test.each([
  [0.5, "USD", "$0.50"],
  [1234.5, "CNY", "¥1,234.50"],
  [2, "EUR", "2.00 EUR"],
  [0.123456789, "USD", "$0.12345679"],
  [-1.5, "USD", "$-1.50"],
  [0.000000001, "USD", "$<0.00000001"],
  [3, "", "3.00"],
])("%s %s reads %s", (amount, currency, text) => {
  expect(formatBillingAmount(amount, currency)).toBe(text);
});

test("a drama shows the price or the reason, and orders a model that the gateway knows", async () => {
  const { video, image: port } = await billingOf(catalogWith());
  // This quote is allowed without a price, so the label shows its amount text and leaves out the
  // note about the real bill.
  expect(dramaBillingQuoteLabel(video, video.quote([{ model: "seedance-2.5" }]))).toBe(
    "暂未公布 · Velmora 可用余额 $0.30",
  );
  expect(dramaBillingQuoteLabel(port, port.quote([]))).toBe("请先选择需要生成的任务。 · Velmora 可用余额 $0.30");
  expect([dramaVelmoraImageModel(), dramaVelmoraImageModel("gpt-image-2.5-flare")]).toEqual([
    "gpt-image-2-c",
    "gpt-image-2.5-flare-c",
  ]);
  expect(() => dramaVelmoraImageModel("seedance-2.5")).toThrow("Invalid canvas image model");
});

test("the confirmation's rows name each ratio once, and what pays", () => {
  // The empty ratio stands for a task without one and is dropped. The duration is given for both
  // media, but the image rows must leave it out.
  const order = { taskCount: 4, ratios: ["1:1", "", "1:1", "16:9"], referenceCount: 0, durationSeconds: 5 };
  expect(promptCorvantaGenerationConfirmationDetails({ ...order, media: "image" })).toEqual([
    ["任务", "4 项图片"],
    ["比例", "1:1 / 16:9"],
    ["参考素材", "0 个"],
    ["预计扣除", "4 次图片次数"],
  ]);
  // With `billing` present, the estimate takes the place of the credits row, which otherwise
  // counts `taskCount`.
  const quote = { allowed: true, amount: 0.25, amountLabel: "$0.25", message: "", requiresAcknowledgement: false };
  const billing = { modelSummary: "Seedance", resolutionSummary: "720p", quote };
  expect(
    promptCorvantaGenerationConfirmationDetails({ ...order, media: "video", ratios: ["adaptive"], billing }),
  ).toEqual([
    ["任务", "4 项视频"],
    ["比例", "跟随素材"],
    ["时长", "5 秒"],
    ["参考素材", "0 个"],
    ["模型", "Seedance"],
    ["分辨率", "720p"],
    ["基础预计费用", "$0.25"],
  ]);
});
