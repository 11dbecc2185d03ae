import { expect, onTestFinished, test, vi } from "vitest";
import { loadImageLibrary } from "../../../host/core/image-library.ts";
import { VelmoraMediaProvider } from "../../../host/velmora/media-client/media-provider.ts";
import { bytes, json, refusal } from "../answer.ts";
import { connectModelServer } from "../model-server.ts";
import { practiceKey, type StandInGatewayOptions, startStandInGateway } from "../stand-in-gateway.ts";
import { drawPicture } from "./drawing.ts";

/**
 * Each gateway closes when its test ends, so tests need no clean-up of their own.
 */
async function start(options: StandInGatewayOptions) {
  const gateway = await startStandInGateway(options);
  onTestFinished(() => gateway.close());
  return gateway;
}

/** The user's server, and the application's client behind a new practice gateway at each call. */
async function startOwnServer() {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Started without features, it brings no media routes along; the tests script those answers.
  const server = await start({ key: "own-key", features: [] });
  const modelServer = connectModelServer(server.origin, "own-key", {
    imageModel: "my-image",
    videoModel: "my-video",
  });
  // Each call starts another practice gateway with empty memory, while the user's server stays the
  // same.
  const client = async () => {
    const { origin } = await start({ modelServer });
    return new VelmoraMediaProvider({
      // Keeps only the path of the address and sends it to the new gateway, whatever host the
      // client had in mind.
      fetchImpl: (path, request) => fetch(origin + new URL(path, origin).pathname, request),
    });
  };
  return { server, client };
}

test("a picture comes from the user's model, in a size that it takes, also when it answers with an address", async () => {
  const { server, client } = await startOwnServer();
  const picture = Buffer.from(await drawPicture("<猫 & dog>", { width: 64, height: 64 }, ""));
  const address = json({ data: [{ url: `${server.origin}/file` }] });
  // The first order is refused for its size, so the picture can only arrive if a second order
  // follows with another size.
  server.scriptAnswers("/v1/images/edits", refusal(400, "invalid_value", "Invalid size '3840x2160'."), address);
  server.scriptAnswers("/file", bytes(picture, "image/png"));
  const references = [{ bytes: picture, mimeType: "image/png" }];
  const input = { model: "own-image/my-image", prompt: "猫", aspectRatio: "16:9", resolution: "4K", references };
  expect(picture.equals((await (await client()).generateImage(practiceKey, input)).bytes)).toBe(true);
  // The last two requests are the repeated order and the download; the refused order came before
  // them.
  const [order, download] = server.asked.slice(-2);
  expect(Object.fromEntries(order!.body as FormData)).toMatchObject({
    model: "my-image",
    size: "1536x1024",
    "image[]": { size: picture.length },
  });
  // The picture's address is fetched without the key of the user's server.
  expect(download!.headers.authorization).toBeUndefined();
});

test("a film begins with the user's picture, and is still fetched after the practice gateway has started anew", async () => {
  const { server, client } = await startOwnServer();
  server.scriptAnswers("/v1/videos", json({ id: "video_1", status: "queued" }));
  server.scriptAnswers("/v1/videos/video_1", json({ id: "video_1", status: "completed" }));
  // The content type says nothing about a film, only the bytes do: they begin like an MP4 file.
  server.scriptAnswers(
    "/v1/videos/video_1/content",
    bytes(Buffer.from("\0\0\0\x18ftypisom"), "application/octet-stream"),
  );
  // At 3:4 this picture does not have the proportions of the film ordered below.
  const portrait = {
    bytes: Buffer.from(await drawPicture("", { width: 300, height: 400 }, "")),
    mimeType: "image/png",
  };
  await (await client()).createVideo(practiceKey, {
    model: "own-video/my-video",
    prompt: "海浪",
    aspectRatio: "adaptive",
    resolution: "720p",
    durationSeconds: 4,
    mode: "first-frame",
    references: [{ ...portrait, role: "first_frame" }],
  });
  // The frame is a file, so it is taken out and checked by its measures, and the other fields can
  // be compared exactly.
  const { input_reference: frame, ...order } = Object.fromEntries(server.asked.at(-1)!.body as FormData);
  expect(order).toEqual({ model: "my-video", prompt: "海浪", seconds: "4", size: "720x1280" });
  const sharp = await loadImageLibrary();
  // The picture of 300 × 400 has to arrive in the very size of the film, 720 × 1280.
  expect(await sharp(await (frame as File).bytes()).metadata()).toMatchObject({ width: 720, height: 1280 });
  // This gateway never saw the order, so state and content have to come from the user's server by
  // the id alone.
  const later = await client();
  expect((await later.videoStatus(practiceKey, "video_1")).status).toBe("completed");
  expect(await new Response((await later.videoContent(practiceKey, "video_1")).stream).text()).toContain("ftyp");
});
