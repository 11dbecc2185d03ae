import { createHash, randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { drawPicture } from "../../../../dev/gateway/media/drawing.ts";
import type { ImageToUiDocument } from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiGenerateRequest, ImageToUiResult } from "../../../../shared/image-to-ui/operations.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { ImageToUiError } from "../failure.ts";
import type { ImageToUiRunRequest } from "../run-request.ts";
import { createImageToUiHandlers } from "./handlers.ts";
import type { ImageToUiGenerationPort, ImageToUiHandlerOptions } from "./options.ts";

type Run = ImageToUiGenerationPort["run"];

const page = (body: string) => `<!DOCTYPE html><html><head></head><body>${body}</body></html>`;
/**
 * Each call draws a new job id, so two orders never collide unless a test passes the same object
 * twice.
 */
const order = (change: Partial<ImageToUiGenerateRequest> = {}): ImageToUiGenerateRequest => ({
  jobId: randomUUID(),
  stack: "html_css",
  prompt: "A shop",
  inputMode: "text",
  inputIds: [],
  ...change,
});

/**
 * Passing undefined as run takes the default, which answers with the name of the variant. The
 * changes are spread last, so a test can replace any option, and an existing root carries the
 * state of earlier handlers over.
 */
function open(run: Run = async ({ variant = "one" }) => page(variant), change: Partial<ImageToUiHandlerOptions> = {}) {
  const root = change.root ?? createTestFolder();
  const lifetime = new AbortController();
  const state = { enabled: true };
  const task = { start: vi.fn(), update: vi.fn() };
  const terminal = vi.fn();
  const protect = vi.fn();
  const generation: ImageToUiGenerationPort = {
    run,
    propose: async () => ({ summary: "", proposedPrompt: "", preserved: [], conflicts: [] }),
    install: async () => true,
    capabilities: async () => ({ available: true }),
    configure: async () => false,
  };
  const handlers = createImageToUiHandlers({
    root,
    lifetime: lifetime.signal,
    isEnabled: () => state.enabled,
    pickImport: async () => null,
    pickExport: async () => null,
    confirmStoring: async () => false,
    confirmIncompleteExport: async () => false,
    protect,
    diagnostic() {},
    task,
    terminal,
    generation,
    ...change,
  });
  return { handlers, root, lifetime, state, task, terminal, protect };
}

/**
 * Throws with the code and message of a refused call, so a test fails with the reason instead of a
 * missing value.
 */
function valueIn<Value>(result: ImageToUiResult<Value>): Value {
  if (!result.ok) throw new Error(`${result.code}: ${result.message}`);
  return result.value;
}

/**
 * The body of every revision, in stored order; enough to tell the pages of a test apart.
 */
const bodies = ({ revisions }: ImageToUiDocument) => revisions.map(({ html }) => /<body>(.*)<\/body>/.exec(html)?.[1]);

test("a description becomes a project, which can be revised", async () => {
  const asked: ImageToUiRunRequest[] = [];
  const { handlers, root, task, terminal, protect } = open(async (request) => {
    asked.push(request);
    // Reporting the payment is what makes the handlers call protect, whose promise is awaited
    // below.
    request.onPaid?.();
    request.onModel?.({ id: "gemini-3.7-flash", label: "Gemini" });
    // The body is the number of the call, so the revisions show which run made them.
    return page(`${asked.length}`);
  });
  const first = order();
  const made = valueIn(await handlers.generate(first));
  // A quit would have been asked about until the page was stored.
  await protect.mock.calls[0]![0];
  expect(made.revisions[0]!.generation).toMatchObject({ prompt: "A shop", model: "gemini-3.7-flash" });
  const [revision] = made.revisions;
  const place = { documentId: made.id, parentRevisionId: revision!.id };
  const revised = valueIn(await handlers.generate(order({ ...place, prompt: "Darker" })));
  expect(bodies(revised)).toEqual(["1", "2"]);
  // The first run starts from nothing; the second is given the page of the parent revision.
  expect(asked.map(({ initialHtml }) => initialHtml)).toEqual([undefined, page("1")]);

  const status = { phase: "succeeded", documentId: made.id, revisionId: revision!.id, completedVariants: 1 };
  expect(valueIn(await handlers.generationStatus({ jobId: first.jobId }))).toMatchObject(status);
  expect(terminal.mock.calls[0]![0]).toMatchObject({ ...status, modelLabel: "Gemini" });
  // The task's last update carries the path of a file with the finished page, next to the status.
  const [, artifact] = task.update.mock.calls.find(([{ phase }]) => phase === "succeeded")!;
  expect(readFileSync(artifact, "utf8")).toBe(page("1"));
  // The working folder of a job is gone once the job has ended.
  expect(readdirSync(join(root, "jobs"))).toEqual([]);
  // A request that arrives twice is paid once.
  expect(await handlers.generate(first)).toMatchObject({ ok: false, code: "invalid_request" });
  expect(asked).toHaveLength(2);
});

test("a picture that was paid for is stored in the page, also when nobody could look at the page", async () => {
  // These bytes needn't decode as a picture; the test looks for them in base64 inside the stored
  // page.
  const bytes = Buffer.from("RIFF0000WEBP-picture");
  // A plain error means that the check itself couldn't run, which must not cost the user the page.
  // Further down, an ImageToUiError is a verdict on the page and does fail the job.
  const verifyAssets = vi.fn(async () => {
    throw new Error("No window could be opened.");
  });
  const { handlers } = open(
    async ({ workspace, onAsset }) => {
      const assetId = randomUUID();
      const relativePath = `assets/${assetId}.webp`;
      await mkdir(dirname(join(workspace, relativePath)), { recursive: true });
      await writeFile(join(workspace, relativePath), bytes);
      const sha256 = createHash("sha256").update(bytes).digest("hex");
      const kind = { role: "hero", mimeType: "image/webp", method: "image_generation", referenceUsed: false } as const;
      // The hash and size describe the file just written, and the path is the one the page refers
      // to.
      onAsset?.({ assetId, relativePath, sha256, sizeBytes: bytes.length, ...kind });
      return page(`<img src="${relativePath}">`);
    },
    { verifyAssets },
  );
  const { revisions } = valueIn(await handlers.generate(order({ assetBudget: 1 })));
  expect(revisions[0]!.html).toContain(bytes.toString("base64"));
  expect(revisions[0]!.generation?.assets).toHaveLength(1);

  verifyAssets.mockRejectedValue(new ImageToUiError("generation_failed"));
  expect(await handlers.generate(order({ assetBudget: 1 }))).toMatchObject({ code: "generation_failed" });
});

test("a page that finds no room on the disk is stored once the user has made some", async () => {
  const root = createTestFolder();
  const documents = join(root, "documents");
  const fillDisk = async () => {
    // With a file in place of the folder, every write below it fails, on each platform and without
    // really filling a disk. It happens inside the run, so the page is already made when storing
    // fails.
    rmSync(documents, { recursive: true });
    writeFileSync(documents, "");
    return page("Paid");
  };
  let asked = 0;
  // The first job asks twice: after the first yes the folder is still blocked, and before the
  // second yes it is restored, so the page is stored. The second job blocks it again, and the
  // third question is answered no, which gives storage_error.
  const confirmStoring = async () => {
    asked += 1;
    if (asked === 2) {
      rmSync(documents);
      mkdirSync(documents);
    }
    return asked <= 2;
  };
  const { handlers } = open(fillDisk, { root, confirmStoring });
  expect(bodies(valueIn(await handlers.generate(order())))).toEqual(["Paid"]);
  expect(await handlers.generate(order())).toMatchObject({ code: "storage_error" });
});

test("a paid picture that finds no room on the disk is stored once the user has made some", async () => {
  const root = createTestFolder();
  const inputs = join(root, "inputs");
  const data = (await drawPicture("shop", { width: 64, height: 64 }, "")).toString("base64");
  const images = {
    capabilities: async () => ({ available: true }),
    async generate() {
      // The inputs folder breaks during the order, after the storage check that precedes it has
      // passed.
      rmSync(inputs, { recursive: true });
      writeFileSync(inputs, "");
      return { data, mimeType: "image/png", name: "asset.png", sha256: "" } as const;
    },
  };
  // A single yes is enough here, as the folder is back before storing is tried again.
  const confirmStoring = async () => {
    rmSync(inputs);
    mkdirSync(inputs);
    return true;
  };
  const { handlers } = open(undefined, { root, images, confirmStoring });
  const { input } = valueIn(await handlers.generateAsset({ prompt: "A shop" }));
  // The file is named after the input's id, and its ending follows the picture's type.
  expect(existsSync(join(inputs, `${input.id}.png`))).toBe(true);
});

test("a paid picture arrives although its job was cancelled, and is there after a restart and further uploads", async () => {
  const data = (await drawPicture("A shop", { width: 8, height: 8 }, "1")).toString("base64");
  // Two gates fix the order of events: sent opens when the request has gone out, and drawn holds
  // the picture back until the job has been cancelled.
  const sent = Promise.withResolvers<void>();
  const drawn = Promise.withResolvers<void>();
  const images: ImageToUiHandlerOptions["images"] = {
    capabilities: async () => ({ available: true }),
    async generate({ signal, onRequestStarted }) {
      onRequestStarted?.();
      sent.resolve();
      await drawn.promise;
      // Would throw if the cancel still reached the request, so the test also proves that the
      // signal is cut off once sending has started.
      if (signal?.aborted) throw new ImageToUiError("cancelled");
      return { data, mimeType: "image/png", name: "asset.png", sha256: "" };
    },
  };
  const { handlers, root } = open(undefined, { images });
  expect(valueIn(await handlers.latestAsset())).toBeNull();
  const jobId = randomUUID();
  const ordered = handlers.generateAsset({ prompt: "A shop", jobId });
  await sent.promise;
  // Asked while the order is open and not awaited yet; it has to wait for the picture rather than
  // answer null.
  const found = handlers.latestAsset();
  await handlers.cancelGeneration({ jobId });
  // The job ends although drawn is still closed, so a cancel doesn't wait for the provider.
  expect(await ordered).toMatchObject({ code: "cancelled" });
  drawn.resolve();
  expect(valueIn(await found)).toMatchObject({ jobId, data });

  const next = open(undefined, { root }).handlers;
  const files = [{ name: "model.png", mimeType: "image/png", data }];
  // One round for each of the two characters. Two further uploads must not push the kept picture
  // out.
  for (const _ of "12") valueIn(await next.uploadInputs({ files }));
  expect(valueIn(await next.latestAsset())).toMatchObject({ jobId, data });
});

test("of two alternatives the first is kept when the second is refused or fails", async () => {
  const failures = ["cancelled", "provider_blocked"] as const;
  for (const code of failures) {
    const { handlers, terminal } = open(async ({ variant }) => {
      if (variant === "B") throw new ImageToUiError(code);
      return page("A");
    });
    const both = order({ variantCount: 2 });
    expect(bodies(valueIn(await handlers.generate(both)))).toEqual(["A"]);
    // A cancelled second variant makes the job read cancelled; a blocked one leaves it succeeded,
    // with the error code beside it. Either way 1 of 2 variants counts as completed.
    const ending = code === "cancelled" ? { phase: code } : { phase: "succeeded", errorCode: code };
    expect(terminal).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ ...ending, requestedVariants: 2, completedVariants: 1 }),
    );
  }
  // Without failures, both alternatives become revisions of the same document, in the order A, B.
  const { handlers } = open();
  expect(bodies(valueIn(await handlers.generate(order({ variantCount: 2 }))))).toEqual(["A", "B"]);
});

test("one job runs at a time, shows how far it is, and ends when it is cancelled or the plugin is disabled", async () => {
  const { handlers, state } = open(async ({ onStage }, signal, onProgress) => {
    onStage?.("code_generation");
    onProgress?.(0.5);
    // Holds the job open until its signal is aborted, so the calls below meet a running job.
    await new Promise((resolve) => signal.addEventListener("abort", resolve));
    throw new ImageToUiError("cancelled");
  });
  for (const end of [
    (jobId: string) => handlers.cancelGeneration({ jobId }),
    async () => {
      // No handler is called here: the running job has to notice by itself that the plugin is off.
      state.enabled = false;
    },
  ]) {
    const running = order();
    // Not awaited, so that the next two calls find the workspace occupied.
    const result = handlers.generate(running);
    expect(await handlers.generate(order())).toMatchObject({ ok: false, code: "busy" });
    expect(await handlers.uploadInputs({ files: [] })).toMatchObject({ code: "busy" });
    const live = { phase: "running", stage: "code_generation", progress: 0.5 };
    // The stage and progress come from the run, which may start a little later than the call,
    // hence the repeated look.
    await vi.waitFor(async () => expect(valueIn(await handlers.generationStatus())).toMatchObject(live));
    await end(running.jobId);
    expect(await result).toMatchObject({ ok: false, code: "cancelled" });
    state.enabled = true;
    expect(valueIn(await handlers.generationStatus(running))).toMatchObject({ phase: "cancelled" });
    // Cancelling a job that has already ended answers false and leaves its phase alone.
    expect(valueIn(await handlers.cancelGeneration(running))).toBe(false);
  }
});

test("a job that a quit has ended reads interrupted after the next start, and is told once", async () => {
  const { handlers, lifetime, root, terminal } = open(async (_, signal) => {
    await new Promise((resolve) => signal.addEventListener("abort", resolve));
    throw new ImageToUiError("cancelled");
  });
  const running = order();
  const result = handlers.generate(running);
  // Ends the lifetime of the handlers as a quit does, which differs from a cancel by the user: no
  // notice is given in this session.
  lifetime.abort();
  await result;
  expect(terminal).not.toHaveBeenCalled();

  // The second start finds the unfinished job in the same root and tells of it once, to both the
  // notices and the task.
  const next = open(undefined, { root });
  await vi.waitFor(() => expect(next.terminal).toHaveBeenCalledOnce());
  const status = { jobId: running.jobId, phase: "interrupted" };
  expect(next.terminal.mock.calls).toMatchObject([[status]]);
  expect(next.task.update.mock.calls).toMatchObject([[status]]);
  // By the third start the job is still known as interrupted, but it has been told already.
  const third = open(undefined, { root });
  expect(valueIn(await third.handlers.generationStatus())).toMatchObject(status);
  expect(third.terminal).not.toHaveBeenCalled();
});

// Each row changes an otherwise valid order. A document id without its parent revision is
// malformed, while a complete pair that names nothing is not found.
test.each([
  ["invalid_request", { jobId: "ABC" }],
  ["invalid_request", { prompt: " " }],
  ["invalid_request", { assetBudget: 6 }],
  ["invalid_request", { documentId: randomUUID() }],
  ["video_unavailable", { inputMode: "video" as const }],
  ["not_found", { documentId: randomUUID(), parentRevisionId: randomUUID() }],
  ["not_found", { inputMode: "image" as const, inputIds: [randomUUID()] }],
])("answers %s before anybody is asked or paid: %o", async (code, change) => {
  const run = vi.fn<Run>();
  const { handlers } = open(run);
  // The ending shows that the user gets a full sentence in the interface's language, not a bare
  // code.
  expect(await handlers.generate(order(change))).toMatchObject({
    ok: false,
    code,
    message: expect.stringMatching(/。$/),
  });
  expect(run).not.toHaveBeenCalled();
});

test("a page in GBK is imported as text that says it is UTF-8", async () => {
  const path = join(createTestFolder(), "page.html");
  // Latin-1 maps each byte to one character, so the GBK bytes pass through the string and reach
  // the file unchanged.
  const words = Buffer.from("c4e3bac3a3accac0bde7", "hex").toString("latin1");
  writeFileSync(path, page(words).replace("<head>", '<head><meta charset="gb2312">'), "latin1");
  const { handlers } = open(undefined, { pickImport: async () => path });
  const imported = valueIn(await handlers.importHtml())!;
  // The declared charset has to change along with the text; a leftover gb2312 would make a browser
  // misread the stored UTF-8.
  expect(imported.revisions[0]?.html).toBe(page("你好，世界").replace("<head>", '<head><meta charset="utf-8">'));
});
