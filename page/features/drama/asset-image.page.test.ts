/*
 * Runs createAssetImages on a real film in a browser, to see that a frame is made of it, shared,
 * and not held up by a broken film.
 */
import { afterEach, expect, test, vi } from "vitest";
import film from "../../../resources/drama-tutorial/film.mp4?url";
import { createAssetImages } from "./asset-image.ts";

const filmAddress = vi.fn(async () => film);
/**
 * The source of thumbnails always rejects, so a film that wrongly took that way would fail.
 */
const images = createAssetImages(() => Promise.reject(new Error("no picture")), filmAddress);
afterEach(() => images.drop());

test("a film is shown by one small frame, which is read once", async () => {
  const clip = { id: "attempt-1", uri: "/films/film.mp4", mimeType: "video/mp4" };
  // Both ask before the first has an answer, so they must share its promise.
  const addresses = await Promise.all([images.address(clip), images.address(clip)]);
  expect(addresses[0]).toBe(addresses[1]);
  expect(filmAddress).toHaveBeenCalledTimes(1);
  const picture = new Image();
  picture.src = addresses[0]!;
  await picture.decode();
  expect([picture.naturalWidth, picture.naturalHeight]).toEqual([480, 270]);
});

test("a film that can't be opened holds up no other", async () => {
  // Films are read one after another, and the first failure mustn't stop the queue.
  filmAddress.mockRejectedValueOnce(new Error("gone"));
  const broken = images.address({ id: "attempt-2", uri: "/films/gone.mp4", mimeType: "video/mp4" });
  const whole = images.address({ id: "attempt-3", uri: "/films/film.mp4", mimeType: "video/mp4" });
  await expect(broken).rejects.toThrow("gone");
  expect(await whole).toMatch(/^blob:/);
});
