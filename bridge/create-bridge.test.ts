/*
 * Checks the bridge against a fake transport: that the tables don't collide, that requests and
 * subscriptions pass through, and that failures of a cloud phone become errors with a code and a
 * sentence. Each test that opens a bridge gets its own listeners and event target, so nothing
 * carries over.
 */
import { expect, test, vi } from "vitest";
import { DEFAULT_CHANNELS } from "./bridge-api.ts";
import { imageToUiMembers } from "./channels/image-to-ui.ts";
import { createBridge } from "./create-bridge.ts";
import type { Member } from "./members.ts";
import { monsterOverlayMembers } from "./overlay-bridge.ts";

function openBridge(answer?: unknown) {
  const listeners = new Map<string, (payload: unknown) => void>();
  const page = new EventTarget();
  const transport = {
    request: vi.fn(async () => answer),
    send: vi.fn(),
    listen: vi.fn((channel: string, listener: (payload: unknown) => void) => {
      // Holds one listener for a channel; a second subscription to it would replace the first.
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    }),
    pathForFile: async () => "",
  };
  return { api: createBridge(transport, page), transport, listeners, page };
}

test("no name and no channel stands for two things", () => {
  const tables = Object.values(DEFAULT_CHANNELS);
  const names = tables.flatMap((table) => Object.keys(table));
  // The image and overlay tables join only the channel check: their members don't sit beside the
  // others on the page's object, but their channels must still be distinct.
  const members = [...tables, imageToUiMembers, monsterOverlayMembers].flatMap((table) => Object.values<Member>(table));
  // A set drops repeats, so a name used twice makes it smaller than the list. In the bridge the
  // later member would silently replace the earlier.
  expect(new Set(names).size).toBe(names.length);
  expect(new Set(members.map((member) => member.channel)).size).toBe(members.length);
});

test("requests carry their arguments, subscriptions hear the payload until they are removed", async () => {
  const { api, transport, listeners, page } = openBridge([{ id: "a" }]);
  await expect(api.readSessions(["a"])).resolves.toEqual([{ id: "a" }]);
  expect(transport.request).toHaveBeenCalledWith("session:read-sessions", ["a"]);

  const heard = vi.fn();
  const stop = api.onMenuAction(heard);
  // Were nothing subscribed, the optional call would do nothing and the next expectation would
  // fail.
  listeners.get("desktop:menu-action")?.("open-help");
  expect(heard).toHaveBeenCalledWith("open-help");
  stop();
  expect(listeners.size).toBe(0);

  page.dispatchEvent(new Event("online"));
  expect(transport.send).toHaveBeenCalledExactlyOnceWith("desktop:update-connectivity-restored");
});

// Every plain object inherits `constructor`, so this row fails if the code is looked up by more
// than own keys.
test.each([
  ["rate_limited", "rate_limited", "请求过于频繁，请稍后再试。"],
  ["constructor", "unavailable", "暂时无法连接设备服务，请检查网络后重试。"],
])("a cloud phone's failure %s reaches the page as %s", async (sent, code, message) => {
  const { api } = openBridge({ ok: false, error: { code: sent } });
  await expect(api.phoneAgentRedeemCode("123")).rejects.toMatchObject({ code, message });
});
