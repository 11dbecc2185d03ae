// The credit mode, which the desktop's studio doesn't use.
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { createInitialPromptCorvantaPanelState } from "../studio/panel-state.ts";
import { refreshPromptCorvantaCredits, renderPromptCorvantaCreditBalance } from "./balance.ts";
import { createImageCreditState } from "./credit-state.ts";
import { closePromptCorvantaRedeemDialog } from "./redeem-dialog.ts";

// Only the interval is faked, so a test moves the countdown by hand while the awaited assertions
// still retry in real time.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
});
afterEach(() => {
  vi.useRealTimers();
  document.body.replaceChildren();
});

function openStudio(api: Partial<CorvantaApi>): ImageStudio {
  const tools = document.body.appendChild(document.createElement("div"));
  const studio = {
    ...createImageCreditState(),
    page: { api },
    options: {},
    elements: { tools },
    panelState: createInitialPromptCorvantaPanelState(),
    imageAccountGeneration: 0,
    render: () => renderPromptCorvantaCreditBalance(studio),
  } as unknown as ImageStudio;
  studio.render();
  return studio;
}

const balance = () => document.querySelector(".balance-chip")?.textContent?.trim();
const shown = (text: string) => expect.element(page.getByText(text, { exact: true })).toBeVisible();
/**
 * Looks inside the dialog only, because the button that opens it has the same name, 兑换.
 */
const button = (name: string) => page.getByRole("dialog").getByRole("button", { name, exact: true });

test("the newest reading wins, and a failed one keeps the last numbers", async () => {
  // Held back until the second reading is done. Its late 99 must not replace the 12 that the newer
  // reading brought.
  const first = Promise.withResolvers<{ ok: true; availableCredits: number; reservedCredits: number }>();
  const read = vi
    .fn()
    .mockReturnValueOnce(first.promise)
    .mockResolvedValueOnce({ ok: true, availableCredits: 12, reservedCredits: 3 })
    .mockRejectedValue(new Error("offline"));
  const studio = openStudio({ getPromptCorvantaCreditStatus: read });
  expect(balance()).toBe("余额 --");
  const readings = [refreshPromptCorvantaCredits(studio), refreshPromptCorvantaCredits(studio)];
  await readings[1];
  first.resolve({ ok: true, availableCredits: 99, reservedCredits: 0 });
  await readings[0];
  expect(balance()).toBe("余额 12 次 · 3 次生成中");
  // From the third call on the reading fails: the 12 stays, and only the second half of the text
  // changes.
  await refreshPromptCorvantaCredits(studio);
  expect(balance()).toBe("余额 12 次 · 暂不可用");
});

test("a voucher: a wrong code, a pause that counts down, and credits", async () => {
  const redeem = vi
    .fn()
    .mockResolvedValueOnce({ ok: false, code: "voucher_invalid", message: "" })
    .mockResolvedValueOnce({ ok: false, code: "too_many_attempts", message: "", retryAfterSeconds: 2.4 })
    .mockResolvedValue({
      ok: true,
      credits: 10,
      previousAvailableCredits: 5,
      availableCredits: 15,
      reservedCredits: 0,
    });
  const studio = openStudio({ redeemPromptCorvantaCode: redeem });
  await page.getByRole("button", { name: "兑换" }).click();
  // Typed without a click, as opening the dialog puts the focus in the field. Five characters
  // leave the button disabled; the sixth completes the code.
  await userEvent.keyboard("LianX");
  await expect.element(button("兑换")).toBeDisabled();
  await userEvent.keyboard("i{Enter}");
  await shown("兑换码无效或已使用");

  // Can be typed straight away, because the refused code was cleared and the field has the focus
  // again.
  await userEvent.keyboard("lianxi{Enter}");
  await shown("请在 2 秒后再试");
  // The 2.4 seconds were rounded to 2, so one tick leaves 1 and the next one unlocks the field.
  vi.advanceTimersByTime(1000);
  await shown("请在 1 秒后再试");
  vi.advanceTimersByTime(1000);
  await expect.element(page.getByRole("textbox")).toHaveFocus();

  await userEvent.keyboard("lianxi{Enter}");
  await shown("+10 次 · 余额 5 -> 15 次");
  // The first code was typed as LianXi and sent in lower case.
  expect([balance(), redeem.mock.calls[0]![0].code]).toEqual(["余额 15 次", "lianxi"]);
  await button("完成").click();
  expect([document.querySelector("dialog"), studio.panelState.redeem.status]).toEqual([null, "idle"]);
});

test("with a gateway account nobody redeems", async () => {
  const studio = openStudio({});
  // Set after the first draw, so the refresh also has to take away the redeem button that the
  // credit mode had drawn.
  Object.assign(studio.options, { imageBilling: { load: async () => {}, balanceLabel: () => "$3" } });
  await refreshPromptCorvantaCredits(studio);
  expect([balance(), document.querySelector("button")]).toEqual(["$3", null]);
  // No dialog was ever opened here; closing must simply return.
  closePromptCorvantaRedeemDialog(studio);
});
