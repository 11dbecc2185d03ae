import { createHash } from "node:crypto";
import sharp, { type Sharp } from "sharp";
import { expect, onTestFinished, test, vi } from "vitest";
import { json, refusal } from "../../../../dev/gateway/answer.ts";
import { practiceKey, startStandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { useGatewayOrigin } from "../../../../shared/account/sites.ts";
import { createImageToUiImageGenerator, type ImageGeneratorOptions } from "./generate-image.ts";

const credential = { apiKey: practiceKey, siteId: "production" };
const draw = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: "#248" }, limitInputPixels: false });
const base64 = async (image: Sharp) => (await image.toBuffer()).toString("base64");

/**
 * Options in change replace the defaults, as the short time limit in the last test does.
 */
async function open(change: Partial<ImageGeneratorOptions> = {}) {
  const gateway = await startStandInGateway();
  useGatewayOrigin(gateway.origin);
  // The origin is shared by the whole module, so it is reset before the gateway closes; otherwise
  // a later test could be sent to an address where nobody answers.
  onTestFinished(async () => {
    useGatewayOrigin(undefined);
    await gateway.close();
  });
  const readCredential = vi.fn(async () => credential);
  const confirm = vi.fn(async () => true);
  const shutdown = new AbortController();
  const generator = createImageToUiImageGenerator({
    account: {
      snapshot: async () => ({ connected: true, siteId: "production", models: [{ id: "gpt-image-2-c" }] }),
      readSecret: async () => practiceKey,
      readCredential,
    },
    confirm,
    shutdownSignal: shutdown.signal,
    ...change,
  });
  // A function, because the list has to be read after the orders were made.
  const orders = () => gateway.asked.map(({ path }) => path);
  return { generator, gateway, readCredential, confirm, shutdown, orders };
}

test("a picture is drawn after the user's consent, and one with a reference is edited", async () => {
  const { generator, confirm, orders } = await open();
  const picture = await generator.generate({ prompt: "A cat" });
  const bytes = Buffer.from(picture.data, "base64");
  expect(picture.sha256).toBe(createHash("sha256").update(bytes).digest("hex"));
  expect(await sharp(bytes).metadata()).toMatchObject({ format: "png" });
  // The question carries the prompt alone, not the rest of the order.
  expect(confirm).toHaveBeenCalledExactlyOnceWith({ prompt: "A cat" });

  const reference = { data: await base64(draw(20, 10).webp()), mimeType: "image/webp" };
  await generator.generate({ prompt: "A cat", reference, preapproved: true });
  // Still one call: the preapproved order did not ask again.
  expect(confirm).toHaveBeenCalledOnce();
  expect(orders()).toEqual(["/v1/images/generations", "/v1/images/edits"]);
});

test("nothing is ordered without consent, or from another account than the user has agreed to", async () => {
  const { generator, confirm, readCredential, shutdown, orders } = await open();
  confirm.mockResolvedValueOnce(false);
  await expect(generator.generate({ prompt: "A cat" })).rejects.toMatchObject({ code: "cancelled" });
  // The key changes while the user is being asked. The credential read after the consent then
  // differs from the one read before it, and the order stops.
  confirm.mockImplementationOnce(async () => {
    readCredential.mockResolvedValue({ ...credential, apiKey: "sk-another" });
    return true;
  });
  await expect(generator.generate({ prompt: "A cat" })).rejects.toMatchObject({ code: "connection_required" });
  // The mock goes on answering with the other key, so the expected credential already fails
  // against the first read.
  const order = { prompt: "A cat", preapproved: true, expectedCredential: credential };
  await expect(generator.generate(order)).rejects.toMatchObject({ code: "connection_required" });
  await expect(generator.generate({ prompt: " " })).rejects.toMatchObject({ code: "generation_failed" });
  // PNG bytes under the name of WebP: the reference is checked against its declared type.
  const reference = { data: await base64(draw(2, 2).png()), mimeType: "image/webp" };
  await expect(generator.generate({ prompt: "A cat", reference })).rejects.toMatchObject({ code: "generation_failed" });
  shutdown.abort();
  await expect(generator.generate({ prompt: "A cat" })).rejects.toMatchObject({ code: "cancelled" });
  // The refusals above all happened before anything was sent, so none of them could cost money.
  expect(orders()).toEqual([]);
});

// Rows without a code expect "charge_unknown". Answers are functions, so that the pictures in them
// are drawn inside the test. In the last row, 8192 × 4000 makes 32,768,000 pixels.
test.each([
  ["a refusal", async () => refusal(429, "limited", "Later."), "generation_failed"],
  ["a cut connection", async () => ({ status: 200, cut: true })],
  ["a broken gateway", async () => refusal(502, "oops", "Oops.")],
  ["a redirect", async () => ({ status: 302, headers: { location: "https://example.com/" }, body: "" })],
  ["two pictures", async () => json({ data: [{}, {}] })],
  ["a page in place of JSON", async () => ({ status: 200, headers: {}, body: "<html>" })],
  ["a GIF", async () => json({ data: [{ b64_json: await base64(draw(2, 2).gif()) }] })],
  ["too many pixels", async () => json({ data: [{ b64_json: await base64(draw(8192, 4000).png()) }] })],
])(
  "%s fails the picture, and unless it was refused the user hears of a possible charge",
  async (...[, answer, code]) => {
    const { generator, gateway } = await open();
    gateway.scriptAnswers("/v1/images/generations", await answer());
    await expect(generator.generate({ prompt: "A cat" })).rejects.toMatchObject({ code: code ?? "charge_unknown" });
  },
);

test("a cancel ends the wait for the gateway, and so does the time limit", async () => {
  const { generator, gateway } = await open({ timeoutMs: 200 });
  // The promise never settles, so only the time limit or an abort can end the wait.
  const held = { ...json({ data: [] }), heldUntil: new Promise<void>(() => {}) };
  gateway.scriptAnswers("/v1/images/generations", held, held);
  await expect(generator.generate({ prompt: "A cat" })).rejects.toMatchObject({ code: "charge_unknown" });
  const user = new AbortController();
  // Aborts right before the request is sent. The generator then finds its own signal aborted and
  // reports a cancel, whereas the time limit above leaves a possible charge.
  const onRequestStarted = () => user.abort();
  await expect(generator.generate({ prompt: "A cat", signal: user.signal, onRequestStarted })).rejects.toMatchObject({
    code: "cancelled",
  });
});
