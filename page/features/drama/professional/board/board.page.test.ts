/*
 * Drives the whole canvas in a real browser, with true pointer and keyboard input, and checks both
 * what is on screen and what the draft holds. Each test opens its own canvas into the shared
 * `open`, which the helpers read, so they work only after that. Clean-up disposes of the canvas
 * before it empties the page.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../../../styles/page.css";
import { assetOf, openTestCanvas, type TestCanvas } from "../canvas.fixture.ts";
import { dramaOf, shotOf } from "../drama.fixture.ts";

let open: TestCanvas;
afterEach(() => {
  open.canvas.dispose();
  document.body.replaceChildren();
});

const film = dramaOf("film", { "episode-1": ["shot-1", "shot-2", "shot-3"] }, { assetRevisions: [assetOf("keeper")] });
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const places = () => open.canvas.episode()!.canvas!.positions;
const order = () =>
  [...document.querySelectorAll<HTMLElement>("[data-order-shot]")].map((one) => one.dataset.orderShot);

test("a dragged node follows the pointer at any zoom, stays on the stage, and isn't selected by it", async () => {
  open = openTestCanvas(film);
  const head = find("[data-professional-shot=shot-2] header");
  // Grabs the head 20 and 10 pixels from its corner and lets go at x and y, counted from the
  // viewport's corner.
  const drag = (x: number, y: number) =>
    userEvent.dragAndDrop(head, find(".drama-canvas-viewport"), {
      sourcePosition: { x: 20, y: 10 },
      targetPosition: { x, y },
    });
  // Written straight into the draft, so the board learns of the zoom only through `changed`.
  open.canvas.episode()!.canvas = { positions: {}, viewport: { x: 0, y: 0, zoom: 0.5 } };
  open.canvas.changed();
  await drag(200, 150);
  // The pointer held the head 20 and 10 pixels from its corner, which is twice as far on the stage.
  expect(places()["shot-2"]).toEqual({ x: 2 * 200 - 40, y: 2 * 150 - 20 });
  // This asks for 2 − 40 = −38 and 2 − 20 = −18, which lie off the stage; the node is held at 8
  // and 34 instead.
  await drag(1, 1);
  expect(places()["shot-2"]).toEqual({ x: 8, y: 34 });
  // The press and release of a drag can end in a click as well, which mustn't count as choosing
  // the node.
  expect(open.canvas.selection).toBeUndefined();
  await open.canvas.save();
  // Only the node that was moved has a stored place; the others go on being laid out by
  // themselves.
  expect(open.host.project.episodes[0]!.canvas!.positions).toEqual({ "shot-2": { x: 8, y: 34 } });
});

test("a node can be chosen and moved by keyboard", async () => {
  open = openTestCanvas(film);
  find("[data-professional-shot=shot-1]").focus();
  await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowDown}{Enter}");
  // An arrow key moves by 8, so two to the right and one down lead from 248, 34 to 264, 42.
  expect(places()["shot-1"]).toEqual({ x: 264, y: 42 });
  expect(find("[data-professional-shot=shot-1]").className).toContain("selected");
});

test("an asset's buttons say which shots use it, and open the shot whose frames are chosen one by one", async () => {
  const [first, ...others] = film.shots;
  open = openTestCanvas({ ...film, shots: [{ ...first!, referenceMode: "frames" }, ...others] });
  const button = (shot: string) => find(`[data-reference-shot=${shot}]`);
  await userEvent.click(button("shot-2"));
  expect(button("shot-2").ariaPressed).toBe("true");
  expect(document.querySelectorAll("[data-edge-shot=shot-2]")).toHaveLength(1);
  // The binding and the plain list of assets have to change together, as other code may read
  // either.
  expect(open.canvas.draft!.shots[1]).toMatchObject({
    assetRevisionIds: ["keeper"],
    referenceBindings: [{ assetRevisionId: "keeper", role: "reference_image" }],
  });
  // This shot is in "frames" mode, so the same kind of button selects it and leaves its references
  // alone.
  await userEvent.click(button("shot-1"));
  expect(open.canvas.selection).toBe("shot-1");
  expect(open.canvas.draft!.shots[0]!.assetRevisionIds).toEqual([]);
});

test("the arrows of the strip move the selected shot, and a new one comes last", async () => {
  open = openTestCanvas(film);
  const arrow = (direction: string) => find(`[data-professional-reorder=${direction}]`) as HTMLButtonElement;
  // Nothing is selected yet, so there is no shot to move.
  expect([arrow("left").disabled, arrow("right").disabled]).toEqual([true, true]);
  await userEvent.click(find("[data-order-shot=shot-2]"));
  await userEvent.click(arrow("left"));
  expect(order()).toEqual(["shot-2", "shot-1", "shot-3"]);
  // Now first, the shot can't go further left, and the inspector shows its new number rather than
  // the old one.
  expect([arrow("left").disabled, find(".drama-inspector h2").textContent]).toEqual([true, "镜头 01"]);
  await userEvent.click(find("[data-professional-add-shot]"));
  await expect.poll(() => order()).toHaveLength(4);
  expect(open.canvas.selection).toBe(order()[3]);
  // The three shots of the film take 15 seconds together, and a new shot starts with 15 more.
  expect(find(".drama-pro-total").textContent).toBe("30s");
});

test("a chosen scene narrows the board to its shots and can be generated; without the scene all are shown again", async () => {
  const onGenerateScene = vi.fn();
  // "gone" belongs to no shot of the project, so it must appear neither on the board nor among the
  // shots to generate.
  const scene = { id: "scene", episodeId: "episode-1", sceneNumber: 1, title: "雨夜", shotIds: ["shot-3", "gone"] };
  const structure = { scenes: [scene] } as never;
  const [episode] = film.episodes;
  open = openTestCanvas({ ...film, episodes: [{ ...episode!, structure }] }, { onGenerateScene });
  const shown = () =>
    [...document.querySelectorAll<HTMLElement>("[data-professional-shot]")].map((one) => one.dataset.professionalShot);
  await userEvent.selectOptions(page.getByLabelText("场次"), "scene");
  expect(shown()).toEqual(["shot-3"]);
  await userEvent.click(find("[data-professional-generate-scene]"));
  await expect.poll(() => onGenerateScene.mock.calls[0]?.slice(1)).toEqual(["episode-1", ["shot-3"]]);
  // The chosen scene disappears while it is chosen; the board then falls back to the episode's own
  // list of shots.
  open.canvas.episode()!.structure = { scenes: [] } as never;
  open.canvas.changed();
  expect(shown()).toEqual(["shot-1", "shot-2", "shot-3"]);
});

test("a picture that is shown isn't built anew by what happens around it", async () => {
  const shots = film.shots.map((shot) => shotOf(shot.id, { assetRevisionIds: ["keeper"] }));
  open = openTestCanvas({ ...film, shots });
  await expect.poll(() => find("[data-order-shot=shot-1] img")).toBeTruthy();
  const picture = find("[data-order-shot=shot-1] img");
  await userEvent.click(find("[data-order-shot=shot-1]"));
  await userEvent.click(find("[data-professional-reorder=right]"));
  // Compares the element itself: an equal picture built anew would fail here.
  expect(find("[data-order-shot=shot-1] img")).toBe(picture);
});
