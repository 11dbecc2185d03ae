/*
 * Drives one browser window over the DevTools protocol, showing a scene frame by frame and
 * returning a picture of each. Opening comes first, because it obtains the session that the later
 * commands and the event listeners depend on. Captures on one page must follow one another, since
 * they share the window and the last picture. Meanwhile the requests of the page are judged as
 * they arrive; the first one refused is remembered, and capture throws it. Loading and each
 * capture have a time limit.
 */
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { settlesWithin } from "../../../host/core/settles-within.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../shared/video/limits.ts";
import { ExplainedRenderError } from "../../../shared/video/render-failure.ts";
import { SHOW_FRAME_GLOBAL } from "../player/scene-bundle.ts";
import type { Browser } from "./browser.ts";

/** The scene itself is at fault, so no second attempt and no preview would do better. */
export class SceneFailure extends ExplainedRenderError {}

/**
 * Its fields are passed to the screenshot command as they are, so they must keep the protocol's
 * names.
 */
export type PictureFormat = { format: "png" } | { format: "jpeg"; quality: number };

/**
 * The parts of the reply to Runtime.evaluate that are used here. The details are present when the
 * expression threw or its promise was rejected.
 */
interface Evaluation {
  result: { value?: unknown };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}

interface PausedRequest {
  requestId: string;
  request: { url: string };
}

/** Far beyond what a heavy frame takes on a busy machine. */
const FRAME_LIMIT_MS = 60_000;

/** One preview in a window of its own, which can load the files of that preview and nothing else. */
export class ScenePage {
  readonly #browser: Browser;
  readonly #folder: string;
  readonly #format: PictureFormat;
  readonly #frameLimitMs: number;
  /**
   * Exists from the start, so a load event that comes before open waits for it isn't lost.
   */
  readonly #loaded = Promise.withResolvers<void>();
  #targetId = "";
  #sessionId = "";
  /**
   * The last screenshot, which stands for later frames that look the same.
   */
  #picture: Buffer | undefined;
  #refusal: SceneFailure | undefined;

  /**
   * All pages of a browser listen to the same emitter, so each listener first compares the
   * session. They are kept in a field because removing them takes the same function objects.
   */
  readonly #listeners = {
    "Page.loadEventFired": (_: unknown, sessionId: string) => sessionId === this.#sessionId && this.#loaded.resolve(),
    "Fetch.requestPaused": (paused: PausedRequest, sessionId: string) =>
      // A request that the page has given up can't be answered any more.
      sessionId === this.#sessionId && this.#judge(paused).catch(() => {}),
  };

  constructor(browser: Browser, folder: string, format: PictureFormat, frameLimitMs = FRAME_LIMIT_MS) {
    this.#browser = browser;
    this.#folder = folder;
    this.#format = format;
    this.#frameLimitMs = frameLimitMs;
    for (const [event, listener] of Object.entries(this.#listeners)) browser.events.on(event, listener);
  }

  /**
   * The window starts blank so that interception and size are in place before the preview makes
   * its first request.
   */
  async open(): Promise<void> {
    const { width, height } = VIDEO_CORVANTA_VIDEO_PROFILE;
    const window = { url: "about:blank", newWindow: true };
    const { targetId } = await this.#browser.send<{ targetId: string }>("Target.createTarget", window);
    this.#targetId = targetId;
    const attached = await this.#browser.send<{ sessionId: string }>("Target.attachToTarget", {
      targetId,
      flatten: true,
    });
    this.#sessionId = attached.sessionId;
    // Fetch.enable without patterns pauses every request until it is answered. Several windows are
    // open at once, and focus emulation lets each behave as the focused one.
    await Promise.all([
      this.#send("Page.enable"),
      this.#send("Fetch.enable"),
      this.#send("Emulation.setFocusEmulationEnabled", { enabled: true }),
      this.#send("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: 1, mobile: false }),
    ]);
    // The query doesn't disturb the check of the address, which looks at the path alone.
    await this.#send("Page.navigate", { url: `${pathToFileURL(join(this.#folder, "index.html"))}?driven` });
    await this.#inTime(this.#loaded.promise, "The scene did not load in time.");
  }

  async capture(frame: number): Promise<Buffer> {
    const picture = await this.#inTime(this.#showAndCapture(frame), `Frame ${frame} did not finish in time.`);
    // Checked even after a good picture, because a scene can go on without the thing it was
    // refused. The refusal is never cleared, so later captures fail as well.
    if (this.#refusal) throw this.#refusal;
    return picture;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    for (const [event, listener] of Object.entries(this.#listeners)) this.#browser.events.off(event, listener);
    // A page that never opened, or whose browser has ended, is closed already.
    await this.#browser.send("Target.closeTarget", { targetId: this.#targetId }).catch(() => {});
  }

  async #showAndCapture(frame: number): Promise<Buffer> {
    const expression = `${SHOW_FRAME_GLOBAL}(${frame})`;
    const { result, exceptionDetails: thrown } = await this.#send<Evaluation>("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      // By default, code that the protocol starts may compile texts in spite of the page's policy.
      allowUnsafeEvalBlockedByCSP: false,
    });
    if (thrown) {
      // The first line holds the message; the stack below it is dropped.
      const [what] = (thrown.exception?.description ?? thrown.text).split("\n");
      // A refused request comes first, as the error may be no more than its consequence.
      throw this.#refusal ?? new SceneFailure("scene_threw", `The scene failed at frame ${frame}: ${what}`);
    }
    // The page answers false when the last picture will do. The first capture has none yet and
    // takes a screenshot regardless.
    if (result.value === false && this.#picture) return this.#picture;
    const { data } = await this.#send<{ data: string }>("Page.captureScreenshot", {
      ...this.#format,
      optimizeForSpeed: true,
    });
    this.#picture = Buffer.from(data, "base64");
    return this.#picture;
  }

  /**
   * Each paused request needs an answer, or it would wait for ever.
   */
  #judge({ requestId, request: { url } }: PausedRequest): Promise<unknown> {
    if (this.#isOwnFile(url)) return this.#send("Fetch.continueRequest", { requestId });
    this.#refusal ??= new SceneFailure(
      "scene_reached_out",
      `The scene asked for "${url}", which is not one of its assets.`,
    );
    return this.#send("Fetch.failRequest", { requestId, errorReason: "AccessDenied" });
  }

  /**
   * Accepts files directly in the folder: for /p, /p/a.png passes and /p/sub/a.png doesn't.
   */
  #isOwnFile(url: string): boolean {
    try {
      return dirname(fileURLToPath(url)) === this.#folder;
    } catch {
      // Not the address of a local file.
      return false;
    }
  }

  /**
   * Returning the settled work passes on its value or its own error. Work that is too late isn't
   * cancelled; its result is just no longer awaited.
   */
  async #inTime<Result>(work: Promise<Result>, complaint: string): Promise<Result> {
    if (await settlesWithin(work, this.#frameLimitMs)) return work;
    throw new SceneFailure("scene_hung", complaint);
  }

  /**
   * Commands about the window itself, in open and on disposal, bypass this and go out without a
   * session.
   */
  #send<Result>(method: string, params: object = {}): Promise<Result> {
    return this.#browser.send(method, params, this.#sessionId);
  }
}
