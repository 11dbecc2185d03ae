/*
 * Checks that pausing a thread tells the user when ordered media goes on regardless. The last
 * message holds a video gallery, whose status decides whether the toast appears.
 */
import { expect, test } from "vitest";
import { bootstrapData, openPage, sessionResponse, storedSession } from "../../fake-bridge.fixture.ts";
import { state } from "../../state.ts";
import { handleSessionExecutionControl } from "./control-commands.ts";

test.each([
  ["generating", true],
  ["completed", false],
] as const)("a pause in a thread whose ordered video is %s says that it goes on: %s", async (status, isSaid) => {
  const items = [{ id: "video", path: "", status }];
  const blocks = [{ kind: "video_gallery" as const, galleryId: "video", items }];
  const message = { id: "gallery", role: "assistant" as const, title: "", content: "", timestampLabel: "", blocks };
  const session = storedSession("viewed", { messages: [message] });
  openPage({
    pauseSession: async () => sessionResponse(session),
    getBootstrapData: async () => bootstrapData({ starterSession: session }),
  });
  // Toasts of an earlier case would otherwise be read as this one's.
  document.querySelector(".toasts")?.replaceChildren();
  state.bootstrap = bootstrapData();
  state.session = session;
  // The toast is raised before this resolves, so it can be read right after.
  await handleSessionExecutionControl("pause");
  const said = document.querySelector(".toasts")?.textContent ?? "";
  expect(said.includes("无法暂停")).toBe(isSaid);
});
