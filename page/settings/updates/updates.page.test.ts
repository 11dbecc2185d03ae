/*
 * Runs startUpdates() in a browser page against a fake host bridge, and tries the notes extraction
 * and the byte sizes directly. start() opens a page and returns the listener that was registered,
 * so a test plays the host by calling it. Fake timers stand in for the long waits. The storage and
 * the restart mock are shared by the tests and therefore emptied before each.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page as screen } from "vitest/browser";
import type { DesktopUpdateSnapshot } from "../../../shared/window/desktop-update.ts";
import { openPage } from "../../shell/fake-bridge.fixture.ts";
import { formatBytes } from "../../texts/byte-sizes.ts";
import { startUpdates } from "./glue.ts";
import { extractUpdateReleaseNotes } from "./release-notes.ts";

/**
 * By default a newer build, 2 against 1, that is downloaded; a test changes just what matters to
 * it.
 */
const snapshot = (changes: Partial<DesktopUpdateSnapshot> = {}) =>
  ({
    phase: "downloaded",
    enabled: true,
    currentInternalVersion: 1,
    availableVersion: "1.2.3",
    availableInternalVersion: 2,
    installBlockers: [],
    ...changes,
  }) as DesktopUpdateSnapshot;

/**
 * 1.2.30 stands first so that matching by prefix would pick the wrong section, and the 1.2.3
 * section carries a link, an attribute, an image and a script that must not survive.
 */
const changelog = `<h2>1.2.30</h2><p>later</p>
<h2><a href="#">#</a>v1.2.3（内部版本 2）</h2><div><p onclick="run()">faster<img src="x"><script>run()</script></p></div>
<h2>1.2.2 版本</h2><p>earlier</p>`;

const requestRestartToUpdate = vi.fn<(force: boolean) => Promise<DesktopUpdateSnapshot>>();
const isAnnounced = () => document.querySelector(".whats-new[open]") !== null;
const press = (name: string) => screen.getByRole("button", { name, exact: true }).click();

/** Returns the function by which the host pushes a state. */
function start(loaded = snapshot({ phase: "idle" })): (snapshot: DesktopUpdateSnapshot) => void {
  const onUpdateStateChanged = vi.fn((_listener: (snapshot: DesktopUpdateSnapshot) => void) => () => {});
  openPage({
    onUpdateStateChanged,
    requestRestartToUpdate,
    getUpdateState: async () => loaded,
    getDocumentationPage: async (page) => ({ page, status: "ready", url: "", title: "", html: changelog }),
  });
  startUpdates(() => {});
  // The controller subscribes before its first await, so the listener is there by the time
  // startUpdates() returns.
  return onUpdateStateChanged.mock.calls[0]![0];
}

beforeEach(() => {
  localStorage.clear();
  requestRestartToUpdate.mockReset();
});

test("a pushed download beats the state being loaded and is announced once, also over a restart", async () => {
  start()(snapshot());
  await expect.element(screen.getByText("faster")).toBeVisible();
  await press("推迟");

  const push = start();
  // Nothing is awaited from here on, so the loaded state can't come in between. Build 2 has been
  // put off already, build 1 is not newer than the current one, and build 3 is blocked at first:
  // none of these is announced.
  push(snapshot());
  push(snapshot({ availableInternalVersion: 1 }));
  push(snapshot({ availableInternalVersion: 3, phase: "install-blocked" }));
  expect(isAnnounced()).toBe(false);
  push(snapshot({ availableInternalVersion: 3 }));
  expect(document.querySelector(".whats-new[open]")?.ariaDisabled).toBe("true");
  push(snapshot({ phase: "installing" }));
  expect(isAnnounced()).toBe(false);
});

test("an update is not announced into the user's typing", () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const push = start();
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "a", bubbles: true }));
  push(snapshot());
  // 9 s after the key the announcement still waits; at 11 s it has to be there.
  vi.advanceTimersByTime(9_000);
  expect(isAnnounced()).toBe(false);
  vi.advanceTimersByTime(2_000);
  expect(isAnnounced()).toBe(true);
});

test.each([
  [
    "the focus is in a frame, where the user may be typing",
    () => {
      const frame = document.body.appendChild(document.createElement("iframe"));
      frame.focus();
      return () => frame.blur();
    },
  ],
  [
    "the user signs in",
    () => {
      document.body.classList.add("velmora-login-active");
      return () => document.body.classList.remove("velmora-login-active");
    },
  ],
])("an update waits while %s", (_when, begin) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());
  const push = start();
  const end = begin();
  push(snapshot());
  vi.advanceTimersByTime(60_000);
  expect(isAnnounced()).toBe(false);
  end();
  // A minute of waiting must not lose the announcement: 11 s after the hindrance ends it has to be
  // open.
  vi.advanceTimersByTime(11_000);
  expect(isAnnounced()).toBe(true);
});

test.each([
  ["From the feed", "From the feed"],
  [null, "该版本的更新说明尚未发布，你可以稍后重试或继续更新。"],
])("a version that the changelog lacks, with the feed's notes %s", async (releaseNotes, text) => {
  // The changelog has no 2.0.0, so the feed's notes are shown, and without those the text that
  // none are published.
  start(snapshot({ availableVersion: "2.0.0", releaseNotes }));
  await expect.element(screen.getByText(text)).toBeVisible();
});

test("a restart that fails says so in the dialog, and a blocked one is forced only when the user insists", async () => {
  start(snapshot());
  requestRestartToUpdate.mockRejectedValueOnce(new Error("refused"));
  await press("更新");
  await expect.element(screen.getByText("未能开始更新，请稍后重试。")).toBeVisible();

  // An unforced request is blocked and a forced one goes through, so the first round ends at
  // "稍后更新" and the second sends true.
  requestRestartToUpdate.mockImplementation(async (force) =>
    snapshot({ phase: force ? "installing" : "install-blocked" }),
  );
  for (const answer of ["稍后更新", "仍然重启"]) {
    await press("更新");
    await press(answer);
  }
  // In order: the refused request, the one put off, then the blocked one and its forced repeat.
  await expect.poll(() => requestRestartToUpdate.mock.calls.flat()).toEqual([false, false, false, true]);
});

test("the notes are the version's own section, without any markup of the page", () => {
  const found = extractUpdateReleaseNotes(changelog, "1.2.3")!;
  const shown = document.createElement("div");
  shown.append(found.notes);
  // The div is unwrapped, the script dropped with its content, and the empty img leaves nothing;
  // the title has lost its "#" link.
  expect([found.title, shown.innerHTML.trim()]).toEqual(["v1.2.3（内部版本 2）", "<p>faster</p>"]);
  expect(extractUpdateReleaseNotes(changelog, "1.2.4")).toBeNull();
});

// 1.5 keeps its decimal while 10.5 is rounded to 11, and the largest size here stays in GB.
test.each([
  [-1, "0 B"],
  [0.5, "0.5 B"],
  [1536, "1.5 KB"],
  [10.5 * 1024, "11 KB"],
  [2 ** 42, "4,096 GB"],
])("%d bytes read %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
