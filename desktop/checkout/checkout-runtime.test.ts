import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createSecureStorage } from "./system/secure-storage.ts";

test("pages seek in media of a registered scheme, have a menu in text fields and can't leave their address; a reload cancels a dialog", {
  timeout: 30_000,
}, () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  const clip = ["-f", "lavfi", "-i", "testsrc=duration=2:size=64x64:rate=10", "-g", "1", join(folder, "clip.webm")];
  execFileSync("ffmpeg", ["-loglevel", "error", ...clip]);
  const fixture = join(import.meta.dirname, "media-window.fixture.ts");
  const printed = execFileSync(process.execPath, ["--disable-warning=ExperimentalWarning", fixture, folder], {
    encoding: "utf8",
  });
  rmSync(folder, { recursive: true, force: true });
  expect(JSON.parse(printed)).toEqual({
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
  timeout: 30_000,
}, () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  const fixture = join(import.meta.dirname, "outside-frame.fixture.ts");
  const printed = execFileSync(process.execPath, ["--disable-warning=ExperimentalWarning", fixture, folder], {
    encoding: "utf8",
  });
  rmSync(folder, { recursive: true, force: true });
  expect(JSON.parse(printed)).toEqual({
    asked: ["/frame"],
    isSamePage: true,
    history: 1,
    outside: ["/clicked"],
    logged: ["own"],
  });
});

test("a key file that a crash left empty is set aside", () => {
  const folder = mkdtempSync(join(tmpdir(), "desktop-"));
  writeFileSync(join(folder, "key"), "");
  const sealed = createSecureStorage(join(folder, "key")).encrypt("secret");
  expect(createSecureStorage(join(folder, "key")).decrypt(sealed)).toBe("secret");
  rmSync(folder, { recursive: true });
});
