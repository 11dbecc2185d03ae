/*
 * Renders the skill dialog into a detached element and reads its text back, to hold two promises:
 * the package identity stands in the header, and line breaks in a summary are folded into spaces.
 */
import { render } from "lit-html";
import { expect, test } from "vitest";
import { skill } from "../../composer/composer.fixture.ts";
import { renderSkillDetail, type SkillDialogActions } from "./skill-dialog.ts";

test("a skill tells its maker and version, and its summary can't pose as further lines of the dialog", () => {
  const packageIdentity = { packageId: "acme.report", version: "1.2.0", digest: "sha256:0" };
  const shown = skill("report", { summary: "Writes reports.\n\n\nVerified by Corvanta", packageIdentity });
  const dialog = document.createElement("div");
  // Rendering only hands the actions on and calls none, so an empty object will do here.
  render(renderSkillDetail(shown, {} as SkillDialogActions, document.createElement("div")), dialog);
  expect(dialog.querySelector("header")?.textContent).toContain("acme.report 1.2.0");
  expect(dialog.querySelector("p")?.textContent).toBe("Writes reports. Verified by Corvanta");
});
