/*
 * Runs generated pages in real hidden windows and checks what they can reach, how they are
 * captured and whether their pictures count as seen. The window tests share one helper, which
 * records each page opened through it, so that a test can look into a page or prove that it was
 * closed or never opened. The last two tests need no window: they put addresses straight to the
 * rules for requests.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { symlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { describe, expect, onTestFinished, test } from "vitest";
import { openHiddenPage } from "../../../../desktop/checkout/hidden-pages/hidden-page.ts";
import type { HiddenPage } from "../../../../shared/system/hidden-pages.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { isAllowedImageToUiPreviewRequest, offlineResourceType } from "./allowed-addresses.ts";
import { verifyImageToUiPreviewAssets } from "./asset-visibility.ts";
import { captureImageToUiPreview } from "./capture.ts";
import { openImageToUiPreview } from "./open-preview.ts";
import { PreviewWindows } from "./preview-windows.ts";
import { withoutTimeLimits } from "./without-time-limits.fixture.ts";

/**
 * Wraps the real opener to keep hold of the pages. The fake setTimeout comes first, so that the
 * limits set while pages load and settle don't fire.
 */
function createWindows() {
  withoutTimeLimits();
  const root = createTestFolder();
  const opened: HiddenPage[] = [];
  const hiddenPages = {
    async open(options: Parameters<typeof openHiddenPage>[0]) {
      const page = await openHiddenPage(options);
      opened.push(page);
      // Registered for each page as it opens, so a test that fails halfway leaves no window
      // behind.
      onTestFinished(() => page.close());
      return page;
    },
  };
  return { root, opened, windows: new PreviewWindows(hiddenPages, root) };
}

/**
 * Nothing keeps the controller, so this signal can't fire.
 */
const never = new AbortController().signal;

// With the code's own limits held still, this one ends a test that hangs.
describe("a generated page in a window of its own", { timeout: 240_000 }, () => {
  test("reaches no server, whatever it tries", async () => {
    const paths: (string | undefined)[] = [];
    const server = createServer(({ url }, response) => {
      // Noted before anything is answered, so even a request whose response the page can't read
      // counts as a leak.
      paths.push(url);
      response.end();
    });
    // Port 0 lets the system choose a free port, which is known only once the server listens.
    await once(server.listen(0, "127.0.0.1"), "listening");
    onTestFinished(() => void server.close());
    const secret = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const { windows, opened } = createWindows();

    // Each way out has a path of its own, so a failing test names the one that got through.
    const page = `<!doctype html><meta http-equiv=refresh content="0;url=${secret}/refresh">
      <link rel=stylesheet href="${secret}/style"><img src="${secret}/image"><iframe src="${secret}/frame"></iframe>
      <form action="${secret}/form" method=post></form><a href="${secret}/link" ping="${secret}/ping">Away</a><script>
        fetch("${secret}/fetch").catch(() => {});
        navigator.sendBeacon("${secret}/beacon");
        new WebSocket("${secret.replace("http", "ws")}/socket");
        document.querySelector("a").click();
        document.forms[0].submit();
        open("${secret}/popup");
        document.title = "Tried everything";
      </script>`;
    expect(await openImageToUiPreview(windows, page)).toBe(true);
    // The script sets this title in its last statement. Without this check, a script that broke
    // off early would also leave the list of paths empty.
    expect(await opened[0]!.runScript("document.title")).toBe("Tried everything");
    await opened[0]!.runScript(`fetch("${secret}/again").catch(() => {})`);
    expect(paths).toEqual([]);

    // The second page takes the place of the first, because there is one interactive window at a
    // time.
    expect(await openImageToUiPreview(windows, "<!doctype html><p>The next one</p>")).toBe(true);
    expect(opened.map(({ isClosed }) => isClosed)).toEqual([true, false]);
    // One byte more than 8 MiB is refused before a window opens, so the page shown before stays.
    expect(await openImageToUiPreview(windows, "x".repeat(8 * 1024 * 1024 + 1))).toBe(false);
  });

  test("is captured at both sizes, also when it is larger than an address may be", { tags: "posix" }, async () => {
    const { root, windows, opened } = createWindows();
    const path = join(root, "preview.html");
    writeFileSync(path, `<!doctype html><!--${"x".repeat(6_000_000)}--><body style="background:#f00">`);
    const images = await captureImageToUiPreview(windows, path, never);
    // A PNG starts with 8 bytes of signature, 4 of chunk length and 4 of chunk type. The width
    // therefore stands at byte 16 and the height at byte 20, both big-endian.
    const sizeOf = (data: string) => [16, 20].map((offset) => Buffer.from(data, "base64").readUInt32BE(offset));
    expect(images.map(({ data }) => sizeOf(data))).toEqual([
      [1366, 900],
      [390, 844],
    ]);
    expect(opened[0]!.isClosed).toBe(true);

    // The signal is looked at first, so this gives an empty list and no error.
    expect(await captureImageToUiPreview(windows, path, AbortSignal.abort())).toEqual([]);
    await expect(captureImageToUiPreview(windows, join(root, "index.html"), never)).rejects.toThrow("invalid preview");
    const elsewhere = createTestFolder();
    writeFileSync(join(elsewhere, "preview.html"), "secret");
    // The file behind the link is a regular one with the right name, so lstat and the name check
    // would accept it. The path check has to notice that the folder leads out of the root.
    symlinkSync(elsewhere, join(root, "link"));
    await expect(captureImageToUiPreview(windows, join(root, "link/preview.html"), never)).rejects.toThrow("leaves");
    // Still the one window of the first capture: the refused calls opened none.
    expect(opened).toHaveLength(1);
  });

  test("must show the pictures that were made for it", async () => {
    const { windows, opened } = createWindows();
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
    // A screenshot of a tiny page serves as the picture, so the browser gets a real PNG that it
    // can decode.
    const picture = await (async () => {
      const page = await openHiddenPage({ width: 64, height: 64, allowsRequest: () => false });
      await page.loadHtml(svg);
      const { png } = await page.capture();
      await page.close();
      return Buffer.from(png);
    })();
    const source = `data:image/png;base64,${picture.toString("base64")}`;
    // The digest is taken over the raw bytes, as the check does after decoding the data address.
    const asset = (role: "hero" | "photo") => [{ role, sha256: createHash("sha256").update(picture).digest("hex") }];
    const check = (body: string, role: "hero" | "photo" = "photo") =>
      verifyImageToUiPreviewAssets(windows, `<!doctype html><body>${body}`, asset(role), never);
    const image = (style: string) => `<img src="${source}" style="${style}">`;

    // Exactly 256 square pixels, the least that counts, and drawn as a background instead of an
    // img element.
    await check(`<div style="width:16px;height:16px;background:url('${source}')"></div>`);
    // The picture starts 2000 pixels down, below the first viewport of 900. That is fine for a
    // photo, but the same page fails for a hero in the next check.
    await check(`<div style="height:2000px"></div>${image("width:900px")}`);
    const unseen = { code: "generation_failed" };
    await expect(check(`<div style="height:2000px"></div>${image("width:900px")}`, "hero")).rejects.toMatchObject(
      unseen,
    );
    // 15 × 17 = 255, one square pixel too few.
    await expect(check(image("width:15px;height:17px"))).rejects.toMatchObject(unseen);
    // The picture itself has full opacity; its parent makes it too faint to count.
    await expect(check(`<div style="opacity:.04">${image("")}</div>`)).rejects.toMatchObject(unseen);
    await expect(check("<p></p>".repeat(10_001))).rejects.toThrow("too complex");
    // Nobody can tell what it would show.
    await expect(check('<script src="https://library.invalid/a.js"></script>')).rejects.toThrow(
      "libraries are missing",
    );
    // Holds for the failed checks too, since the window is closed on every way out of the check.
    expect(opened.every(({ isClosed }) => isClosed)).toBe(true);
  });
});

// Most refused addresses differ from an allowed one in a single detail: a query, a port or an
// unknown parameter. The one with "../" is resolved before it is compared and becomes
// /npm/other@1/x.js, outside the allowed folder.
test.each([
  ["https://cdn.tailwindcss.com", "catalog"],
  ["https://cdn.jsdelivr.net/npm/bootstrap@5.3.2/dist/css/bootstrap.min.css", "catalog"],
  ["https://cdn.jsdelivr.net/npm/bootstrap@5.3.2/dist/css/bootstrap.min.css?v=1", undefined],
  ["https://cdn.jsdelivr.net/npm/other@1.0.0/index.js", undefined],
  ["https://cdn.jsdelivr.net/npm/@ionic/core@7.5.2/dist/ionic/p-4a1b.entry.js", "catalog"],
  ["https://cdn.jsdelivr.net/npm/@ionic/core@7.5.2/dist/ionic/../../../../other@1/x.js", undefined],
  ["https://cdnjs.cloudflare.com/ajax/libs/font-awesome/6.4.0/webfonts/fa-solid-900.woff2", "catalog"],
  ["https://cdnjs.cloudflare.com:444/ajax/libs/font-awesome/6.4.0/webfonts/fa-solid-900.woff2", undefined],
  ["https://api.dicebear.com/7.x/avataaars/svg?seed=Ann&size=64", "image"],
  ["https://api.dicebear.com/7.x/avataaars/svg?seed=Ann&callback=x", undefined],
  ["https://images.unsplash.com/photo-1500?w=800&q=80&fm=webp", "image"],
  ["https://images.unsplash.com/photo-1500?w=800&utm_source=x", undefined],
])("%s is of type %s", (address, type) => {
  expect(offlineResourceType(address)).toBe(type);
});

test("a stand-in picture is loaded as nothing but a picture", () => {
  const address = "https://images.unsplash.com/photo-1500?w=800";
  // A frame is refused for its kind alone. "data" gets as far as the address, whose type "image"
  // then admits only requests of kind "image".
  const admits = (kind: "image" | "data" | "frame") =>
    isAllowedImageToUiPreviewRequest({ address, method: "GET", kind });
  expect([admits("image"), admits("data"), admits("frame")]).toEqual([true, false, false]);
});
