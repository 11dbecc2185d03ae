/*
 * Tests two helpers through the DOM: the mark on the control to press next, and the dialog that
 * confirms a deletion.
 */
import { expect, test, vi } from "vitest";
import { attachCorvantaClickGuidance } from "./click-guidance.ts";
import { openDramaDeleteConfirmation } from "./delete-confirmation.ts";

test("the control to press next is marked once, and no longer when its own action runs", () => {
  const target = document.body.appendChild(document.createElement("button"));
  const borders = () => target.querySelectorAll("[data-click-guidance-border]").length;
  const dispose = attachCorvantaClickGuidance(target);
  // A second call for the same element hands back the first `dispose` and adds no second border.
  expect(attachCorvantaClickGuidance(target)).toBe(dispose);
  expect(borders()).toBe(1);
  // This removes the border along with the other children, so the next call has to put it back.
  target.replaceChildren("开始");
  attachCorvantaClickGuidance(target, { animate: false });
  expect([borders(), target.dataset.clickGuidance]).toEqual([1, "static"]);

  const seen = vi.fn(() => [borders(), target.className]);
  // Records what the control's own listener finds: the border and the class must be gone by then.
  target.addEventListener("click", seen);
  target.click();
  expect(seen).toHaveReturnedWith([0, ""]);
});

test("a deletion that fails says why and can be tried again; Enter alone deletes nothing", async () => {
  const onConfirm = vi
    .fn<() => Promise<void>>()
    .mockRejectedValueOnce(new Error("短剧项目不存在"))
    .mockResolvedValueOnce();
  openDramaDeleteConfirmation({ title: "删除项目？", description: "", details: [["镜头", "3"]], onConfirm });
  const dialog = document.querySelector("dialog")!;
  const [cancel, confirm] = dialog.querySelectorAll<HTMLButtonElement>(".actions button");
  // Focus starts on the cancel button, so Enter doesn't confirm.
  expect(document.activeElement).toBe(cancel);
  confirm!.click();
  await vi.waitFor(() => expect(dialog.textContent).toContain("短剧项目不存在"));
  confirm!.click();
  await vi.waitFor(() => expect(dialog.isConnected).toBe(false));
});
