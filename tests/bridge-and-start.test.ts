/*
 * Drives the started application from outside. The first test asks the page, frames inside it and
 * a worker what each can reach; the second starts two processes on one data folder. The hook
 * before each test begins a walk of its own, and the hook after it ends what that walk launched
 * and removes its data, so a failed test leaves no process behind for the next.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { beginWalk, ended, opened, type Walk } from "./application.ts";

let walk: Walk;
beforeEach(async () => {
  walk = await beginWalk();
});
afterEach(() => walk.end());

test("the bridge answers the window's own page and nobody else", async () => {
  const { page } = await walk.start();
  await expect(page.evaluate(() => corvantaApi.getShellInfo())).resolves.toMatchObject({ appName: "Corvanta" });

  const fromFrame = await page.evaluate(async () => {
    const frame = document.createElement("iframe");
    frame.src = location.href;
    document.body.append(frame);
    // The listener is added in the same run of code as the append, before the frame's load event
    // can fire.
    await new Promise((resolve) => frame.addEventListener("load", resolve));
    const inner = frame.contentWindow as unknown as {
      corvantaApi?: unknown;
      corvantaDesktop(message: object): Promise<{ failure?: string }>;
    };
    // A refusal comes back as an answer with a failure text, not as a rejection, so it can be
    // returned and compared.
    const answer = await inner.corvantaDesktop({ kind: "request", channel: "desktop:get-shell-info", args: [] });
    return { hasBridge: inner.corvantaApi !== undefined, failure: answer.failure };
  });
  expect(fromFrame).toEqual({ hasBridge: false, failure: "Error: Unauthorized renderer" });

  // Without the sandbox that its element would carry: the frame page must be safe by itself.
  const fromPreview = await page.evaluate(async (gateway) => {
    const frame = Object.assign(document.createElement("iframe"), { src: "preview-frame.html?ticket" });
    const html = `<script type="module">
      const attempt = async (act) => { try { return await act(); } catch (error) { return error.name; } };
      parent.postMessage({
        origin,
        evaluated: eval("6 * 7"),
        own: typeof corvantaApi,
        parent: await attempt(() => typeof parent.corvantaApi),
        request: (await corvantaDesktop({ kind: "request", channel: "desktop:get-shell-info", args: [] })).failure,
        loopback: await attempt(() => fetch("${gateway}", { mode: "no-cors" }).then(() => "reached")),
      }, "*");
    </script>`;
    document.body.append(frame);
    return new Promise((resolve) =>
      addEventListener("message", ({ data }) => {
        // The frame speaks first. Its waiting message is answered with the ticket from its address
        // and the HTML, messages with another stage are passed over, and the first without a stage
        // is the script's result.
        if (data.stage === "waiting") frame.contentWindow!.postMessage({ previewTicket: "ticket", html }, "*");
        else if (!data.stage) resolve(data);
      }),
    );
  }, walk.gateway.origin);
  // An opaque origin reads as the string null, so touching the parent's property throws. A no-cors
  // fetch needs no consent from the gateway: had it got through, loopback would be "reached".
  expect(fromPreview).toEqual({
    origin: "null",
    evaluated: 42,
    own: "undefined",
    parent: "SecurityError",
    request: "Error: Unauthorized renderer",
    loopback: "TypeError",
  });

  const inMainPage = await page.evaluate(async () => {
    document.body.append(Object.assign(document.createElement("script"), { text: "document.title = 'inline'" }));
    const address = (text: string) => URL.createObjectURL(new Blob([text], { type: "text/javascript" }));
    // A failed compile is turned into text by String, so the worker posts a message either way and
    // the wait below ends.
    const worker = new Worker(
      address(
        "WebAssembly.compile(new Uint8Array([0, 97, 115, 109, 1, 0, 0, 0])).then(() => 'compiled', String).then(postMessage)",
      ),
    );
    const { data } = await new Promise<MessageEvent>((resolve) => worker.addEventListener("message", resolve));
    return [document.title === "inline", data, await (await fetch(address("model"))).text()];
  });
  expect(inMainPage).toEqual([false, "compiled", "model"]);

  // A page that the application hasn't opened doesn't stay.
  await page.context().newPage();
  await expect.poll(() => page.context().pages()).toEqual([page]);
});

test("two starts at once open one window", async () => {
  const starts = [walk.launch(), walk.launch()];
  // Either process may be the one that gives way, so the first to end is taken as that one and the
  // other is found by exclusion.
  const first = await Promise.race(starts.map((start) => ended(start.child).then(() => start)));
  expect(first.output()).toContain("open already");
  const running = starts.find((start) => start !== first) as typeof first;
  await opened(running);
  running.child.kill("SIGTERM");
  await ended(running.child);
  expect(running.output()).not.toContain("already");
});
