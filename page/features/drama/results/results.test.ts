/*
 * Checks which shots `shotsToOrder` picks and which `regenerate` flag it returns, for films whose
 * attempts and review reasons differ.
 */
import { expect, test } from "vitest";
import { attemptAt, quickFilm } from "../quick/quick-film.fixture.ts";
import { shotsToOrder } from "./shots-to-order.ts";

test("finished shots are paid for again only on request or after a review, running ones never", () => {
  const { shots } = quickFilm();
  const [first, second, third] = shots;
  // The first shot failed and then succeeded. Its latest attempt decides, so it counts as
  // finished.
  const project = quickFilm({
    shots: [first!, { ...second!, reviewReason: "设定已更新" }, third!],
    generationAttempts: [
      attemptAt(first!, "failed"),
      attemptAt(first!, "succeeded"),
      attemptAt(second!, "succeeded"),
      attemptAt(third!, "running"),
    ],
  });
  const ids = shots.map(({ id }) => id);
  const order = (...options: [string[], boolean]) => {
    const { shots: ordered, regenerate } = shotsToOrder(project, ...options);
    return [ordered.map(({ id }) => id), regenerate];
  };
  // The flag comes back true although false went in, because the one shot picked already has a
  // clip.
  expect(order(ids, false)).toEqual([["shot-2"], true]);
  expect(order(ids, true)).toEqual([["shot-1", "shot-2"], true]);
  expect(order(["shot-1"], false)).toEqual([[], false]);
});

test("a clip that was made after the review was asked for isn't paid for again", () => {
  const film = quickFilm();
  const reviewed = { ...film.shots[0]!, reviewReason: "设定已更新" };
  const order = (shot: typeof reviewed) =>
    shotsToOrder({ ...film, shots: [shot], generationAttempts: [attemptAt(reviewed, "succeeded")] }, ["shot-1"], false);
  expect(order(reviewed).shots).toEqual([]);
  // The review reason still matches, but the asset revisions differ from those submitted, so the
  // clip no longer answers the review.
  expect(order({ ...reviewed, assetRevisionIds: ["girl@3"] }).shots).toHaveLength(1);
});
