/*
 * Runs the job runner against fakes for runtime, account, image generator and worker, while the
 * pictures are processed and stored for real in test folders. The worker's fake plays the engine:
 * it receives the run, may ask for pictures through assetRequest and resolves with the page. The
 * tests follow the money: nothing starts before consent, a job stays within its picture budget,
 * and a picture that was already ordered isn't ordered twice.
 */
import { randomUUID } from "node:crypto";
import { readdirSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test, vi } from "vitest";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { type ImageOrder, PictureRefusedError } from "../assets/generate-image.ts";
import { isAssetEvidence } from "../projects/document-rules.ts";
import type { ImageToUiRunRequest } from "../run-request.ts";
import { tessarinModel } from "./routes.ts";
import { createImageToUiJobRunner, type JobRunnerOptions, type WorkerRun } from "./run-job.ts";
import type { ImageToUiAccount, ImageToUiAccountSnapshot } from "./runtime-port.ts";

const credential = { apiKey: "sk-secret", siteId: "production" };
const draw = (side: number) => sharp({ create: { width: side, height: side, channels: 3, background: "#248" } }).png();

/**
 * At 2000 pixels a side it is wider than the 1536 that the stored picture has, so the test sees
 * whether it is scaled down.
 */
const picture = async () => {
  const data = (await draw(2000).toBuffer()).toString("base64");
  return { data, mimeType: "image/png", name: "a.png", sha256: "" } as const;
};

/**
 * Builds a runner whose fakes all succeed: connected account, ready runtime, consent given. A test
 * then overrides single answers through the returned mocks.
 */
function open(runWorker: JobRunnerOptions["runWorker"] = async () => "<html>") {
  const readCredential = vi.fn(async () => credential);
  const confirm = vi.fn(async () => true);
  const orders: ImageOrder[] = [];
  const records: unknown[] = [];
  const model = { id: tessarinModel(), label: "Gemini", endpointTypes: ["openai"] };
  const snapshot = async () =>
    ({ connected: true, siteId: "production", catalogSource: "remote", models: [model] }) as ImageToUiAccountSnapshot;
  const images = {
    capabilities: async () => ({ available: true }),
    generate: vi.fn(async (order: ImageOrder) => {
      // Only this default fake fills the list of orders. A test that replaces generate for one
      // call must count the mock's calls instead.
      orders.push(order);
      order.onRequestStarted?.();
      return picture();
    }),
  };
  const runner = createImageToUiJobRunner({
    runtime: {
      install: async () => true,
      prepareStartup: async () => {},
      readiness: async () => ({ available: true, video: false }),
      paths: { pythonPath: "python3", workerPath: "worker.py" },
      preparation: undefined,
      hasComponent: true,
      canInstallVideo: false,
    },
    account: { snapshot, refreshModels: snapshot, readSecret: async () => null, readCredential } as ImageToUiAccount,
    images,
    runWorker,
    confirm,
    assetStarted() {},
    protect() {},
    diagnostic: (_, record) => records.push(record),
  });
  return { runner, readCredential, confirm, orders, images, records };
}

/**
 * A text job that may order one picture. The id and workspace are new for each call, so two runs
 * share files only if a test passes them the same keptFolder.
 */
const request = (change: Partial<ImageToUiRunRequest> = {}): ImageToUiRunRequest => ({
  jobId: randomUUID(),
  workspace: createTestFolder(),
  operation: "generate",
  prompt: "A shop",
  stack: "html_css",
  inputMode: "text",
  inputIds: [],
  media: [],
  assetBudget: 1,
  ...change,
});
const { signal } = new AbortController();

test("the worker starts only after the consent, and only for the account that was asked about", async () => {
  const runWorker = vi.fn(async (_: WorkerRun) => "<html>");
  const { runner, confirm, readCredential } = open(runWorker);
  confirm.mockResolvedValueOnce(false);
  await expect(runner.run(request(), signal)).rejects.toMatchObject({ code: "cancelled" });
  // The runner reads the credential before and after the question. Queuing the other key inside
  // confirm makes the second read return it, as if the account had been switched while the
  // question was open.
  confirm.mockImplementationOnce(async () => {
    readCredential.mockResolvedValueOnce({ ...credential, apiKey: "sk-another" });
    return true;
  });
  await expect(runner.run(request(), signal)).rejects.toMatchObject({ code: "connection_required" });
  const user = new AbortController();
  // This question is never answered. Only the abort can end the run, so the test would hang if the
  // runner waited for confirm alone.
  confirm.mockImplementationOnce(() => {
    user.abort();
    return new Promise(() => {});
  });
  await expect(runner.run(request(), user.signal)).rejects.toMatchObject({ code: "cancelled" });
  expect(runWorker).not.toHaveBeenCalled();

  await runner.run(request({ inputMode: "image", media: [{ path: "/a.png", mimeType: "image/png" }] }), signal);
  // The key belongs in the model part and nowhere else; the rest of the request is searched for
  // it.
  const { model, ...sent } = runWorker.mock.calls[0]![0].request;
  expect(model).toMatchObject({ id: tessarinModel(), route: "openai-chat-vision", apiKey: credential.apiKey });
  expect(JSON.stringify(sent)).not.toContain(credential.apiKey);
});

test("a picture for the page fits its store, and costs no more than was agreed", async () => {
  const made: ImageToUiAssetEvidence[] = [];
  const job = request({ onAsset: (evidence) => made.push(evidence) });
  // The worker asks several times within one job, and the order matters: the budget is one
  // picture, so a refusal that used it up would make the next request fail.
  const { runner, orders, records } = open(async ({ assetRequest }) => {
    const ask = (change = {}) =>
      assetRequest!(
        { assetId: randomUUID(), role: "hero", description: "Bread", textBearing: false, ...change },
        signal,
      );
    // An unknown role is refused before the budget is touched, as the successful request after it
    // shows.
    await expect(ask({ role: "banner" })).rejects.toMatchObject({ code: "invalid_request" });
    await ask();
    // The single picture of the budget is spent, so a second one fails.
    await expect(ask()).rejects.toMatchObject({ code: "generation_failed" });

    const assetId = randomUUID();
    const referencePath = `assets/${assetId}.reference.png`;
    await mkdir(join(job.workspace, "assets"), { recursive: true });
    await writeFile(join(job.workspace, referencePath), await draw(40).toBuffer());
    // The reference file is named after assetId, while this request brings a fresh id of its own,
    // and it is refused.
    await expect(ask({ referencePath })).rejects.toMatchObject({ code: "invalid_request" });
    // Its words would not survive a redrawing, so it costs nothing.
    await ask({ assetId, referencePath, textBearing: true, role: "logo" });
    return "<html>";
  });
  await runner.run(job, signal);
  // Two pictures were made but only one was ordered: the logo came from its reference. The order
  // carries the credential that the user agreed to, and is marked as approved so that no second
  // question is needed.
  expect(orders).toMatchObject([{ preapproved: true, expectedCredential: credential }]);
  // There is no crop in a job without screenshots.
  expect(orders[0]!.prompt).not.toContain("reference");
  expect(made.every(isAssetEvidence)).toBe(true);
  expect(made.map(({ method, referenceUsed }) => [method, referenceUsed])).toEqual([
    ["image_generation", false],
    ["reference_crop", true],
  ]);
  // The 2000 pixel PNG has become a WebP of 1536 pixels.
  const picture = sharp(join(job.workspace, made[0]!.relativePath));
  expect(await picture.metadata()).toMatchObject({ format: "webp", width: 1536 });
  expect(JSON.stringify(records)).not.toContain(credential.apiKey);
});

test("a picture whose job was cancelled is there for the next try, and one that is refused is not asked for again", async () => {
  const keptFolder = createTestFolder();
  const asset = { assetId: randomUUID(), role: "hero", description: "Bread", textBearing: false };
  // Holds the first picture back until the test lets it finish, so that the cancellation and the
  // next run both fall into the time while it is being drawn.
  const drawn = Promise.withResolvers<void>();
  const user = new AbortController();
  const { runner, orders, images } = open(({ assetRequest, signal: job }) => assetRequest!(asset, job).then(() => ""));
  // The user cancels after the request has gone out. The order's own signal must not be aborted by
  // that, or throwIfAborted would lose the picture that is already under way.
  images.generate.mockImplementationOnce(async (order) => {
    order.onRequestStarted?.();
    user.abort();
    await drawn.promise;
    order.signal!.throwIfAborted();
    return picture();
  });
  await expect(runner.run(request({ keptFolder }), user.signal)).rejects.toMatchObject({ code: "cancelled" });
  // Started before the picture is finished, so this run has to wait for the pending one instead of
  // ordering another.
  const next = runner.run(request({ keptFolder }), signal);
  drawn.resolve();
  await next;
  await runner.run(request({ keptFolder }), signal);
  // Three runs, one call. The list of orders is empty because the replaced fake doesn't write to
  // it.
  expect([images.generate.mock.calls.length, orders]).toEqual([1, []]);

  images.generate.mockRejectedValueOnce(new PictureRefusedError("The gateway answers 400"));
  // A new id, since the picture kept under the old one would be used without asking the generator.
  asset.assetId = randomUUID();
  await expect(runner.run(request({ keptFolder }), signal)).rejects.toMatchObject({ code: "generation_failed" });
  // The refusal leaves a marker named after the asset in the kept folder, where later runs with
  // that folder can find it.
  expect(readdirSync(keptFolder)).toContain(`${asset.assetId}.refused`);
});
