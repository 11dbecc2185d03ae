/*
 * Tests unpacking and downloading with tiny archives and a limit of 5 bytes. The unpacking tests
 * run once for zip and once for tar.gz, so both formats must refuse the same entries with the same
 * words. The download test talks to a local server made for it.
 */
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { describe, expect, onTestFinished, test } from "vitest";
import { zipWith } from "../../../../skills/skills.fixture.ts";
import { createTestFolder } from "../../../../test-folder.fixture.ts";
import { type StoredEntry, tarOf } from "../runtime.fixture.ts";
import { downloadVideoCorvantaRuntimeArchive } from "./download-archive.ts";
import { extractVideoCorvantaRuntimeArchive } from "./extract-archive.ts";

/**
 * A zip marks a link by the file type in its Unix mode, here `0o120777`. A mode of 0 records no
 * type, so the extractor goes by the name.
 */
const zipOf = (entries: StoredEntry[]) =>
  readFileSync(
    zipWith(...entries.map(({ name, content = "", isLink }) => ({ name, content, mode: isLink ? 0o120777 : 0 }))),
  );

describe.each([
  ["zip", zipOf],
  ["tar.gz", tarOf],
] as const)("a %s archive", (archiveKind, pack) => {
  // Its five bytes use up the whole limit of 5, so one more byte in any other entry is too many.
  const first = { name: "tools/first", content: "12345" };

  test("is unpacked up to the last byte of its limit", async () => {
    const root = createTestFolder();
    const archive = pack([{ name: "tools/" }, first]);
    expect((await extractVideoCorvantaRuntimeArchive(archive, root, { archiveKind }, 5)).entries).toEqual([
      { relativePath: "tools", type: "directory", bytes: 0 },
      { relativePath: "tools/first", type: "file", bytes: 5 },
    ]);
    expect(readFileSync(join(root, first.name), "utf8")).toBe("12345");
  });

  // The paths cover a climb with either separator, an absolute path and a drive letter.
  // `TOOLS/First` clashes with `tools/first` because names are compared in lower case, as a file
  // system that ignores case would do. The entry `6` brings the total to 6 bytes.
  test.each<[StoredEntry, string]>([
    [{ name: "a/../../b" }, "unsafe entry"],
    [{ name: "a\\..\\b" }, "unsafe entry"],
    [{ name: "/b" }, "unsafe entry"],
    [{ name: "C:b" }, "unsafe entry"],
    [{ name: "b", isLink: true }, "unsafe entry"],
    [{ name: "TOOLS/First" }, "duplicate path"],
    [{ name: "b", content: "6" }, "size limit exceeded"],
  ])("with %j is refused before anything is written", async (entry, words) => {
    const root = createTestFolder();
    await expect(extractVideoCorvantaRuntimeArchive(pack([first, entry]), root, { archiveKind }, 5)).rejects.toThrow(
      words,
    );
    // The valid entry comes first in the archive, so an empty folder proves that the whole listing
    // is checked before any writing.
    expect(readdirSync(root)).toEqual([]);
  });

  test("that is cut off is refused", async () => {
    const archive = pack([first]).subarray(0, 60);
    await expect(extractVideoCorvantaRuntimeArchive(archive, createTestFolder(), { archiveKind }, 5)).rejects.toThrow();
  });
});

test("a download follows redirects and is cut off at its limit", async () => {
  const server = createServer(({ url }, response) => {
    // `/endless` sends 6 bytes and never ends its response, so the download can only finish by
    // being cut off at the limit.
    if (url === "/moved") response.writeHead(302, { location: "/archive" }).end();
    else if (url === "/endless") response.write("123456");
    else response.writeHead(url === "/archive" ? 200 : 404).end("12345");
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  // The `/endless` connection may still be open here, and `close` alone would wait for it.
  onTestFinished(() => server.close().closeAllConnections());
  const download = (path: string) =>
    downloadVideoCorvantaRuntimeArchive(`http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`, 5);

  expect(String(await download("/moved"))).toBe("12345");
  await expect(download("/endless")).rejects.toThrow("download exceeds limit");
  await expect(download("/gone")).rejects.toThrow("download failed");
  // A `data:` URL parses well and `fetch` could open it, so only the list of protocols keeps it
  // out.
  await expect(downloadVideoCorvantaRuntimeArchive("data:,1", 5)).rejects.toThrow("URL is unsupported");
});
