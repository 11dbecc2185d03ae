/*
 * Draws the offer into a loose element, without a film and then with one, and follows its button
 * to the address handed to the page's API.
 */
import { render } from "lit-html";
import { expect, test, vi } from "vitest";
import settings from "../../../../../resources/gateway.json" with { type: "json" };
import { createTestImageStudio } from "../../revision/image-studio.fixture.ts";
import { libraryPromotion } from "./promotion.ts";

test("an offer is shown only where the settings name its film, and leads to its page", () => {
  const openExternalUrl = vi.fn();
  const studio = createTestImageStudio([{}], { api: { openExternalUrl } });
  // Film and address are set here, so the test doesn't depend on what the settings hold for them.
  const offer = { ...settings.libraryPromotion, film: "data:video/mp4;base64,AA==", address: "https://example.com/" };
  const place = document.createElement("div");
  render(libraryPromotion(studio, { ...offer, film: "" }), place);
  expect(place.childElementCount).toBe(0);
  render(libraryPromotion(studio, offer), place);
  place.querySelector("button")!.click();
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith("https://example.com/");
});
