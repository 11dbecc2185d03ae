// Someone who has named a model server of their own, which also makes pictures and films.
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { bytes, json } from "../dev/gateway/answer.ts";
import { drawPicture, makeFilm } from "../dev/gateway/media/drawing.ts";
import type { GatewayFeature } from "../dev/gateway/routes.ts";
import { type StandInGateway, startStandInGateway } from "../dev/gateway/stand-in-gateway.ts";
import { beginWalk, openApp, openFolder, send, signIn, typeInto, type Walk, workbenchOpens } from "./application.ts";

/**
 * One object answers both the order and the status request. It already says completed, so the film
 * never passes through a queued state here.
 */
const film = { id: "film_1", object: "video", status: "completed" };
/**
 * The picture is drawn at 1024 × 1024 from the prompt alone. The film's 1280 × 720 and 4 seconds
 * are fixed here too, and match the size and seconds that the test expects in the order.
 */
const media: GatewayFeature = {
  routes: () => ({
    async "POST /v1/images/generations"({ body }) {
      const { prompt } = body as { prompt: string };
      const picture = await drawPicture(prompt, { width: 1024, height: 1024 }, "");
      return json({ data: [{ b64_json: picture.toString("base64") }] });
    },
    "POST /v1/videos": () => json(film),
    "GET /v1/videos/film_1": () => json(film),
    "GET /v1/videos/film_1/content": async () =>
      bytes(await makeFilm("", { width: 1280, height: 720 }, 4, ""), "video/mp4"),
  }),
};

let walk: Walk;
let server: StandInGateway;
// This server is separate from the walk's own gateway. Its key has to equal the CORVANTA_MODEL_KEY
// that the test hands to the application.
beforeAll(async () => {
  walk = await beginWalk();
  server = await startStandInGateway({ key: "own-key", models: [{ id: "my-chat" }], features: [media] });
});
afterAll(async () => {
  await walk.end();
  await server.close();
});

/**
 * The log is read anew at each call, so an order counts as soon as the server has received it.
 */
const ordersTo = (path: string) => server.asked.filter((asked) => asked.method === "POST" && asked.path === path);

test("a chat, a picture and a film come from the user's own server", async () => {
  const { page, output } = await walk.start({
    CORVANTA_GATEWAY_ORIGIN: "",
    CORVANTA_MODEL_URL: server.origin,
    CORVANTA_MODEL_KEY: "own-key",
    CORVANTA_IMAGE_MODEL: "my-paint",
    CORVANTA_VIDEO_MODEL: "my-film",
  });
  // The key is the run of non-blank characters after "Its key: " in the application's output. If
  // that text is missing, exec gives null and the test stops here.
  await signIn(page, /Its key: (\S+)/.exec(output())![1]);
  await workbenchOpens(page);
  await openFolder(page, join(walk.dataFolder, "project"));
  // Scripted before the prompt goes out, so the reply is ready when the request arrives.
  server.scriptReplies({ text: "Hello from your own model." });
  await send(page, "hello");
  await page.getByText("Hello from your own model.").waitFor();

  await openApp(page, /Vidora/);
  await page.getByRole("tab", { name: "图片创作" }).click();
  await typeInto(page, page.getByRole("textbox", { name: /^Prompt 任务/ }), "海边的灯塔");
  await page.getByRole("button", { name: /^生成 \d 项/ }).click();
  await page.getByRole("alertdialog").getByText("由你的模型服务商计费").waitFor();
  await page.getByRole("button", { name: "确认生成图片" }).click();
  await page.locator(".result-frame img[data-loaded]").waitFor();
  // toMatchObject also compares the length of an array, so a second order would fail here.
  expect(ordersTo("/v1/images/generations")).toMatchObject([{ body: { model: "my-paint" } }]);

  await page.getByRole("tab", { name: "视频创作" }).click();
  await typeInto(page, page.getByRole("textbox", { name: "Prompt", exact: true }), "纸船漂过雨后的街道");
  await page.getByRole("button", { name: "生成视频" }).click();
  await page.getByRole("alertdialog").getByText("my-film").waitFor();
  expect(await page.getByRole("alertdialog").innerText()).not.toContain("Velmora");
  await page.getByRole("button", { name: "确认生成视频" }).click();
  await page.locator(".status-completed video").waitFor();
  // The order arrives as a form, whose fields are text: four seconds read "4", not 4.
  const [order] = ordersTo("/v1/videos");
  expect(Object.fromEntries(order!.body as FormData)).toMatchObject({
    model: "my-film",
    seconds: "4",
    size: "1280x720",
  });
});
