/*
 * Runs the favourites without an account against the real localStorage of a page: reading a
 * damaged list, adding, removing, and the focus after a removal.
 */
import { expect, test } from "vitest";
import { createPicturesStudio } from "../references/pictures.fixture.ts";
import { readPromptCorvantaFavorites, togglePromptCorvantaFavorite } from "./favourites.ts";

const KEY = "corvanta.library-favourites";

test("without an account the favourites are kept on this machine, and the focus outlives a removed card", async () => {
  const studio = createPicturesStudio();
  const libraryView = document.body.appendChild(document.createElement("div"));
  libraryView.innerHTML = `<button id="prompt-library-tab-favorites"></button>`;
  Object.assign(studio, { elements: { libraryView } });
  // An empty text, a number and a duplicate are dropped on reading; "a" keeps its first place.
  localStorage.setItem(KEY, '["a", "", 7, "a", "b"]');
  expect(readPromptCorvantaFavorites(studio)).toEqual(["a", "b"]);
  await togglePromptCorvantaFavorite(studio, "c");
  studio.panelState.library.favoritesOnly = true;
  await togglePromptCorvantaFavorite(studio, "a");
  expect([studio.panelState.library.favoriteSlugs, localStorage.getItem(KEY)]).toEqual([["b", "c"], '["b","c"]']);
  // The second toggle shrank the list from three to two with `favoritesOnly` on, so the focus went
  // to the tab.
  expect(document.activeElement).toBe(libraryView.firstElementChild);
  libraryView.remove();

  localStorage.setItem(KEY, '{"a": 1}');
  expect(readPromptCorvantaFavorites(studio)).toEqual([]);
});
