/*
 * Runs the Python worker against a local gateway and checks both the page that comes back and what
 * the model was asked. A test queues replies with scriptReplies, and they are used up in order,
 * one for each model request; without a script the gateway answers by itself. jobOf fills in a
 * whole job, of which a test names only what matters to it, and run starts that job. The runtime
 * is written once for all tests, while gateways and workspaces are new for each.
 */
import { createHash, randomUUID } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { openHiddenPage } from "../../../../desktop/checkout/hidden-pages/hidden-page.ts";
import { refusal } from "../../../../dev/gateway/answer.ts";
import { connectModelServer } from "../../../../dev/gateway/model-server.ts";
import { pageModelOf } from "../../../../dev/gateway/practice-gateway.ts";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { writePracticeRuntime } from "../../../../dev/image-to-ui/practice-runtime.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { LIBRARY_FILES } from "../../../../shared/image-to-ui/library-files.ts";
import { loadImageLibrary } from "../../../core/image-library.ts";
import { startProgram } from "../../../core/programs/start-program.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import type { WorkerRun } from "../models/run-job.ts";
import { captureImageToUiPreview } from "../preview/capture.ts";
import { PreviewWindows } from "../preview/preview-windows.ts";
import { withoutTimeLimits } from "../preview/without-time-limits.fixture.ts";
import type { ImageToUiAssetHandler, ImageToUiEngineRequest } from "../run-request.ts";
import { checkImageToUiPython } from "./check.ts";
import { runImageToUiPython } from "./run-job.ts";
import { workerCommand } from "./worker-command.ts";

const workerPath = join(import.meta.dirname, "../../../../resources/image-to-ui-engine/image_to_ui_engine/worker.py");
const folder = mkdtempSync(join(tmpdir(), "corvanta-ui-runtime-"));
let pythonPath: string;
beforeAll(async () => {
  // Set here and read by jobOf, so a job can be built only inside a test, not while the file
  // loads.
  pythonPath = join((await writePracticeRuntime(folder)).runtimePath, "bin/python3");
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function openGateway(): Promise<StandInGateway> {
  const gateway = await startStandInGateway();
  // Closing is tied to the running test, so this has to be called from within one.
  onTestFinished(() => gateway.close());
  return gateway;
}

interface Job extends Partial<Omit<ImageToUiEngineRequest, "model">> {
  route?: ImageToUiEngineRequest["model"]["route"];
  sees?: boolean;
  id?: string;
}

function jobOf({ origin }: Pick<StandInGateway, "origin">, job: Job, options: Partial<WorkerRun> = {}): WorkerRun {
  // Only the plain chat route is taken not to read pictures, unless a test says otherwise through
  // sees. What is left in request is spread last below and so replaces the defaults.
  const { route = "openai-chat", sees = route !== "openai-chat", id = "gemini-3.7-flash", ...request } = job;
  return {
    pythonPath,
    workerPath,
    signal: new AbortController().signal,
    onDiagnostic() {},
    request: {
      jobId: randomUUID(),
      workspace: createTestFolder(),
      operation: "generate",
      prompt: "咖啡店点单页面，热门推荐，购物车",
      stack: "html_css",
      inputMode: "text",
      media: [],
      model: { id, route, sees, address: origin, apiKey: practiceKey },
      ...request,
    },
    ...options,
  };
}

const run = (...job: Parameters<typeof jobOf>) => runImageToUiPython(jobOf(...job));

async function picture(width: number, height: number, background: string, type: "png" | "webp" = "png") {
  const sharp = await loadImageLibrary();
  return sharp({ create: { width, height, channels: 3, background } })
    .toFormat(type)
    .toBuffer();
}

/** Makes each ordered picture as the host would. */
function pictureMaker(workspace: string, ordered: Parameters<ImageToUiAssetHandler>[0][]): ImageToUiAssetHandler {
  return async (asset) => {
    // Recorded before the picture is made, so a test can learn the id that the engine chose. The
    // write below needs an assets folder in the workspace, which nothing here creates.
    ordered.push(asset);
    const webp = await picture(320, 200, "#22aa66", "webp");
    const relativePath = `assets/${asset.assetId}.webp`;
    writeFileSync(join(workspace, relativePath), webp);
    // The hash and the size come from the very bytes that were written, so the description matches
    // the file.
    return {
      assetId: asset.assetId,
      role: "photo",
      mimeType: "image/webp",
      relativePath,
      sha256: createHash("sha256").update(webp).digest("hex"),
      sizeBytes: webp.length,
      method: "image_generation",
      referenceUsed: asset.referencePath !== undefined,
    };
  };
}

test("the engine passes its check", async () => {
  // No ffmpegPath is given, so video has to be false although the engine is available.
  const { video, available } = await checkImageToUiPython({ pythonPath, workerPath });
  expect({ video, available }).toEqual({ video: false, available: true });
});

test.each([
  ["openai-chat", "html_css", "gemini-3.7-flash"],
  ["openai-chat-vision", "react_tailwind", "gemini-3.7-flash"],
  ["openai-responses", "vue_tailwind", "gpt-6.1-sol"],
  ["gemini-native", "ionic_tailwind", "gemini-3.7-flash"],
] as const)("over %s a page for %s is written, with a picture in it", async (route, stack, id) => {
  const gateway = await openGateway();
  const workspace = createTestFolder();
  const isSeen = route !== "openai-chat";
  const path = join(workspace, "input-1.png");
  writeFileSync(path, await picture(1170, 2532, "#0f172a"));
  // Filled by pictureMaker while the job runs, so it can be read only after run has resolved.
  const ordered: Parameters<ImageToUiAssetHandler>[0][] = [];
  const job: Job = { route, stack, id, workspace, assetBudget: 2 };
  if (isSeen) Object.assign(job, { inputMode: "image", media: [{ path, mimeType: "image/png" }] });
  const html = await run(gateway, job, { assetRequest: pictureMaker(workspace, ordered) });

  const [asset] = ordered;
  expect(html).toContain(`assets/${asset?.assetId}.webp`);
  // On the routes that see, the order for a picture points back to the user's own picture; on the
  // text route there is none to point to.
  expect(asset?.referencePath !== undefined).toBe(isSeen);
  const known = Object.values(LIBRARY_FILES).map(({ address }) => address as string);
  // Collects each https address that the page loads; all of them have to be among the known
  // library files.
  const loaded = Array.from(html.matchAll(/(?:src|href)="(https:[^"]*)"/g), ([, address]) => address);
  expect(loaded.filter((address) => !known.includes(address!))).toEqual([]);
  const bodies = JSON.stringify(gateway.asked.map(({ body }) => body));
  expect(/image_url|inlineData/.test(bodies)).toBe(isSeen);
  // With a picture, the page must carry its plain colour, which the prompt doesn't name. Without
  // one, it must carry a phrase from the default prompt.
  expect(isSeen ? html.includes("#0f172a") : html.includes("热门推荐")).toBe(true);
});

test("a user's own model server writes the page too", async () => {
  const server = await openGateway();
  // Two gateways stand in a row: the first plays the user's server, and the second is connected to
  // it and is the one that the job talks to.
  const modelServer = connectModelServer(server.origin, practiceKey);
  const gateway = await startStandInGateway({ modelServer });
  onTestFinished(() => gateway.close());
  expect(pageModelOf([{ id: "qwen3-vl" }])).toBe("qwen3-vl");
  expect(await run(gateway, { id: pageModelOf(await modelServer.listModels()) })).toContain("热门推荐");
});

test("what a model gets wrong is put right without asking again", async () => {
  const gateway = await openGateway();
  const workspace = createTestFolder();
  const ordered: Parameters<ImageToUiAssetHandler>[0][] = [];
  const makePicture = pictureMaker(workspace, ordered);
  const assets = [{ role: "photo", description: "A cup" }];
  // The first reply is the plan that orders one picture. The page itself is scripted later, when
  // the picture's id is known.
  gateway.scriptReplies({ text: JSON.stringify({ assets }) });
  const html = await run(
    gateway,
    { workspace, stack: "vue_tailwind", assetBudget: 1 },
    {
      assetRequest(asset, signal) {
        const path = `assets/${asset.assetId}.webp`;
        // Queued before the picture is handed over, because the engine asks for the page after
        // that. The reply has text around the page, no doctype, another address for Vue, a foreign
        // script and a picture that was never ordered.
        gateway.scriptReplies({
          text: `Here it is:
\`\`\`html
<html><head><script src="https://unpkg.com/vue@3"></script><script src="https://example.org/spy.js"></script></head>
<body><div id="app"></div><script>Vue.createApp({ template: \`<img src="${path}"><img src="assets/other.webp">\` }).mount("#app")</script></body></html>
\`\`\``,
        });
        return makePicture(asset, signal);
      },
    },
  );
  const path = `assets/${ordered[0]?.assetId}.webp`;
  expect(html).toMatch(/^<!doctype html>.*<\/html>$/s);
  // The picture stands inside a template literal of the page's script, so its path is expected as
  // an expression there: for an id of x, the source reads ${"assets/x.webp"} between the quotes of
  // src.
  expect(html).toContain(`<img src="\${"${path}"}">`);
  expect(html).toContain(`<script src="${LIBRARY_FILES.vue.address}"></script>`);
  expect(html).toContain(LIBRARY_FILES.tailwind.address);
  expect(html).not.toMatch(/unpkg|example\.org|assets\/other/);
});

test("a long answer that breaks off is continued, and a short one ends the job", async () => {
  const gateway = await openGateway();
  // 27 characters of opening and 300 paragraphs of 11 make 3,327, against the 15 of the short
  // answer below.
  const start = `<!doctype html><html><body>${"<p>Text</p>".repeat(300)}`;
  gateway.scriptReplies({ text: [start], unfinished: true }, { text: "<p>End</p></body></html>" });
  expect(await run(gateway, {})).toBe(`${start}<p>End</p></body></html>`);
  gateway.scriptReplies({ text: ["<!doctype html>"], unfinished: true });
  await expect(run(gateway, {})).rejects.toMatchObject({ code: "provider_interrupted" });
});

test("a long answer outlives a continuation that breaks off early, and is finished by the next try", async () => {
  const gateway = await openGateway();
  const start = `<!doctype html><html><body>${"<p>Text</p>".repeat(300)}`;
  const end = "<p>End</p></body></html>";
  const cut = { text: [start], unfinished: true };
  // The piece that breaks off after "<p>" isn't lost: the third reply goes on from it with
  // "More</p>", and the page holds both.
  gateway.scriptReplies(cut, { text: ["<p>"], unfinished: true }, { text: `More</p>${end}` });
  expect(await run(gateway, {})).toBe(`${start}<p>More</p>${end}`);

  const keptFolder = createTestFolder();
  // The page breaks off and its continuation is refused, so this job fails with only the beginning
  // written.
  gateway.scriptReplies(cut, refusal(402, "payment_required", "No credit"));
  await expect(run(gateway, { keptFolder })).rejects.toMatchObject({ code: "provider_unpaid" });
  // Only the end is scripted for the second job. It has a workspace and job id of its own, so the
  // beginning can have come only from the kept folder.
  gateway.scriptReplies({ text: end });
  expect(await run(gateway, { keptFolder })).toBe(start + end);
});

test("a page that is cancelled while it is reviewed is kept as it was written", async () => {
  const gateway = await openGateway();
  // Never resolved, so the review stays open until the test cancels it.
  const { promise: forever } = Promise.withResolvers<void>();
  const written = "<!doctype html><html><head></head><body>Potions</body></html>";
  gateway.scriptReplies({ text: written }, { text: "Never", heldUntil: forever });
  const data = (await picture(390, 844, "teal")).toString("base64");
  const controller = new AbortController();
  const running = run(
    gateway,
    { route: "openai-chat-vision" },
    { signal: controller.signal, capturePreview: async () => [{ width: 390, height: 844, data }] },
  );
  // The first request wrote the page and the second reviews it. Cancelling before the second would
  // end the job with no page to keep.
  await eventually(() => expect(gateway.modelRequests).toHaveLength(2));
  controller.abort();
  expect(await running).toBe(written);
});

test("an edit whose lines occur twice changes neither place", async () => {
  const gateway = await openGateway();
  const pageOf = (...prices: number[]) =>
    `<!doctype html><html><body>${prices.map((price) => `<b>${price}</b>`).join("")}</body></html>`;
  const edit = "<<<<<<< SEARCH\n<b>5</b>\n=======\n<b>6</b>\n>>>>>>> REPLACE";
  // The searched line fits both prices, so the edit is ambiguous and isn't applied. The engine
  // asks again, and the second reply is a whole page.
  gateway.scriptReplies({ text: edit }, { text: pageOf(5, 6) });
  expect(await run(gateway, { initialHtml: pageOf(5, 5), prompt: "The second costs 6" })).toBe(pageOf(5, 6));
  // Here the two places overlap: in three equal prices, the searched pair fits at the first and at
  // the second. A count that skips past each match would find only one.
  gateway.scriptReplies({ text: edit.replace("<b>5</b>", "<b>5</b><b>5</b>") }, { text: pageOf(5, 6) });
  expect(await run(gateway, { initialHtml: pageOf(5, 5, 5), prompt: "Two prices" })).toBe(pageOf(5, 6));
});

// The refusal for a wrong key repeats the key in its message, which gives the check of the
// diagnostics something to find.
test.each([
  ["provider_invalid", refusal(404, "model_not_found", "Unknown")],
  ["provider_cooldown", refusal(429, "model_cooldown", "Later")],
  ["provider_blocked", refusal(400, "content_filter", "No")],
  ["provider_unauthorized", refusal(401, "invalid_api_key", practiceKey)],
  ["provider_unpaid", refusal(402, "payment_required", "No credit")],
])("the gateway's refusal becomes %s", async (code, answer) => {
  const gateway = await openGateway();
  gateway.scriptReplies(answer);
  const records: object[] = [];
  const failing = run(gateway, {}, { onDiagnostic: (record) => void records.push(record) });
  await expect(failing).rejects.toMatchObject({ code });
  expect(JSON.stringify(records)).not.toContain(practiceKey);
});

test("a refusal without a code of its own is told in the service's words, without the key", async () => {
  const gateway = await openGateway();
  // This code has no counterpart among the engine's own, so the job fails with the general one and
  // passes on the message.
  gateway.scriptReplies(refusal(400, "invalid_request_error", `No image input for ${practiceKey}.`));
  const reason = "No image input for [redacted].";
  await expect(run(gateway, {})).rejects.toMatchObject({ code: "generation_failed", reason });
});

test("a page that stays blank is mended, since the model is told why", { timeout: 240_000 }, async () => {
  withoutTimeLimits();
  const gateway = await openGateway();
  const root = createTestFolder();
  // An undeclared name such as drinks throws before anything is appended, so the page stays blank.
  // Quoted text, as in 'Tea', is shown.
  const pageOf = (text: string) =>
    `<!doctype html><html><body><script>document.body.append(${text})</script></body></html>`;
  // The searched line is indented by two spaces and the page's isn't, so the edit fits only if
  // indentation is overlooked.
  const edit = "<<<<<<< SEARCH\n  document.body.append(drinks)\n=======\ndocument.body.append('Tea')\n>>>>>>> REPLACE";
  gateway.scriptReplies({ text: pageOf("drinks") }, { text: edit });
  const windows = new PreviewWindows({ open: openHiddenPage }, root);
  const capturePreview: WorkerRun["capturePreview"] = (path, signal) => captureImageToUiPreview(windows, path, signal);
  expect(await run(gateway, { workspace: root }, { capturePreview })).toBe(pageOf("'Tea'"));
  // The second request is the repair, and it has to carry the error that the preview met.
  expect(JSON.stringify(gateway.modelRequests[1])).toContain("ReferenceError: drinks is not defined");
});

test.each([
  ["a refusal", refusal(400, "content_filter", "No")],
  ["a page of the proxy", { status: 200, headers: { "content-type": "text/html" }, body: "<html>Sign in</html>" }],
])("a written page outlives %s where its repair was expected", async (_, answer) => {
  const gateway = await openGateway();
  // "assets/liabilities" looks like the path of a picture but is plain text, and must come back
  // unchanged.
  const written = "<!doctype html><html><body><p>Assets (assets/liabilities)</p></body></html>";
  gateway.scriptReplies({ text: written }, answer);
  const data = (await picture(1366, 900, "#ffffff")).toString("base64");
  const capturePreview = async () => [{ width: 1366, height: 900, data }];
  expect(await run(gateway, { route: "openai-chat-vision" }, { capturePreview })).toBe(written);
  // One request for the page and one for the repair: the failed repair isn't tried again.
  expect(gateway.modelRequests).toHaveLength(2);
});

test("the part that the user has marked is shown to the model, if it reads pictures", {
  timeout: 240_000,
}, async () => {
  withoutTimeLimits();
  const gateway = await openGateway();
  const root = createTestFolder();
  const windows = new PreviewWindows({ open: openHiddenPage }, root);
  const selection = {
    documentId: randomUUID(),
    revisionId: randomUUID(),
    contentHash: "",
    viewport: { width: 390, height: 844 },
    rect: { x: 100, y: 100, width: 50, height: 50 },
  };
  const edit = "<<<<<<< SEARCH\n<h1>Old</h1>\n=======\n<h1>New</h1>\n>>>>>>> REPLACE";
  // The first reply refuses pictures, so the engine has to ask again without one, and the edit
  // answers that second request.
  gateway.scriptReplies(refusal(400, "invalid_request", "No pictures"), { text: edit });
  const initialHtml = "<!doctype html><html><body><h1>Old</h1></body></html>";
  const html = await run(
    gateway,
    { workspace: root, sees: true, initialHtml, selection },
    { capturePreview: (path, signal) => captureImageToUiPreview(windows, path, signal) },
  );
  expect(html).toContain("<h1>New</h1>");
  // The gateway records other requests too; those to the model are the POSTs.
  const [asked, askedAgain] = gateway.asked
    .filter(({ method }) => method === "POST")
    .map(({ body }) => JSON.stringify(body));
  const [, shown] = /data:image\/png;base64,([^"]+)/.exec(asked!)!;
  expect(askedAgain).not.toContain("data:image");
  const sharp = await loadImageLibrary();
  // The marked part begins at x 100 and spans y 100 to 150. The pixel at 98, 120 is therefore just
  // outside its left edge, where the magenta outline is expected.
  const frame = sharp(Buffer.from(shown!, "base64")).extract({ left: 98, top: 120, width: 1, height: 1 });
  expect([...(await frame.removeAlpha().raw().toBuffer())]).toEqual([255, 0, 255]);
});

test("a page whose libraries can't be reached doesn't get its pictures twice", { timeout: 240_000 }, async () => {
  withoutTimeLimits();
  const gateway = await openGateway();
  const workspace = createTestFolder();
  const ordered: Parameters<ImageToUiAssetHandler>[0][] = [];
  // Refuses every request of the preview page, so the libraries can't load and the preview can't
  // show the page as meant.
  const open: typeof openHiddenPage = (options) => openHiddenPage({ ...options, allowsRequest: () => false });
  const windows = new PreviewWindows({ open }, workspace);
  const html = await run(
    gateway,
    { workspace, stack: "react_tailwind", assetBudget: 1 },
    {
      assetRequest: pictureMaker(workspace, ordered),
      capturePreview: (path, signal) => captureImageToUiPreview(windows, path, signal),
    },
  );
  // Splitting at one occurrence gives two parts, so a length of 2 means that the picture is in the
  // page exactly once.
  expect(html.split(`assets/${ordered[0]?.assetId}`)).toHaveLength(2);
});

test("a change keeps the pictures of the page, without sending them", async () => {
  const gateway = await openGateway();
  // 8,000 characters of picture data, made of one repeated group so that any longer piece of it is
  // easy to find in what was sent.
  const address = `data:image/webp;base64,${"QUJD".repeat(2_000)}`;
  const initialHtml = `<!doctype html><html><head><script src="https://example.org/own.js"></script></head><body><img src="${address}"><h1>Old</h1></body></html>`;
  gateway.scriptReplies({ text: "<<<<<<< SEARCH\n<h1>Old</h1>\n=======\n<h1>New</h1>\n>>>>>>> REPLACE" });
  // All but the title is the same, including the script from another address: what the user's page
  // already had isn't removed by an edit.
  expect(await run(gateway, { initialHtml, prompt: "New title" })).toBe(initialHtml.replace("Old", "New"));
  // In this text a line break within a request shows as a backslash and an n, which is why the
  // last check is written with them.
  const asked = JSON.stringify(gateway.asked);
  expect(asked).not.toContain("QUJDQUJD");
  // The form in which the model is told to answer is the one that is read.
  expect(asked).toContain("\\n>>>>>>> REPLACE\\n");
});

test("the requirements are revised", async () => {
  const gateway = await openGateway();
  const job: Job = { operation: "revise-prompt", prompt: "A page for a café", instruction: "With a map" };
  // This operation returns JSON text instead of a page, so it is parsed before it is compared.
  expect(JSON.parse(await run(gateway, job))).toMatchObject({
    proposedPrompt: "A page for a café\nWith a map",
    conflicts: [],
  });
});

test("the key is in no argument and no environment, and a worker without its host ends", async () => {
  const gateway = await openGateway();
  const { promise: forever } = Promise.withResolvers<void>();
  gateway.scriptReplies({ text: "Never", heldUntil: forever });
  const job = jobOf(gateway, {});
  // The worker is started directly, so the test plays the host and can look at the process while
  // it runs.
  const { executable, args, env } = workerCommand(job);
  const worker = startProgram(executable, args, { env, stdin: "pipe" });
  onTestFinished(worker.kill);
  // The request, key included, goes in as one line of JSON on standard input. The pipe stays open,
  // as its end is the sign that the host is gone.
  worker.child.stdin?.write(`${JSON.stringify({ ...job.request, assetEnabled: false, libraries: {} })}\n`);
  // Once the model has been asked, the worker has surely read the key, and the held reply keeps it
  // running for the checks.
  await eventually(() => expect(gateway.modelRequests).toHaveLength(1));
  if (process.platform === "linux") {
    const about = ["cmdline", "environ"].map((file) => readFileSync(`/proc/${worker.child.pid}/${file}`, "utf8"));
    // Shows that the right process was read; without this, the missing key would prove nothing.
    expect(about.join()).toContain("worker.py");
    expect(about.join()).not.toContain(practiceKey);
  }
  // The request hasn't been left behind as a file either.
  expect(readdirSync(job.request.workspace)).toEqual([]);
  // As when the host is killed.
  worker.child.stdin?.destroy();
  // Nothing is asserted: a worker that kept running would let the test run into its time limit.
  await worker.closed;
});
