/*
 * Checks the edits to an episode's shots on plain records, without a page. The functions change
 * the draft they are given, so each test builds its own and reads the results from it.
 */
import { expect, test } from "vitest";
import type { DramaAssetRevision } from "../../../../../shared/drama/asset-records.ts";
import { dramaOf, shotOf } from "../drama.fixture.ts";
import { activeReferences, appendNewShot, moveShot, removeShot, setBindings } from "./episode-shots.ts";

const asset = (id: string, mimeType = "image/png"): DramaAssetRevision => ({
  ...{ id, assetId: id, revision: 1, kind: "subject", name: id, uri: `/${id}`, mimeType, createdAt: "" },
});

test("a removed shot stays in the project while another episode shows it", () => {
  const drama = dramaOf("film", { first: ["a", "b"], second: ["b"] });
  drama.shots = [shotOf("a"), shotOf("b")];
  const [first, second] = drama.episodes as [(typeof drama.episodes)[0], (typeof drama.episodes)[0]];
  removeShot(drama, first, "b");
  // The episode loses the shot and its 5 seconds at once, but the project keeps both shots until
  // the second episode drops "b" as well.
  expect([first.shotIds, first.durationMs, drama.shots.length]).toEqual([["a"], 5_000, 2]);
  removeShot(drama, second, "b");
  expect(drama.shots.map(({ id }) => id)).toEqual(["a"]);
});

test("a new shot comes last, and a moved one changes places with its neighbour", () => {
  const drama = dramaOf("film");
  const [episode] = drama.episodes;
  const { id } = appendNewShot(drama, episode!);
  // Two shots of 5 seconds and a new one of 15.
  expect(episode!.durationMs).toBe(25_000);
  moveShot(episode!, id, -1);
  expect(episode!.shotIds).toEqual(["shot-1", id, "shot-2"]);
});

test("only the references of the shot's mode count, and its list of assets follows them", () => {
  const assets = [asset("picture"), asset("film", "video/mp4"), asset("start")];
  const shot = shotOf("shot", { assetRevisionIds: ["film", "picture"] });
  // No bindings are stored yet, so the plain list decides, in its own order and not that of
  // `assets`.
  expect(activeReferences(shot, assets)).toEqual(["film", "picture"]);
  setBindings(shot, [
    { assetRevisionId: "picture", role: "reference_image" },
    { assetRevisionId: "start", role: "first_frame" },
    { assetRevisionId: "start", role: "last_frame" },
  ]);
  // "start" is bound twice, as first and as last frame, but listed once.
  expect(shot.assetRevisionIds).toEqual(["picture", "start"]);
  expect(activeReferences(shot, assets)).toEqual(["picture"]);
  expect(activeReferences({ ...shot, referenceMode: "frames" }, assets)).toEqual(["start"]);
});
