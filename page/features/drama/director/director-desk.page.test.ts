/*
 * Runs the director desk in a real browser, with a frame of the same origin in place of the desk's
 * own page. The tests speak from inside that frame and listen there for requests, so messages take
 * the same way through window, origin and nonce checks as in use. Each test opens an overlay
 * through `dispose`, which the clean-up calls afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { openDramaDirector } from "./director-desk.ts";
import "../../../styles/tokens.css";
import "../../../styles/base.css";
import "../../../controls/controls.css";

/**
 * The address shares the page's origin. Otherwise the tests could neither read the frame's
 * location nor run code in it.
 */
const ensure = vi.fn(async () => ({ url: `${location.origin}/desk` }));
const save = vi.fn(async (_document: unknown) => {});
const capture = vi.fn(async (_dataUrl: string) => {});
const onClose = vi.fn();
let dispose = () => {};

// Only timeouts are faked, so that the 30 seconds of a load can pass in one step.
beforeEach(() => vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
// Disposing comes first, while the overlay is still in the document and the timers that it clears
// are still the faked ones.
afterEach(() => {
  dispose();
  vi.useRealTimers();
  vi.clearAllMocks();
  document.body.replaceChildren();
});

/** Opens the desk and waits until its frame has an address. */
async function open(): Promise<void> {
  // The studio element must exist before opening, as the desk looks it up once and makes it inert.
  document.body.innerHTML = '<div class="drama-studio"></div>';
  const shot = { projectId: "film", shotId: "shot-1", shotLabel: "镜头 01" };
  dispose = openDramaDirector({ container: document.body, ...shot, ensure, save, capture, onClose });
  await loaded();
}

const frame = () => document.querySelector("iframe")!;
/** After a new load, the frame shows the desk of the one before for a while. */
const loaded = () =>
  expect.poll(() => frame().src.includes("/desk") && frame().contentWindow?.location.href === frame().src).toBe(true);
/**
 * Read anew at each call, because each load puts another nonce into the frame's address.
 */
const nonce = () => new URL(frame().src).searchParams.get("nonce")!;
const button = (name: string) => page.getByRole("button", { name });
const note = () => document.querySelector("[data-director-feedback]")!.textContent;

/** Speaks from inside the frame, as the desk's page does. */
function say(type: string, payload: object = {}, bridgeNonce = nonce()): void {
  const message = JSON.stringify({ bridgeNonce, message: { type, payload } });
  // The code has to run in the frame: then the event's source is the frame's window, which the
  // desk line demands. A message posted by the test itself would have the test's window as its
  // source.
  const desk = frame().contentWindow as unknown as { eval(code: string): void };
  desk.eval(`parent.postMessage(${message}, "*")`);
}

/** The next request that reaches the desk. */
function nextRequest(): Promise<{ requestId: string; action: string; options: object }> {
  const { promise, resolve } = Promise.withResolvers<{ requestId: string; action: string; options: object }>();
  // Listens for one message only, so it has to be called again, before the click, for each further
  // request.
  frame().contentWindow!.addEventListener("message", ({ data }) => resolve(data.message.payload), { once: true });
  return promise;
}

test("saves the cameras of the desk to the shot, and its first frame", async () => {
  await open();
  await expect.element(button("保存机位到此镜头")).toBeDisabled();
  expect(document.querySelector<HTMLElement>(".drama-studio")!.inert).toBe(true);
  say("fablyn:director-desk-ready");

  // The listener is in place before the click, since the request is posted during it.
  let request = nextRequest();
  await button("保存机位到此镜头").click();
  expect(await request).toMatchObject({ action: "project.get", options: {} });
  say("fablyn:director-desk:response", { requestId: (await request).requestId, ok: true, data: { cameras: 1 } });
  await expect.element(button("已保存机位 ✓")).toBeEnabled();
  expect(save).toHaveBeenCalledWith({ cameras: 1 });

  request = nextRequest();
  await button("取首帧作参考").click();
  expect(await request).toMatchObject({ action: "export.frame", options: { position: "first", quality: "720p" } });
  const answer = { requestId: (await request).requestId, ok: true, data: { dataUrl: "data:image/png;base64,AA" } };
  say("fablyn:director-desk:response", answer);
  await expect.poll(note).toBe("机位首帧已加入当前镜头参考");
  expect(capture).toHaveBeenCalledWith("data:image/png;base64,AA");
});

test("hears only the desk of the current load", async () => {
  await open();
  // Right nonce but wrong window: this one comes from the page itself. The next has the right
  // window and a wrong nonce.
  postMessage({ bridgeNonce: nonce(), message: { type: "fablyn:director-desk-ready" } }, "*");
  say("fablyn:director-desk-ready", {}, "another nonce");
  const earlier = nonce();
  // Reaches the load's time limit exactly. The line is then hung up, so even a correct message
  // from the frame no longer counts.
  vi.advanceTimersByTime(30_000);
  await expect.element(page.getByText("场景加载超时，请重新加载。已有的分镜与素材已保留。")).toBeVisible();
  say("fablyn:director-desk-ready");
  await expect.element(button("保存机位到此镜头")).toBeDisabled();

  await button("重新加载").click();
  await expect.poll(() => frame().src).not.toContain(earlier);
  await loaded();
  // The new load has its own nonce, so a message with the earlier one is dropped although window
  // and origin fit.
  say("fablyn:director-desk-ready", {}, earlier);
  await expect.element(button("保存机位到此镜头")).toBeDisabled();
  say("fablyn:director-desk-ready");
  await expect.element(button("保存机位到此镜头")).toBeEnabled();
});

test("keeps the shot as it is when the desk is left before it answers", async () => {
  await open();
  say("fablyn:director-desk-ready");
  const request = nextRequest();
  await button("保存机位到此镜头").click();
  await request;
  // Leaving rejects the pending request, so the answer that `save` waits for never comes and
  // nothing is stored.
  await button("返回分镜").click();
  expect(onClose).toHaveBeenCalledTimes(1);
  expect(document.querySelector("iframe")).toBeNull();
  expect(document.querySelector<HTMLElement>(".drama-studio")!.inert).toBe(false);
  expect(save).not.toHaveBeenCalled();
});

// One address for each way to fail: a loopback host with the wrong protocol, a host that isn't
// loopback, and a text that can't be parsed.
test.each(["https://127.0.0.1/desk", "http://desk.example/", "not an address"])("refuses %s", async (url) => {
  ensure.mockResolvedValueOnce({ url });
  document.body.innerHTML = "";
  dispose = openDramaDirector({ container: document.body, projectId: "film", shotId: "shot-1", ensure, save });
  await expect.element(page.getByText("导演台地址无效，请重新加载。")).toBeVisible();
});
