/*
 * Answers orders for pictures in two protocols and serves the pictures that were handed out by
 * address. Both protocols read their own form of order and then share `generate`, which refuses
 * unknown models, asks the user's model server if it has an image model, and otherwise draws and
 * charges a practice picture. Each route passes a function that wraps the finished picture in the
 * form its protocol expects.
 */
import { randomUUID } from "node:crypto";
import { imageTypeOf } from "../../../host/velmora/media/signatures.ts";
import { type Answer, bytes, json, refusal } from "../answer.ts";
import type { RouteRequest, Routes } from "../routes.ts";
import { drawPicture } from "./drawing.ts";
import { type MediaServices, refusalOfOrder, unreachable } from "./media-services.ts";
import { type Order, readContentOrder, readImageOrder } from "./orders.ts";
import { realPicture } from "./real-models.ts";

export function imageRoutes(services: MediaServices): Routes {
  const { book, modelServer, imageHost, observe } = services;
  // Lives in memory as long as these routes do, so an address from an earlier gateway gets the 404
  // in `file`. The prompt is kept for `observe`.
  const files = new Map<string, { picture: Buffer; prompt: string }>();

  async function generate(order: Order, requestId: string, answer: (picture: Buffer) => unknown): Promise<Answer> {
    const refused = refusalOfOrder(services, order, "image");
    if (refused) return refused;
    observe?.("image ordered", order.prompt);
    if (modelServer?.imageModel) {
      const made = await realPicture(modelServer, modelServer.imageModel, order).catch(unreachable);
      // A Buffer has no `status`, so its presence marks an Answer, such as the 502 from
      // `unreachable`, which goes out as it is.
      return "status" in made ? made : json(answer(made));
    }
    // The request id is the seed, so the same prompt ordered twice gives two different landscapes.
    const picture = await drawPicture(order.prompt, order.size, requestId);
    // Charged only once the drawing has succeeded. With a model server connected, the charge is 0.
    book.chargeMedia(order.model, modelServer ? 0 : priceOf(order), requestId);
    return json(answer(picture));
  }

  function images({ body, origin, requestId }: RouteRequest): Promise<Answer> {
    const order = readImageOrder(body);
    return generate(order, requestId, (picture) => {
      const created = Math.floor(Date.now() / 1_000);
      // Data goes out only if neither the options nor the order call for an address; a set
      // `imageHost` overrides the wish for data.
      if (!imageHost && !order.wantsAddress) return { created, data: [{ b64_json: picture.toString("base64") }] };
      const name = `${randomUUID()}.png`;
      files.set(name, { picture, prompt: order.prompt });
      return { created, data: [{ url: `${imageHost ? `https://${imageHost}` : origin}/generated/${name}` }] };
    });
  }

  function file({ params: { name = "" }, headers }: RouteRequest): Answer {
    const { picture, prompt = "" } = files.get(name) ?? {};
    if (!picture) return refusal(404, "not_found", "This picture has expired.");
    observe?.("image fetched", prompt);
    // Only the form with both ends is taken; any other range header gets the whole picture.
    const [start, end = 0] =
      /^bytes=(\d+)-(\d+)$/
        .exec(headers.range ?? "")
        ?.slice(1)
        .map(Number) ?? [];
    if (start === undefined) return bytes(picture, "image/png");
    // The end of a range is inclusive: “bytes=0-99” gives 100 bytes. `subarray` stops at the end
    // of the picture, so the header below is computed from the length that really came out.
    const part = picture.subarray(start, end + 1);
    const range = `bytes ${start}-${start + part.length - 1}/${picture.length}`;
    return {
      status: 206,
      body: part,
      headers: { ...bytes(part, "image/png").headers, "content-range": range, etag: `"${name}"` },
    };
  }

  return {
    "POST /v1/images/generations": images,
    "POST /v1/images/edits": images,
    "POST /v1beta/models/:model:generateContent": ({ params, body, requestId }) =>
      generate(readContentOrder(params.model!, body), requestId, (picture) => {
        // The type is read from the bytes, because a picture from the user's model need not be a
        // PNG.
        const inlineData = { mimeType: imageTypeOf(picture), data: picture.toString("base64") };
        const content = { role: "model", parts: [{ text: "Here is your picture." }, { inlineData }] };
        return { candidates: [{ content, finishReason: "STOP" }] };
      }),
    "GET /generated/:name": { withoutKey: file },
  };
}

/** In dollars, as the price list has it for 1K, 2K and 4K. */
function priceOf({ size: { width, height } }: Order): number {
  // The longer side decides: 1536 × 1024 costs 0.05, 2048 × 2048 costs 0.1 and 3840 × 2160 costs
  // 0.2.
  const long = Math.max(width, height);
  return long > 2_800 ? 0.2 : long > 1_600 ? 0.1 : 0.05;
}
