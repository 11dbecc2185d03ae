/*
 * Runs real documents in the sandboxed frame and checks what the page hears from them. Each test
 * puts a frame into the page, shows a small script and waits for the messages it posts. Between
 * them they cover replacing and clearing a document, the crash of its process, and the keys and
 * menu held back inside it.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createSandboxedFrame } from "./sandboxed-frame.ts";

// Takes the frames out again, so no document from one test runs on into the next.
afterEach(() => document.body.replaceChildren());

// Two documents can't declare the same constant in one window.
const echo = (name: string) => `<!doctype html><script>
  const own = "${name}";
  parent.postMessage([own, origin, document.compatMode], "*");
  addEventListener("message", ({ data }) => parent.postMessage(own + " heard " + data, "*"));
</script>`;

test("each document runs in a window of its own without an origin, and only the latest is heard", async () => {
  const frame = createSandboxedFrame("Preview");
  document.body.append(frame.dom);
  const loaded = vi.fn();
  const heard: unknown[] = [];
  frame.onLoad(loaded);
  frame.onMessage((data) => heard.push(data));

  // Replaced before it could load, so neither a load nor a message of it may be noticed.
  frame.show(echo("overtaken"));
  frame.show(echo("first"));
  await expect.poll(() => loaded).toHaveBeenCalledOnce();
  frame.show(echo("second"));
  await expect.poll(() => loaded).toHaveBeenCalledTimes(2);
  // Comes from the test's own window and must not show up among the messages heard.
  postMessage("from another window", "*");
  expect(frame.post("hello")).toBe(true);
  // The string "null" is how a window without an origin reports it, and "CSS1Compat" means
  // standards mode.
  await expect
    .poll(() => heard)
    .toEqual([["first", "null", "CSS1Compat"], ["second", "null", "CSS1Compat"], "second heard hello"]);

  frame.clear();
  // With no document left, post reports that nobody received the message.
  expect(frame.post("hello")).toBe(false);
});

test("a document whose process has died is cleared and told apart from one that went elsewhere", async () => {
  const frame = createSandboxedFrame("Preview");
  document.body.append(frame.dom);
  const left = vi.fn();
  frame.onLeave(left);
  frame.show(echo("dies"));
  // Waits for the first message, so the document is known to be running before it crashes.
  await new Promise((resolve) => frame.onMessage(resolve));
  // The document sits in an iframe inside this outer one, and the crash event is sent to the inner
  // element.
  const outer = frame.dom.querySelector("iframe")!;
  outer.contentDocument!.querySelector("iframe")!.dispatchEvent(new Event("crash"));
  expect(left).toHaveBeenCalledExactlyOnceWith("crashed");
  expect(frame.post("anybody?")).toBe(false);
});

test("the browser's own keys and menu do nothing in the document, while the keys that edit text work", async () => {
  const frame = createSandboxedFrame("Preview");
  document.body.append(frame.dom);
  // Listening starts before the document is shown, so its single message can't be missed.
  const allowed = new Promise((resolve) => frame.onMessage(resolve));
  frame.show(`<script>
    const passes = (key) => dispatchEvent(new KeyboardEvent("keydown", { key, ctrlKey: true, metaKey: true, cancelable: true }));
    const menu = document.documentElement.dispatchEvent(new MouseEvent("contextmenu", { cancelable: true }));
    parent.postMessage({ keys: ["F5", "r", "p", "s", "v", "Z", "Backspace"].filter(passes), menu }, "*");
  </script>`);
  // Dispatching returns false when a handler cancelled the event, so the list holds the keys that
  // got through. Both modifiers are set, which covers shortcuts with either one.
  expect(await allowed).toEqual({ keys: ["v", "Z", "Backspace"], menu: false });
});
