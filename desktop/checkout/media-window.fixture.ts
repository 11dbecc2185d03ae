// A process that opens a window on a page of a registered scheme and prints what the page did with a video of another.

import { join } from "node:path";
import { respondWithFile } from "../../host/core/http/file-response.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const folder = process.argv[2] ?? "";
const desktop = createTestDesktop(folder);
/**
 * The page may take media and fetched data from `clips:` alone.
 */
const policy = "default-src 'none'; media-src clips:; connect-src clips:";
desktop.schemes.register(
  "pages",
  () =>
    new Response("<video muted></video><input>", {
      headers: { "content-type": "text/html", "content-security-policy": policy },
    }),
);
// Only the path picks the file: `/clip.webm` is read from the folder, whatever host the address
// names. The page belongs to another scheme, so its fetch needs the header that allows any origin.
desktop.schemes.register("clips", (request) =>
  respondWithFile(join(folder, new URL(request.url).pathname), request, {
    "content-type": "video/webm",
    "access-control-allow-origin": "*",
  }),
);
await desktop.application.whenReady();
const outside: string[] = [];
const window = await openTestWindow(desktop, (address) => outside.push(address));
/**
 * Stops listening first, because the reload further down finishes loading again and would run all
 * of this a second time.
 */
const stopListening = window.finishedLoading.on(async () => {
  stopListening();
  // An entry of `menus` is false if something has prevented that element's context menu. The last
  // pause gives the two attempts to leave time to reach `outside`, and the path then shows whether
  // the page has stayed.
  const seen = await window.runScript(`(async () => {
    const video = document.querySelector("video");
    video.src = "clips://shelf/clip.webm";
    await new Promise((resolve, reject) => { video.onloadedmetadata = resolve; video.onerror = reject; });
    video.currentTime = 1.5;
    await new Promise((resolve) => { video.onseeked = resolve; });
    const { status } = await fetch("clips://shelf/clip.webm", { headers: { range: "bytes=0-99" } });
    const openMenu = (element) => element.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
    const menus = [video, document.querySelector("input")].map(openMenu);
    window.open("https://example.org/a");
    location.href = "https://example.org/b";
    await new Promise((resolve) => setTimeout(resolve, 200));
    return { source: video.getAttribute("src"), time: video.currentTime, status, menus, address: location.pathname };
  })()`);
  // Asked without awaiting, so that the question is still open when the page reloads; the printed
  // answer shows what became of it.
  const answer = desktop.dialogs.ask({ title: "Delete?", message: "It is gone then.", buttons: ["Delete", "Keep"] });
  await window.runScript("new Promise((resolve) => setTimeout(resolve, 200)).then(() => void location.reload())");
  console.log(JSON.stringify({ ...(seen as object), outside, answerAfterReload: await answer }));
  desktop.application.quit();
});
await window.load("pages://page/index.html");
