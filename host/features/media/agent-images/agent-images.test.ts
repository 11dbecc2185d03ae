/*
 * Runs image generation in a chat from the model's `image_gen` calls through the user's approval
 * to the stored pictures, the gallery and what the model is told next. Most tests script the
 * gateway with `startDrawing`, ask until an approval waits, decide on it, and compare the orders
 * that reached the gateway with the gallery items. Held answers, a refused disk write or a restart
 * place a failure at a chosen moment. Counting orders matters throughout, because each may be
 * charged. The panel tests call `runFigmaImageGen` or `runSpriteAnimate` directly, with no
 * approval in between.
 */
import { readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { type Answer, json, refusal } from "../../../../dev/gateway/answer.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { onePixel, startScriptedHost } from "../../../agent/turn/scripted-host.fixture.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { galleryItemsOf } from "../gateway/gallery-session.ts";

const GENERATIONS = "/v1/images/generations";
const EDITS = "/v1/images/edits";
/**
 * The bytes come inline as base64, so a stored file can be compared with `onePixel`.
 */
const picture = json({ data: [{ b64_json: onePixel.toString("base64") }] });
/**
 * Builds one model reply with a call for each input, so two inputs make a batch and not two turns.
 */
const drawing = (...inputs: Record<string, unknown>[]) => ({
  toolCalls: inputs.map((input) => ({ name: "image_gen", input })),
});

/**
 * Scripts the same answers for both endpoints, so a test need not say whether its picture is a new
 * one or an edit. The text file `cat.png` occupies a name that a picture might want. The helpers
 * are functions that read the thread at each call, so they show its state at that moment.
 */
async function startDrawing(...answers: Answer[]) {
  const thread = await startScriptedHost({ files: { "hero.png": onePixel, "generated_images/cat.png": "mine" } });
  for (const path of [GENERATIONS, EDITS]) thread.gateway.scriptAnswers(path, ...answers);
  return Object.assign(thread, {
    items: () => galleryItemsOf(thread.session(), "image"),
    // Counts new pictures alone: a request to the edits endpoint doesn't appear here.
    orders: () =>
      thread.gateway.asked
        .filter(({ path }) => path === GENERATIONS)
        .map(({ body }) => body as { prompt: string; size: string }),
    // Needs a waiting approval, and throws without one. The promise is handed back, so a test can
    // act while the order is under way.
    confirm: (editedText?: string) =>
      thread.host.resolveApproval({
        sessionId: thread.sessionId,
        approvalId: thread.approval()!.id,
        decision: "approve",
        editedText,
      }),
  });
}

/** Returns the function that makes room again. */
function fillDisk(host: CorvantaBackendHost): () => void {
  const full = Object.assign(new Error("no space"), { code: "ENOSPC" });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Both ways of saving must fail, the direct one by throwing and the other by rejecting, or the
  // state could still reach the disk. Other file writes, such as those of pictures, are not
  // touched.
  const writes = [
    vi.spyOn(host.workbenchStateWriter, "write").mockImplementation(() => {
      throw full;
    }),
    vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValue(full),
  ];
  // Restores the two writers; `console.warn` stays silenced.
  return () => {
    for (const write of writes) write.mockRestore();
  };
}

test("a batch is drawn as the user edited it, one failure spares the rest, and the next prompt knows of both", async () => {
  const thread = await startDrawing(refusal(400, "content_policy_violation", "Not allowed"), picture);
  // Of three calls two remain, because the prompt of one space is dropped. "Moon" has no size of
  // its own and gets 1536x864.
  await thread.ask(
    "Draw",
    drawing({ prompt: "Sun", size: "1024x1024" }, { prompt: " " }, { prompt: "Moon", filename: "../a\0:moon" }),
  );
  expect(thread.approval()).toMatchObject({
    title: "确认 2 张生图提示词",
    detail: expect.stringContaining("模型 gpt-image-2，尺寸 1024x1024 / 1536x864"),
    editableText: "# 1\nSun\n\n---\n\n# 2\nMoon",
  });
  // Nothing may be ordered before the user confirms.
  expect(thread.orders()).toEqual([]);

  // The headings and the separator stay as offered and the second text alone changes, so the
  // second order goes out as "Red moon".
  await thread.confirm("# 1\nSun\n\n---\n\n# 2\nRed moon");
  expect(thread.orders()).toMatchObject([
    { prompt: "Sun", size: "1024x1024" },
    { prompt: "Red moon", size: "1536x864" },
  ]);
  const [sun, moon] = thread.items();
  expect(sun).toMatchObject({ status: "failed", error: expect.stringContaining("Not allowed") });
  // The number is the place in the confirmed batch, so the blank call has not used one up. In
  // "../a\0:moon" the slash becomes an underscore, and the null character and the colon together
  // leave one, which gives ".._a_moon" and keeps the file inside the batch folder.
  expect(moon!.path).toMatch(/generated_images\/image-batch-\d+\/02-\.\._a_moon\.png$/);
  expect(readFileSync(moon!.path)).toEqual(onePixel);
  // One failed picture marks the whole turn as failed, though the other one arrived.
  expect(thread.statuses()).toEqual(["failed"]);

  await thread.ask("And now?", { text: "Done." });
  expect(JSON.stringify(thread.requests().at(-1)?.turns)).toMatch(/Not allowed.*_a_moon\.png/);
});

test("after the picture the model goes on with the rest of the request, which came in the same reply", async () => {
  const thread = await startDrawing(picture);
  const readme = { name: "write_file", input: { path: "README.md", content: "![](generated_images/logo.png)" } };
  // The write comes beside the drawing here, and the model's next scripted reply asks for it
  // again. It is that second call which gets its approval below.
  const both = { toolCalls: [...drawing({ prompt: "A logo", filename: "logo" }).toolCalls, readme] };
  await thread.ask(
    "Draw a logo, then write README.md with it on top",
    both,
    { toolCalls: [readme] },
    { text: "Done." },
  );
  await thread.decide("approve");
  const told = JSON.stringify(thread.requests().at(-1)?.turns);
  expect(told).toMatch(/saved as [^"]*logo\.png.*Go on with the rest of the user's request/);
  expect(told).not.toContain("was interrupted");
  // Approving the picture doesn't cover the write, which waits for a decision of its own.
  expect(thread.approval()?.title).toBe("Write file");
  await thread.decide("approve");
  expect(readFileSync(join(thread.workspace, "README.md"), "utf8")).toContain("logo.png");
  // A single status shows that the picture, the write and the answer all belonged to one turn.
  expect([thread.answer(), thread.orders().length, ...thread.statuses()]).toEqual(["Done.", 1, "completed"]);
});

test("of a blank call and another, that one is asked for, and its picture replaces no file", async () => {
  const thread = await startDrawing(picture);
  await thread.ask("Draw", drawing({ prompt: "" }, { prompt: "A cat", filename: "cat" }));
  // With one prompt left, the text to edit has neither a heading nor a separator.
  expect(thread.approval()).toMatchObject({ title: "确认生图提示词", editableText: "A cat" });
  await thread.decide("approve");
  // The name "cat.png" is taken from the start, so the new picture becomes "cat-1.png".
  expect(readdirSync(join(thread.workspace, "generated_images")).sort()).toEqual(["cat-1.png", "cat.png"]);
  expect(thread.statuses()).toEqual(["completed"]);
});

test.each([
  ["an answer leaves them", { text: "It is a tabby." }, "A cat"],
  ["new prompts replace them", drawing({ prompt: "A dog" }), "A dog"],
])("when the user writes about the prompts, %s", async (_, reply, prompt) => {
  const thread = await startDrawing(picture);
  const { host, sessionId, gateway } = thread;
  await thread.ask("Draw", drawing({ prompt: "A cat" }));
  const { id: approvalId, ownershipRevision } = thread.approval()!;
  gateway.scriptReplies(reply);
  // Ties the message to the waiting approval and its revision, which is how it counts as being
  // about the prompts.
  const contentReview = { approvalId, revision: ownershipRevision ?? 0, text: "A cat" };
  await host.enqueuePrompt({ sessionId, mutationId: "about", prompt: "Hm", attachments: [], contentReview });
  await thread.rested();
  await thread.decide("approve");
  expect(thread.orders()).toMatchObject([{ prompt }]);
  // The message was a turn too, hence two statuses, and no approval or review is left open.
  expect([thread.approval(), thread.session().contentReview, ...thread.statuses()]).toEqual([
    null,
    null,
    "completed",
    "completed",
  ]);
});

/** Asks for something with "hero.png" attached. */
async function askAbout(thread: Awaited<ReturnType<typeof startDrawing>>, prompt: string): Promise<string> {
  const path = join(thread.workspace, "hero.png");
  const file = { id: "hero", name: "hero.png", path, kind: "image", source: "picker", mimeType: "image/png", size: 1 };
  const attachments = [file as PromptAttachmentSnapshot];
  // Sent through the queue because the prompt carries an attachment. Waiting for the thread to
  // rest lets a caller look at the approval straight away.
  await thread.host.enqueuePrompt({ sessionId: thread.sessionId, mutationId: "edit", prompt, attachments });
  await thread.rested();
  return path;
}

test("a change of an attached picture is one edit of it, however many calls the model makes", async () => {
  const thread = await startDrawing(picture);
  // Two calls in one reply end as one edit of the attached picture, so one gallery item is
  // expected below.
  thread.gateway.scriptReplies(drawing({ prompt: "Blue sky" }, { prompt: "Red sky" }));
  const path = await askAbout(thread, "把这张图片的背景改成蓝色");
  expect(thread.approval()).toMatchObject({
    title: "确认改图提示词",
    imageGen: { size: "1024x1024", sourceImagePath: path },
  });
  // What the turn does next still is about that picture.
  thread.gateway.scriptReplies(drawing({ prompt: "Green sky" }), { text: "Both are there." });
  await thread.decide("approve");
  // No orders but one finished item: the request went to the edits endpoint.
  expect([thread.orders(), thread.items()]).toMatchObject([[], [{ status: "completed" }]]);
  expect(thread.approval()?.imageGen).toMatchObject({ sourceImagePath: path });
});

// The words and the flag are set against each other: the Chinese prompt speaks of changing this
// picture, but `edit: false` still makes it a new one.
test.each([
  ["Bitte den Hintergrund weiß machen", true, "edit"],
  ["把这张图片的背景改成蓝色，画一张类似的新图", false, "generate"],
])("whether the attached picture is edited is what the model says: %s", async (prompt, edit, mode) => {
  const thread = await startDrawing(picture);
  thread.gateway.scriptReplies(drawing({ prompt: "A white background", edit }));
  await askAbout(thread, prompt);
  expect(thread.approval()?.imageGen).toMatchObject({ mode });
});

test("a later wish changes the chat's newest picture, and where there is none, nothing is ordered", async () => {
  const thread = await startDrawing(picture);
  const edit = drawing({ prompt: "Brighter", edit: true });
  // The workspace holds image files already, but they are not pictures of this chat, so the edit
  // has no source and the model gets to ask.
  await thread.ask("Noch etwas heller", edit, { text: "Which one?" });
  expect([thread.approval(), thread.answer()]).toEqual([null, "Which one?"]);
  thread.gateway.scriptReplies({ text: "Where to?" });
  // This turn orders nothing. The attachment must be remembered for the next prompt, which comes
  // without one.
  const path = await askAbout(thread, "Unser Name soll auf das Foto");
  await thread.ask("Oben rechts", edit);
  expect(thread.approval()).toMatchObject({
    detail: expect.stringContaining("hero.png"),
    imageGen: { sourceImagePath: path },
  });
  await thread.confirm();
  // After the confirmed edit its result is the newest picture, and it takes the place of the
  // attachment as source.
  await thread.ask("Noch etwas heller", edit);
  expect(thread.approval()?.imageGen).toMatchObject({ sourceImagePath: thread.items().at(-1)!.path });
});

test("a picture that the resumed turn no longer speaks of isn't called missing", async () => {
  const thread = await startDrawing(picture);
  await thread.ask("/imagegen a cat", drawing({ prompt: "A cat" }));
  const look = { toolCalls: [{ name: "glob_search", input: { pattern: "*" } }] };
  // The search gives the turn a step after the picture, and the refusal then pauses it, so the
  // resumed turn starts with the picture already delivered.
  thread.gateway.scriptReplies(look, refusal(400, "down", "Down."));
  await thread.decide("approve");
  expect(thread.statuses()).toEqual(["paused"]);
  thread.gateway.scriptReplies({ text: "There it is." });
  await thread.resume();
  expect([thread.answer(), ...thread.statuses()]).toEqual(["There it is.", "completed"]);
});

test("a refusal orders nothing, and the next prompt knows of it", async () => {
  const thread = await startDrawing();
  await thread.ask("Draw", drawing({ prompt: "A cat" }));
  await thread.decide("reject");
  await thread.ask("Well?", { text: "Nothing." });
  // The model has to be told, or it could speak of a picture that doesn't exist.
  expect(JSON.stringify(thread.requests().at(-1)?.turns)).toContain("No image was generated");
  expect(thread.orders()).toEqual([]);
});

test("after a stop nothing more is submitted, and the picture that was under way still arrives", async () => {
  const provider = Promise.withResolvers<void>();
  const thread = await startDrawing({ ...picture, heldUntil: provider.promise });
  await thread.ask("Draw", drawing({ prompt: "Sun" }, { prompt: "Moon" }));
  // Not awaited yet, because the gateway holds back the first picture and the stop has to fall in
  // that time.
  const confirmed = thread.confirm();
  await eventually(() => expect(thread.orders()).toHaveLength(1));
  await thread.host.pauseSession(thread.sessionId);
  await confirmed;
  // The stop settles the confirmation without waiting for the provider: "Sun" is still being made,
  // and "Moon" fails without having been submitted.
  expect(thread.items().map(({ status }) => status)).toEqual(["generating", "failed"]);
  provider.resolve();
  await eventually(() => expect(thread.items()[0]?.status).toBe("completed"));
  await thread.resume();
  // Resuming must not submit "Moon" after all.
  expect(thread.orders()).toHaveLength(1);
  await thread.ask("Thanks", { text: "Welcome." });
  expect(thread.answer()).toBe("Welcome.");
});

// The wording on charges depends on the failure: a 429 usually costs nothing, while after a server
// error, a cut connection or an unusable body the picture may have been charged. For the proxy's
// page the pattern allows no "<" between the 502 and the end, so the page's markup can't be in the
// message.
test.each<[string, Answer, RegExp]>([
  ["429", refusal(429, "rate_limited", "slow down"), /过于频繁.*通常不会扣费/],
  ["500", refusal(500, "oops", "oops"), /服务出错.*可能已经扣费/],
  [
    "a proxy's page",
    { status: 502, body: [`<html><h1>Bad Gateway</h1>${"nginx ".repeat(400)}</html>`] },
    /服务出错.*502[^<]*）$/,
  ],
  ["a cut connection", { status: 200, cut: true }, /连接中断.*可能已经扣费/],
  ["a cut body", { status: 200, body: ['{"data":'], cut: true }, /没有完整的图片.*可能已经扣费/],
  [
    "half a picture",
    json({ data: [{ b64_json: onePixel.subarray(0, 40).toString("base64") }] }),
    /没有完整的图片.*可能已经扣费/,
  ],
])("after %s the conversation says what happened and whether it was charged", async (_, answer, text) => {
  const thread = await startDrawing(answer);
  await thread.ask("Draw", drawing({ prompt: "Sun" }));
  await thread.decide("approve");
  expect(thread.session().messages.at(-1)?.content).toMatch(text);
  // A failed order isn't repeated by itself, as that could be charged twice.
  expect(thread.orders()).toHaveLength(1);
});

/** Confirms two prompts, and lets the first picture arrive only after `meanwhile`. */
async function drawTwo(meanwhile: (thread: Awaited<ReturnType<typeof startDrawing>>) => unknown) {
  const provider = Promise.withResolvers<void>();
  const thread = await startDrawing({ ...picture, heldUntil: provider.promise }, picture);
  await thread.ask("Draw", drawing({ prompt: "Sun" }, { prompt: "Moon" }));
  const confirmed = thread.confirm();
  // Makes sure that `meanwhile` runs after the first order went out and before the second one
  // could.
  await eventually(() => expect(thread.orders()).toHaveLength(1));
  await meanwhile(thread);
  provider.resolve();
  await confirmed;
  return thread;
}

test("a paid picture that the disk refuses is stored when it can be, and the next one isn't paid for", async () => {
  const { host, workspace, items, orders } = await drawTwo(({ workspace }) => {
    // A plain file in place of the folder makes storing the picture fail, although it has been
    // paid for.
    rmSync(join(workspace, "generated_images"), { recursive: true });
    writeFileSync(join(workspace, "generated_images"), "in the way");
  });
  expect(items().map(({ error }) => error)).toEqual([
    expect.stringMatching(/已生成并扣费.*自动保存/),
    expect.stringContaining("未扣费"),
  ]);
  // The unsaved picture counts as running work until it is on the disk. Once the obstacle is gone
  // it is stored without another order.
  expect(host.paidWork.isRunning).toBe(true);
  rmSync(join(workspace, "generated_images"));
  await eventually(() => expect(host.paidWork.isRunning).toBe(false));
  expect(readFileSync(items()[0]!.path)).toEqual(onePixel);
  expect(orders()).toHaveLength(1);
});

test("the rest of a batch is not charged to another account", async () => {
  // The key changes while "Sun" is under way. That picture is still delivered, but "Moon" was
  // confirmed under the old account and is refused before it costs anything.
  const { items, orders } = await drawTwo(({ host }) => host.velmoraCredentials.replace("sk-another", "production"));
  expect(items()).toMatchObject([{ status: "completed" }, { error: expect.stringMatching(/账号已更换.*未扣费/) }]);
  expect(orders()).toHaveLength(1);
});

test("an output folder that is a link out of the workspace gets no picture, and none is paid for", {
  tags: "posix",
}, async () => {
  const thread = await startDrawing(picture);
  const outside = createTestFolder();
  // The folder already exists with a file in it, and a link can't be created over it.
  rmSync(join(thread.workspace, "generated_images"), { recursive: true });
  symlinkSync(outside, join(thread.workspace, "generated_images"));
  await thread.ask("Draw", drawing({ prompt: "Sun" }, { prompt: "Moon" }));
  await thread.decide("approve");
  expect(thread.items()[0]?.error).toMatch(/工作区之外.*未扣费/);
  expect([...readdirSync(outside), ...thread.orders()]).toEqual([]);
});

test.each(["a crash", "a crash that damaged the workbench"])(
  "after %s no picture stays in work, none is ordered again, and the model knows",
  async (crash) => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    // This promise never settles, so the first order is certain to be under way when the restart
    // comes.
    const thread = await startDrawing({ ...picture, heldUntil: new Promise(() => {}) });
    await thread.ask("Draw", drawing({ prompt: "Sun" }, { prompt: "Moon" }));
    // The confirmation may be cut off by the restart, and a rejection that nobody handles would
    // fail the run.
    thread.confirm().catch(() => {});
    await eventually(() => expect(thread.orders()).toHaveLength(1));
    // A lone brace is not valid JSON, so in this case what became of the pictures can't be read
    // back from the workbench file.
    if (crash !== "a crash") writeFileSync(thread.host.storageFile, "{");
    await thread.restart();
    await eventually(() => expect(thread.items().map(({ status }) => status)).toEqual(["failed", "failed"]));
    // "Sun" had been sent and may have been charged; "Moon" was still waiting its turn and was not
    // submitted.
    expect(thread.items().map(({ error }) => error)).toEqual([
      expect.stringContaining("可能已经扣费"),
      expect.stringContaining("没有提交"),
    ]);
    expect(JSON.stringify(thread.session().messages)).not.toContain("正在生成");
    // Neither the card nor a resume may offer the confirmed prompts again.
    await thread.resume();
    expect(thread.approval() ?? thread.session().contentReview ?? null).toBeNull();
    expect(thread.orders()).toHaveLength(1);
    await thread.ask("Well?", { text: "One may have been charged." });
    // Every piece after the first follows one occurrence of the marker, so a list of one proves
    // that the model was told exactly once.
    const told = JSON.stringify(thread.requests().at(-1)?.turns).split("Outcome of the image prompts").slice(1);
    expect(told).toEqual([expect.stringMatching(/Sun.*可能已经扣费.*Moon.*没有提交/)]);
  },
);

test("a kill right after the last picture takes nothing back: it is found, and the model hears of it once", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const provider = Promise.withResolvers<void>();
  const refused = refusal(400, "content_policy_violation", "Not\nallowed");
  const thread = await startDrawing(refused, { ...picture, heldUntil: provider.promise });
  await thread.ask("Draw", drawing({ prompt: "Sun" }, { prompt: "Moon" }));
  const confirmed = thread.confirm().catch(() => {});
  // The refused first order doesn't hold up the second, so both are out before saving starts to
  // fail.
  await eventually(() => expect(thread.orders()).toHaveLength(2));
  // The workbench isn't saved any more.
  fillDisk(thread.host);
  provider.resolve();
  await confirmed;
  const ended = thread.items();
  await thread.restart();
  await eventually(() => expect(thread.items().map(({ status }) => status)).toEqual(["failed", "completed"]));
  // The line break in the refusal shows as a space. The path is the one from before the restart,
  // so the picture was found again and not made anew.
  expect(thread.items()).toMatchObject([{ error: expect.stringContaining("Not allowed") }, { path: ended[1]!.path }]);
  expect(JSON.stringify(thread.session().messages)).toContain("已生成 1 张图片");
  await thread.ask("Well?", { text: "There it is." });
  const told = JSON.stringify(thread.requests().at(-1)?.turns).split("Outcome of the image prompts").slice(1);
  expect(told).toEqual([expect.stringMatching(/Sun.*not delivered.*Moon.*saved as/)]);
});

// A count may come as text and is kept between 1 and 8, so 12 gives 8 and -2 gives 1. With a
// source picture the result is one, whatever the count says.
test.each([
  [{ count: "3" }, 3],
  [{ count: 12 }, 8],
  [{ count: -2 }, 1],
  [{ count: 4, sourceImagePath: "hero.png" }, 1],
  [{ prompt: " " }, "提示词为空"],
  [{ sourceImagePath: "gone.png" }, "参考图不存在"],
])("a game-UI order %j gives %s in a thread of its own", async (order, outcome) => {
  const { host, sessionId, workspace } = await startDrawing(...Array(8).fill(picture));
  // Without a source this is `false`, which spreads to nothing; otherwise the name becomes a path
  // in the workspace.
  const source = "sourceImagePath" in order && { sourceImagePath: join(workspace, order.sourceImagePath) };
  const { session, runtimeSummary } = await host.runFigmaImageGen({ prompt: "A shop", ...order, ...source });
  if (typeof outcome === "string") expect(runtimeSummary.blockingReason).toContain(outcome);
  else {
    // Reading throws if a file is missing, and the set counts different paths, so two items that
    // share one file would not reach the expected number.
    expect(new Set(galleryItemsOf(session, "image").map(({ path }) => readFileSync(path) && path)).size).toBe(outcome);
    expect(session.runtimeSteps?.map(({ title }) => title)).toContain("Game UI image completed");
  }
  // The order gets its own session, and the user's active one stays as it was.
  expect([host.activeSessionId, session.id === sessionId]).toEqual([sessionId, false]);
});

test("a paid picture of a panel is not reported as lost because the workbench can't be saved afterwards", async () => {
  const provider = Promise.withResolvers<void>();
  const { host, orders } = await startDrawing({ ...picture, heldUntil: provider.promise });
  const running = host.runFigmaImageGen({ prompt: "A shop" });
  await eventually(() => expect(orders()).toHaveLength(1));
  // Saving starts to fail once the order is out, so the finished picture meets a workbench that
  // can't be written.
  const emptyDisk = fillDisk(host);
  provider.resolve();
  expect(galleryItemsOf((await running).session, "image")).toMatchObject([{ status: "completed" }]);
  emptyDisk();
});

test("a panel finds its last order while it runs, and after a restart", async () => {
  const provider = Promise.withResolvers<void>();
  const thread = await startDrawing({ ...picture, heldUntil: provider.promise });
  const running = thread.host.runFigmaImageGen({ prompt: "A shop", size: "1536x1024" });
  // Looks up `thread.host` at each call, so the same function can be used on both sides of the
  // restart.
  const found = () => thread.host.getPanelOrder("figma_image")!.session;
  await eventually(() => expect(galleryItemsOf(found(), "image")).toMatchObject([{ status: "generating" }]));
  provider.resolve();
  const { session } = await running;
  await thread.restart();
  expect(found()).toMatchObject({ id: session.id, panelOrder: { size: "1536x1024" } });
  expect(galleryItemsOf(found(), "image")).toEqual(galleryItemsOf(session, "image"));
  // Orders are kept for each panel, so this one has none.
  expect(thread.host.getPanelOrder("sprite_animate")).toBeNull();
});

test("confirmed on a full disk, no picture is ordered, and each says why", async () => {
  const thread = await startDrawing(picture, picture);
  await thread.ask("Draw", drawing({ prompt: "Sun" }, { prompt: "Moon" }));
  const emptyDisk = fillDisk(thread.host);
  await thread.confirm();
  // The pattern is anchored at both ends: the message opens with the full disk and closes by
  // saying that nothing was charged.
  const error = expect.stringMatching(/^磁盘已满.*未扣费。$/);
  expect(thread.items()).toMatchObject([{ error }, { error }]);
  emptyDisk();
  expect(thread.orders()).toEqual([]);
});

test("a sprite run makes its first known action, and leaves a user who has moved on where they are", async () => {
  const onlyAddress = json({ data: [{ url: "https://images.example/a.png" }] });
  // One answer for each run that orders something: a good picture, an address without bytes, and
  // data that isn't accepted as an image.
  const { host, workspace } = await startDrawing(picture, onlyAddress, json({ data: [{ b64_json: "bm9wZQ==" }] }));
  const run = (...actions: string[]) =>
    host.runSpriteAnimate({ sourceImagePath: join(workspace, "hero.png"), sourceName: "My hero.png", actions });
  // "fly" isn't known and is passed over, "walk" is made, and "run" is left out because a run
  // makes one action.
  const running = run("fly", "walk", "run");
  // The new draft becomes the active session while the run is still going, and the end of the run
  // must not switch back.
  const other = host.createSessionDraft().id;
  const { session: made } = await running;
  expect(made.title).toBe("My hero.png · 行走");
  expect(galleryItemsOf(made, "image")).toMatchObject([{ label: "walk.png", status: "completed" }]);
  expect(host.activeSessionId).toBe(other);

  // The reasons follow the order of the scripted answers. A picture that came as an address keeps
  // that address in its error.
  for (const reason of ["without inline bytes: https://images.example/a.png", "did not return image bytes"]) {
    const { session, runtimeSummary } = await run("walk");
    expect(galleryItemsOf(session, "image")[0]?.error).toContain(reason);
    expect(runtimeSummary).toMatchObject({ state: "failed", blockingReason: "1 sprite action(s) failed." });
  }
  // With no known action at all the run reports a reason instead of ordering a picture.
  expect((await run("fly")).runtimeSummary.blockingReason).toBe("Select at least one sprite action.");
});
