/*
 * Checks that rows citing one site share what was learned about its icon. Each test draws a first
 * row with a broken main address, waits for the image's own events to settle the outcome, then
 * draws a second row of the same origin. Outcomes outlive a test, so each test needs an origin of
 * its own.
 */
import { expect, test } from "vitest";
import { element } from "../element.ts";
import { renderToolTimelineIcon } from "./site-icons.ts";

const broken = "data:image/png,broken";
const working = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>')}`;

function siteIcon(url: string, faviconFallbackUrl: string): HTMLElement {
  const holder = document.body.appendChild(element("span"));
  renderToolTimelineIcon(holder, "ri-global-line", {
    url,
    title: "",
    domain: "",
    faviconUrl: broken,
    faviconFallbackUrl,
  });
  return holder;
}

test("a later row of a site goes straight to the address that worked", async () => {
  const first = siteIcon("https://one.invalid/a", working);
  // The class is present while an address is being tried, so its removal marks the load of the
  // second one.
  await expect.poll(() => first.matches(".is-fallback")).toBe(false);
  const later = siteIcon("https://one.invalid/b", working);
  // Read without polling: a known icon must show from the first drawing.
  expect([later.matches(".is-fallback"), later.querySelector("img")?.src]).toEqual([false, working]);
});

test("a site whose icon failed is never asked again", async () => {
  const first = siteIcon("https://two.invalid/a", "");
  await expect.poll(() => first.querySelector("img")).toBeNull();
  expect(siteIcon("https://two.invalid/b", "").querySelector("img")).toBeNull();
});
