/*
 * Runs the artifact file actions on real files in a test folder, while opening, revealing, copying
 * to the clipboard and starting programs all end in one mock. startMac wires the service for
 * macOS, and the tests then compare the service's answers with the calls that reached the mock.
 * Refusals come first, then the actions that succeed and the way a file is overwritten. The last
 * two tests cover Linux and Windows by passing a platform and an `exists` function, so they do not
 * depend on what the machine has installed.
 */
import { closeSync, mkdirSync, openSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { createArtifactFileActionService } from "./actions.ts";
import { extensionOf, isLocalAbsolutePath } from "./inspect-target.ts";
import { type AppLocations, detectInstalledArtifactFileApps } from "./installed-apps.ts";
import { createLaunchers } from "./launchers.ts";
import { resolveVideoCorvantaArtifactTarget } from "./video-target.ts";

function startMac() {
  const folder = createTestFolder();
  // Names that begin like a URL or drive, an artifact id or a relative path are passed on
  // unchanged, since their form is what is being tested. Other names are placed in the test
  // folder.
  const at = (name: string) => (/^(\w+:|va_|\.\/)/.test(name) ? name : `${folder}/${name}`);
  // The document is executable on purpose: opening it still has to work, whereas "tool", with the
  // same mode but no extension, is refused.
  writeFileSync(at("report.md"), "你好", { mode: 0o755 });
  writeFileSync(at("binary.txt"), "a\0b");
  writeFileSync(at("run.SH"), "echo");
  writeFileSync(at("tool"), "#!/bin/sh", { mode: 0o755 });
  mkdirSync(at("Tool.app"));
  symlinkSync(at("Tool.app"), at("link"));
  // VLC is installed but is not offered for a Markdown file, which is what the refused "open-with"
  // case needs.
  const installed = ["/usr/bin/open", "/home/Cursor.app", "/Applications/VLC.app"];
  const locations: AppLocations = {
    platform: "darwin",
    exists: (path) => installed.includes(path),
    env: {},
    userApplicationsFolder: "/home",
  };
  // One mock for all outside effects records their order as well, and a refusal can be proved by a
  // single check that it was not called. It returns undefined, so the fallbacks after `??` below
  // supply the replies.
  const outside = vi.fn();
  const askWhereToSave = vi.fn();
  const service = createArtifactFileActionService({
    ...createLaunchers(locations, async (...call) => outside(...call)),
    platform: "darwin",
    resolveTarget: (target) => resolveVideoCorvantaArtifactTarget(target, createTestHost().resolveVideoArtifact),
    installedApps: () => detectInstalledArtifactFileApps(locations),
    openPath: async (path) => outside("open", path) ?? "",
    revealPath: async (path) => outside("reveal", path) ?? true,
    writeClipboardText: async (text) => outside("copy", text),
    askWhereToSave,
  });
  return { service, folder, at, outside, askWhereToSave };
}

// Variants of one path must not change the verdict: "Tool.app/." is still the application and
// "link/" is still the link. An id with 31 characters after the prefix fails by its form, one with
// 32 has the right form but is unknown. "constructor" is a member that plain objects inherit, so
// it must not pass for an action.
test.each([
  ["run.SH", "open-default", "Opening executable or script"],
  ["tool", "open-default", "Opening executable or script"],
  ["Tool.app/.", "open-default", "Opening executable or script"],
  ["link", "reveal", "must be a file or directory"],
  ["link/", "open-default", "must be a file or directory"],
  ["HTTPS://example.test", "open-default", "must not be a URL"],
  ["./report.md", "open-default", "must be an absolute local path"],
  ["report.md\n", "open-default", "control characters"],
  [`va_${"a".repeat(31)}`, "reveal", "valid opaque artifact id"],
  [`va_${"a".repeat(32)}`, "reveal", "Unknown Video Corvanta artifact"],
  ["missing.md", "reveal", "does not exist"],
  ["binary.txt", "copy-content", "not safe text"],
  ["report.md", "open-with", "not available"],
  ["report.md", "choose-app", "not available"],
  ["Tool.app", "save-as", "Directories cannot be saved"],
  ["report.md", "constructor", "Unknown artifact file action"],
])("%j is refused for %s", { tags: "posix" }, async (name, action, message) => {
  const { service, at, outside } = startMac();
  const result = await service.perform({ path: at(name), action, appId: "vlc" });
  // A refusal is an answer with a message and not a thrown error, and it has to come before
  // anything outside is touched.
  expect(result).toEqual({ ok: false, message: expect.stringContaining(message) });
  expect(outside).not.toHaveBeenCalled();
});

test("a document can be opened, revealed, copied and saved elsewhere", { tags: "posix" }, async () => {
  const { service, folder, at, outside, askWhereToSave } = startMac();
  const path = at("report.md");
  expect(await service.capabilities(path)).toEqual({
    exists: true,
    isDirectory: false,
    canCopyText: true,
    canOpenDefault: true,
    apps: [{ id: "cursor", label: "Cursor" }],
    canChooseOtherApp: false,
    canOpenTerminal: true,
  });
  // The link does exist on disk, yet it is reported as absent, in line with the actions that
  // refuse it.
  expect(await service.capabilities(at("link"))).toMatchObject({ exists: false, canOpenTerminal: false });

  for (const action of ["open-default", "open-with", "reveal", "copy-path", "copy-content", "open-terminal"]) {
    expect(await service.perform({ path, action, appId: "cursor" })).toEqual({ ok: true });
  }
  // The list follows the order of the actions in the loop above, so both have to be changed
  // together. The terminal opens the folder that holds the file, while the other calls receive the
  // file's path or its text.
  expect(outside.mock.calls).toEqual([
    ["open", path],
    ["/usr/bin/open", ["-a", "Cursor", "--", path]],
    ["reveal", path],
    ["copy", path],
    ["copy", "你好"],
    ["/usr/bin/open", ["-a", "Terminal", "--", folder]],
  ]);

  // The mock has no answer yet, so no destination is chosen. That counts as cancelled and carries
  // no message, which sets it apart from a failure.
  expect(await service.perform({ path, action: "save-as" })).toEqual({ ok: false, cancelled: true });
  // The first destination is the source itself: saving a file onto itself must not empty it.
  for (const destination of [path, join(folder, "copy.md")]) {
    askWhereToSave.mockResolvedValue(destination);
    await service.perform({ path, action: "save-as" });
    expect(readFileSync(destination, "utf8")).toBe("你好");
  }
});

test("saving over a file leaves that one whole until the copy is complete", { tags: "posix" }, async () => {
  const { service, at, askWhereToSave } = startMac();
  // The descriptor is opened before the save and stays bound to the file that existed then. If the
  // copy were written into that file, reading through the descriptor would show the new text;
  // reading the old bytes shows that the name was given to a new file instead.
  const earlier = openSync(at("binary.txt"), "r");
  // Closing is registered at once, so the descriptor is released even when an expectation below
  // fails.
  onTestFinished(() => closeSync(earlier));
  askWhereToSave.mockResolvedValue(at("binary.txt"));
  expect(await service.perform({ path: at("report.md"), action: "save-as" })).toEqual({ ok: true });
  expect(readFileSync(at("binary.txt"), "utf8")).toBe("你好");
  expect(readFileSync(earlier, "utf8")).toBe("a\0b");
});

test("on Linux the editors on the search path are found, and a script's text can be read without one", {
  tags: "posix",
}, async () => {
  const exists = (path: string) => ["/usr/bin/gedit", "/opt/bin/code"].includes(path);
  const locations: AppLocations = {
    platform: "linux",
    env: { PATH: "/usr/bin:/opt/bin" },
    exists,
    userApplicationsFolder: "",
  };
  const apps = detectInstalledArtifactFileApps(locations);
  // The folders of PATH are searched, but they do not set the order of the result: the editor in
  // /opt/bin comes first although /usr/bin is listed earlier.
  expect(apps.map(({ id, executable }) => [id, executable])).toEqual([
    ["vscode", "/opt/bin/code"],
    ["texteditor", "/usr/bin/gedit"],
  ]);
  const { service, at } = startMac();
  // These bytes are not valid UTF-8, so reading them needs another encoding to give the expected
  // text.
  writeFileSync(at("gbk.py"), Buffer.from("23c4e3bac3a3accac0bde7", "hex"));
  const names = ["tool", "gbk.py", "binary.txt", "gone.sh"];
  // Reading is allowed where opening is refused, as for the executable "tool". Binary content and
  // a file that does not exist both answer null instead of rejecting.
  expect(await Promise.all(names.map((name) => service.readText(at(name))))).toEqual([
    "#!/bin/sh",
    "#你好，世界",
    null,
    null,
  ]);
});

test("on Windows the user's own installation wins, and no spelling hides a program", () => {
  const env = { LOCALAPPDATA: "C:\\Me", ProgramFiles: "C:\\All", SystemRoot: "C:\\Windows" };
  // The editor exists both below the user's folder and below the one for all users, so the single
  // Code.exe in the result shows which is preferred.
  const exists = (path: string) => /notepad|Me\\Programs\\Microsoft|All\\Microsoft VS/.test(path);
  const apps = detectInstalledArtifactFileApps({ platform: "win32", env, exists, userApplicationsFolder: "" });
  expect(apps.map(({ executable }) => executable)).toEqual([
    "C:\\Windows\\System32\\notepad.exe",
    "C:\\Me\\Programs\\Microsoft VS Code\\Code.exe",
  ]);
  // Windows ignores dots and spaces at the end of a name, so "a.EXE. " still starts a program and
  // has to count as ".exe". A name that is nothing but ".bat" also counts as having that
  // extension.
  expect(["C:\\a.EXE. ", "C:\\.bat"].map((path) => extensionOf(path, "win32"))).toEqual([".exe", ".bat"]);
  // Just the plain drive path passes. The others are a network share, a name with a stream suffix,
  // and "C:a.md", which is relative to the current folder of the drive.
  const paths = ["C:\\a.md", "\\\\server\\a.md", "C:\\a.exe::$DATA", "C:a.md"];
  expect(paths.filter((path) => isLocalAbsolutePath(path, "win32"))).toEqual(["C:\\a.md"]);
});
