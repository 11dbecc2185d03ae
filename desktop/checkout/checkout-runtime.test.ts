/*
 * Tests the checkout runtime from the outside: apart from the key file test, which calls the
 * secure storage directly, each test makes a temporary folder and hands it to a fixture script
 * that runs in its own Node process. The fixture prints one JSON value, and the test compares that
 * with what it expects. Some tests first put files into the folder, such as a clip, a sound or a
 * database, so these must be complete before the fixture starts.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import { createSecureStorage } from "./system/secure-storage.ts";

/** Runs a fixture in a process of its own on the folder, which is removed afterwards, and returns what it printed. */
function outcomeOf(fixture: string, folder: string) {
  // The call blocks until the fixture's process has ended, so nothing of that process still writes
  // to the folder when it is removed. When the fixture fails, this throws and the folder stays.
  const outcome = printedBy(fixture, folder);
  rmSync(folder, { recursive: true, force: true });
  return outcome;
}

/**
 * The whole standard output is parsed as one JSON value, so a fixture that prints anything else
 * there breaks its test. A non-zero exit code throws as well.
 */
function printedBy(fixture: string, folder: string) {
  const args = ["--disable-warning=ExperimentalWarning", join(import.meta.dirname, fixture), folder];
  return JSON.parse(execFileSync(process.execPath, args, { encoding: "utf8" }));
}

test("pages seek in media of a registered scheme, have a menu in text fields and can't leave their address; a reload cancels a dialog", {
  timeout: 180_000,
}, () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  // Ten frames a second for two seconds make 20 frames, and "-g 1" makes each a key frame, so a
  // seek to 1.5 seconds can land exactly on one.
  const clip = ["-f", "lavfi", "-i", "testsrc=duration=2:size=64x64:rate=10", "-g", "1", join(folder, "clip.webm")];
  execFileSync("ffmpeg", ["-loglevel", "error", ...clip]);
  expect(outcomeOf("media-window.fixture.ts", folder)).toEqual({
    source: "clips://shelf/clip.webm",
    time: 1.5,
    status: 206,
    menus: [false, true],
    address: "/page/index.html",
    outside: ["https://example.org/a", "https://example.org/b"],
    answerAfterReload: 1,
  });
});

test("a frame on loopback loads, and can neither take the window, nor open the browser unasked, nor write into the log", {
  timeout: 180_000,
}, () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  expect(outcomeOf("outside-frame.fixture.ts", folder)).toEqual({
    asked: ["/frame"],
    isSamePage: true,
    history: 1,
    outside: ["/clicked"],
    logged: ["own"],
  });
});

test("large parts of a request, large answers and large news go round the driver and arrive whole, in their order", () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  // The rest pattern gathers the remaining keys in blobs, so a key that the fixture newly prints
  // fails the comparison below until it is expected there.
  const { answers, arrived, sent, heard, ...blobs } = outcomeOf("large-request.fixture.ts", folder);
  expect(arrived).toEqual(sent);
  expect(blobs).toEqual({ keptMeanwhile: 2, keptAfter: 0 });
  // The large piece of news, 3 * 2 ** 20 = 3,145,728 in size, must stay between the two small
  // ones, which could otherwise overtake it.
  expect(heard).toEqual(["first", [3 * 2 ** 20, "missing"], "last"]);
  expect(answers).toEqual({
    isWhole: true,
    others: ["missing"],
    fetched: 8,
    isListWhole: true,
    isTextTaken: true,
    empty: {},
    date: null,
  });
});

test("a page learns the paths of picked and dropped files, and hears the fake microphone", { timeout: 180_000 }, () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  // The name has characters outside ASCII, so the path must survive its way through the browser
  // unchanged.
  const sound = join(folder, "会议.wav");
  execFileSync("ffmpeg", ["-loglevel", "error", "-f", "lavfi", "-i", "sine=frequency=3000:duration=5", sound]);
  const { paths, hertz } = outcomeOf("devices.fixture.ts", folder);
  expect(paths).toEqual([sound, folder, ""]);
  // A precision of -2 allows a difference below 10 ** 2 / 2 = 50, so 2,960 passes and 3,060
  // doesn't.
  expect(hertz).toBeCloseTo(3_000, -2);
});

test("a key file that a crash left empty is set aside", () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  writeFileSync(join(folder, "key"), "");
  const sealed = createSecureStorage(join(folder, "key")).encrypt("secret");
  // A second storage on the same path must read the key from disk, which proves that the first one
  // wrote a usable key in place of the empty file.
  expect(createSecureStorage(join(folder, "key")).decrypt(sealed)).toBe("secret");
  rmSync(folder, { recursive: true });
});

test("a guarded window closes only when the guard agrees, and reloads without asking it", { timeout: 180_000 }, () => {
  const outcome = outcomeOf("guarded-window.fixture.ts", mkdtempSync(join(tmpdir(), "desktop-")));
  expect(outcome).toEqual({ afterReload: 0, textAfterRefusal: "Work", questions: 2 });
});

test("a frame that dies leaves its page running and tells it, and a page that died can be loaded again", {
  timeout: 180_000,
}, () => {
  const outcome = outcomeOf("dead-processes.fixture.ts", mkdtempSync(join(tmpdir(), "desktop-")));
  expect(outcome).toEqual({ heard: true, reason: "crashed", afterwards: "Alive" });
});

test("a page that the browser opened by itself at its start is closed, and never taken for the window", {
  timeout: 180_000,
}, () => {
  const outcome = outcomeOf("unasked-page.fixture.ts", mkdtempSync(join(tmpdir(), "desktop-")));
  expect(outcome).toEqual(["pages://page/index.html"]);
});

test("the browser keeps nothing that was typed, forgets what it had saved, and asks the user for nothing", {
  timeout: 180_000,
}, () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  // The runtime keeps the browser's profile in "browser" below its own, and Chromium stores saved
  // passwords in "Login Data" of the "Default" folder there.
  const saves = join(folder, "profile", "browser", "Default");
  mkdirSync(saves, { recursive: true });
  const saved = new DatabaseSync(join(saves, "Login Data"));
  saved.exec("CREATE TABLE kept (text); INSERT INTO kept VALUES ('typed-key')");
  saved.close();
  // Calls printedBy rather than outcomeOf, because the folder must outlast the process to be
  // searched below.
  expect(printedBy("typed-secrets.fixture.ts", folder)).toEqual({
    pasted: "copied",
    states: ["granted", "granted", "granted", "denied", "denied"],
  });
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // The prefix finds the "typed-key" planted above as well as whatever else begins that way, in
  // the raw bytes of every file.
  const keeping = files.filter(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes("typed-"));
  expect(keeping.map(({ name }) => name)).toEqual([]);
  rmSync(folder, { recursive: true, force: true });
});

test("a file is saved where its name says, with its ending, and replaces another only when the user agrees; a range is opened", {
  timeout: 180_000,
}, () => {
  // Each pair holds the saved path and the question shown before replacing, which is empty when
  // none was asked: "new" gains its ending and becomes "/new.html", while "there.html" exists
  // already and brings up the question.
  expect(outcomeOf("save-dialog.fixture.ts", mkdtempSync(join(tmpdir(), "desktop-")))).toEqual({
    new: ["/new.html", ""],
    unfiltered: ["/unfiltered.html", ""],
    "/other/far.html": ["/other/far.html", ""],
    other: ["/other/draft.html", ""],
    there: ["/there.html", "“there.html”已存在，要替换它吗？"],
    "there.html": ["/there.html", "“there.html”已存在，要替换它吗？"],
    "./there": ["/there.html", ""],
    opened: ["b", "d"],
    next: ["a"],
    typedAtOnce: ["/other"],
    byEnterAlone: true,
  });
});
