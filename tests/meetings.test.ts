/*
 * Records, uploads and plays meetings in the running application, then checks them in the panel,
 * through the meeting library's API and as files on disk. One speech file, made before the start,
 * is both the fake microphone's sound and the source of the uploads. The tests share one
 * application and one growing library, so the interruption tests compare the number of meetings
 * with the number before. Those tests cut a recording short in different ways, bring the
 * application back and decode what was saved.
 */
import { execFileSync, spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { answerConsentPage } from "../dev/cloudflare/oauth.ts";
import {
  beginWalk,
  enterKey,
  holdNextToast,
  type RunningApplication,
  signIn,
  type Walk,
  workbenchOpens,
} from "./application.ts";
import { replaceSystemBrowser } from "./system-browser.ts";

let walk: Walk;
let application: RunningApplication;
let page: Page;
let browser: ReturnType<typeof replaceSystemBrowser>;
let speech: string;

beforeAll(async () => {
  walk = await beginWalk();
  // Has to come before start(), which hands the PATH from here to the application.
  browser = replaceSystemBrowser(walk.dataFolder);
  speech = join(walk.dataFolder, "speech.wav");
  // `spawnSync` doesn't throw when the program is missing, so the check for the file decides
  // whether ffmpeg makes a five-second warbling tone instead. The comma inside `mod` is escaped
  // because ffmpeg would otherwise take it as the end of the filter.
  spawnSync("espeak-ng", ["-w", speech, "Good morning. We release on Friday, and Lin writes the announcement."]);
  if (!existsSync(speech)) ffmpeg("-f", "lavfi", "-i", "aevalsrc=sin(t*(900+600*sin(t*9)))*mod(t\\,0.4):d=5", speech);
  await start();
  await signIn(page);
  await workbenchOpens(page);
});
afterAll(() => walk.end());

async function start(): Promise<void> {
  application = await walk.start({ CORVANTA_PRACTICE: "1", CORVANTA_FAKE_MICROPHONE: speech, PATH: browser.PATH });
  page = application.page;
}

/**
 * Throws when ffmpeg fails, and returns its standard output as a Buffer, which the last tests use
 * to count samples.
 */
const ffmpeg = (...args: string[]) => execFileSync("ffmpeg", ["-v", "fatal", ...args]);
const panel = () => page.locator("#meeting-assistant-plugin-panel");
const button = (name: string) => page.getByRole("button", { name, exact: true });
const row = (name: string) => panel().locator(".meeting-row", { has: page.getByText(name, { exact: true }) });
const says = (text: string | RegExp) => panel().getByText(text).first().waitFor();

/**
 * A failed listing counts as no meetings, so a poll on the length simply tries again.
 */
async function meetings() {
  const listed = await page.evaluate(() => corvantaApi.meetingLibraryList());
  return listed.ok ? listed.entries : [];
}

async function openPanel(): Promise<void> {
  await page.click("#sidebar-skills-apps-button");
  await page.getByRole("tab", { name: "技能" }).click();
  await page
    .locator("#capability-hub")
    .getByRole("button", { name: /Meeting Corvanta/ })
    .first()
    .click();
  await says("语音库");
}

async function record(choice: "实时转写" | "仅录音"): Promise<void> {
  await button("开始录音").click();
  await button(choice).click();
}

/** The host writes a chunk every five seconds. */
async function untilSoundIsOnDisk(): Promise<void> {
  // Matches 00:07 to 00:59, which leaves two seconds beyond the first five-second chunk for it to
  // reach the disk.
  await page
    .locator(".meeting-indicator")
    .getByText(/00:(0[7-9]|[1-5]\d)/)
    .waitFor();
}

test("a meeting is recorded with live text, renamed, played, summarized, edited and found in the knowledge base", async () => {
  await openPanel();
  await record("实时转写");
  // The first attempt at live text leads to the connection instead of a recording, so after the
  // consent the recording is started a second time.
  await button("连接 Cloudflare").click();
  await answerConsentPage(await browser.openedAddress(), "allow");
  await button("返回会议助手").click();
  await record("实时转写");
  await says(/^正在录制/);
  // One bar higher than 10 pixels is enough to show that the fake microphone's sound reaches the
  // spectrum.
  await page.waitForFunction(() =>
    [...document.querySelectorAll(".meeting-assistant-spectrum-bar")].some((bar) => bar.clientHeight > 10),
  );
  await says("练习转写");

  await button("返回会话").click();
  await untilSoundIsOnDisk();
  await page.click(".meeting-indicator");
  await button("停止录音").click();
  await page.getByLabel("会议总结", { exact: true }).waitFor();
  // Typed without a click, so the summary field must have taken the focus by itself. The reload
  // follows at once, and the poll after it shows that the draft was kept.
  await page.keyboard.type("雪豹项目周五上线。\n");
  await page.reload();
  await workbenchOpens(page);
  await openPanel();
  await button("编辑总结并入库").click();
  await expect.poll(() => page.getByLabel("会议总结", { exact: true }).inputValue()).toMatch(/^雪豹项目/);
  await page.keyboard.press("Escape");

  await button("重命名").click();
  await page.keyboard.type("周会\n");
  await button("播放《周会》").click();
  await button("暂停").click();
  // Playback is paused, so the time changes by these keys alone: to the end, back to 0, then one
  // step to 00:01.
  await page.getByLabel("播放位置").press("End");
  await page.getByLabel("播放位置").press("Home");
  await page.getByLabel("播放位置").press("ArrowRight");
  await expect.poll(() => page.locator(".meeting-player time").first().innerText()).toBe("00:01");

  await button("编辑总结并入库").click();
  // The generated summary arrives later and goes below the typed line instead of replacing it.
  await expect
    .poll(() => page.getByLabel("会议总结", { exact: true }).inputValue())
    .toMatch(/^雪豹项目周五上线。\n## 会议主题/);
  await button("保存并入库").click();
  // The chosen date, not the day of the test, becomes the start of the article's name: 2025-03-14
  // gives 20250314-.
  await page.getByLabel("会议日期").fill("2025-03-14");
  await page.getByText(/批准后将创建.*20250314-/).waitFor();
  await page.locator(".thread-row").getByText("周会").waitFor();
  await button("接受").click();
  await row("周会").getByText("已入库").waitFor();
  const { answer, vaultPath } = await page.evaluate(async () => ({
    answer: JSON.stringify(await corvantaApi.answerLlmWiki({ question: "雪豹项目什么时候上线？" })),
    vaultPath: (await corvantaApi.getLlmWikiSnapshot()).vaultPath,
  }));
  const { promotedArticleId } = (await meetings())[0]!;
  expect(promotedArticleId).toMatch(/^50_Meetings\/20250314-/);
  // The answer is searched as JSON, so the article's id counts wherever in the result it is named.
  expect(answer).toContain(promotedArticleId);
  expect(readFileSync(join(vaultPath, `${promotedArticleId}.md`), "utf8")).toContain("- 时间：2025-03-14");
}, 120_000);

test("uploaded files of every format are transcribed, and a broken one gets a sentence", async () => {
  const upload = (...paths: string[]) => panel().locator("input[type=file]").setInputFiles(paths);
  for (const format of ["mp3", "m4a", "ogg", "wav", "flac", "mp4"]) {
    const file = join(walk.dataFolder, `${format}.${format}`);
    // An mp4 gets a tiny picture track as well, so that the sound has to be taken out of a video.
    const picture = format === "mp4" ? ["-f", "lavfi", "-i", "color=s=16x16:r=1"] : [];
    // The speech is looped without end and cut at 23 seconds. Transcription works in pieces of 20
    // seconds, so the text must show one piece of 20 at 00:00 and one of 3 at 00:20.
    ffmpeg("-stream_loop", "-1", "-i", speech, ...picture, "-t", "23", "-ac", "2", file);
    await upload(file);
    await button("现在转写").click();
    await button("稍后处理").click();
    await expect
      .poll(() => page.locator(".meeting-feed").innerText())
      .toMatch(/\[00:00\].*20 秒声音.*\[00:20\].*3 秒声音/s);
  }
  // Two kinds of bad upload: the text file is turned down for its format, while the mp3 has an
  // accepted name, gets a row and fails only when it is transcribed.
  const [broken, notes] = ["broken.mp3", "notes.txt"].map((name) => join(walk.dataFolder, name)) as [string, string];
  for (const file of [broken, notes]) writeFileSync(file, "no sound");
  await upload(notes, broken);
  await button("现在转写").click();
  await says("notes.txt：不支持的文件格式");
  await row("broken")
    .getByText(/^转写失败：.*可能已损坏/s)
    .waitFor();
  await row("broken").getByRole("button", { name: "删除" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "删除" }).click();
  await row("broken").waitFor({ state: "detached" });
}, 120_000);

test("an unplugged microphone is replaced by the default one; without any, the recording ends and is kept", async () => {
  // The handle keeps the state object alive in the page, so later calls reach the `unplug` of
  // whichever stream was opened last.
  const microphones = await page.evaluateHandle(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    // Two requests succeed, the first microphone and its replacement; at the third, `left` is 0
    // and the device is not found.
    const state = { left: 2, unplug: () => false };
    mediaDevices.getUserMedia = async (constraints) => {
      if (state.left-- <= 0) throw new DOMException("Requested device not found", "NotFoundError");
      const stream = await open(constraints);
      // Calling `stop()` on a track fires no "ended" event, so the event is sent by hand to look
      // like a lost device.
      state.unplug = () => stream.getAudioTracks()[0]!.dispatchEvent(new Event("ended"));
      return stream;
    };
    return state;
  });
  await record("仅录音");
  await says(/^正在录制/);
  await holdNextToast(page);
  await microphones.evaluate(({ unplug }) => unplug());
  await page.getByText("已改用系统默认麦克风继续录音").waitFor();
  await page
    .locator(".meeting-indicator")
    .getByText(/00:(0[2-9]|[1-5]\d)/)
    .waitFor();
  await microphones.evaluate(({ unplug }) => unplug());
  await says("麦克风已断开，录音已中止。 已录下的部分保留在语音库中。");
  // The fake is a property of the object itself, so deleting it uncovers the browser's own method
  // on the prototype.
  await page.evaluate(() => Reflect.deleteProperty(navigator.mediaDevices, "getUserMedia"));
});

test("a microphone that is gone before the recording begins is noticed, and a refused one gets a sentence", async () => {
  await page.evaluate(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (constraints) => {
      // The first request swaps in a refusal for the ones after it. It then hands over a track
      // that has already ended, with no event to announce it, so the application has to look at
      // the track's state.
      mediaDevices.getUserMedia = () => Promise.reject(new DOMException("Permission denied", "NotAllowedError"));
      const stream = await open(constraints);
      stream.getAudioTracks()[0]!.stop();
      return stream;
    };
  });
  await record("仅录音");
  await says("麦克风已断开，录音已中止。");
  await record("仅录音");
  await says(/隐私.*麦克风/);
  await page.evaluate(() => Reflect.deleteProperty(navigator.mediaDevices, "getUserMedia"));
});

/**
 * Each entry ends with an application whose workbench can open again; after a quit or a kill that
 * takes a new start.
 */
const interruptions = {
  "a reload": () => page.reload(),
  async "a logout"() {
    const before = (await meetings()).length;
    await button("设置").click();
    await page.getByRole("menuitem", { name: /退出登录/ }).click();
    await button("退出登录").click();
    // The meeting must be in the library before the key is entered again, so it is the logout that
    // saves it.
    await expect.poll(meetings, { timeout: 30_000 }).toHaveLength(before + 1);
    await enterKey(page);
  },
  "a quit": () => application.quit().then(start),
  async "closing the window"() {
    // Without a listener the walk's own client would agree to the close before the application can object.
    page.on("dialog", () => {});
    // With `runBeforeUnload` Playwright doesn't wait for the page to close, which leaves time to
    // answer the dialog.
    const close = () => page.close({ runBeforeUnload: true });
    const answer = (name: string) =>
      page.frameLocator(".desktop-dialog iframe").getByRole("button", { name, exact: true }).click();
    await close();
    await answer("继续录音");
    await page.locator(".meeting-indicator").waitFor();
    await close();
    // The wait is set up before the click, since the page may close before a later wait could hear
    // of it.
    await Promise.all([page.waitForEvent("close"), answer("保存录音并退出")]);
    await application.quit();
    await start();
  },
  "a kill": () => application.kill().then(start),
};

test.each(Object.entries(interruptions))(
  "%s in mid-recording leaves a meeting that can be decoded",
  async (_, interrupt) => {
    const before = (await meetings()).length;
    await record("仅录音");
    // Without a chunk on disk a kill would leave nothing to decode.
    await untilSoundIsOnDisk();
    await interrupt();
    await workbenchOpens(page);
    await openPanel();
    const all = await meetings();
    // Relies on the library listing the newest meeting first.
    const { meetingDir, segmentFiles, name } = all[0]!;
    await row(name).waitFor();
    // Mono at 1000 samples a second and one byte each makes the length a count of milliseconds: a
    // five-second chunk gives about 5000, and more than 4000 is asked for.
    const samples = ffmpeg("-i", join(meetingDir, segmentFiles[0]!), "-ac", "1", "-ar", "1000", "-f", "u8", "-");
    expect([all.length, samples.length > 4000]).toEqual([before + 1, true]);
  },
  120_000,
);
