// Passes orders on to the image and video models of the user's own server, in the OpenAI protocol.
import { loadImageLibrary } from "../../../host/core/image-library.ts";
import { memberAt } from "../../../host/velmora/media/media-failure.ts";
import type { Pixels } from "../../../shared/media/image-sizes.ts";
import { isText } from "../../../shared/rules.ts";
import type { Answer } from "../answer.ts";
import type { ModelServer } from "../model-server.ts";
import type { FilmOrder, Order } from "./orders.ts";

const sizeText = ({ width, height }: Pixels) => `${width}x${height}`;

/** Returns the picture, or the server's refusal. */
export async function realPicture(server: ModelServer, model: string, order: Order): Promise<Buffer | Answer> {
  const { prompt, references, size } = order;
  const ask = (size: string) =>
    references.length === 0
      ? server.call("/images/generations", { model, prompt, n: 1, size })
      : server.call("/images/edits", formOf({ model, prompt, size }, "image[]", references));
  let response = await ask(sizeText(size));
  // Many models draw only these three sizes, and a refused request costs nothing.
  const usual = size.width === size.height ? "1024x1024" : size.width > size.height ? "1536x1024" : "1024x1536";
  const refusesSize = response.status === 400 && /\bsize\b/i.test(await response.clone().text());
  if (refusesSize && usual !== sizeText(size)) response = await ask(usual);
  if (!response.ok) return passedOn(server, response);
  const [{ b64_json, url } = {}] = (memberAt(await response.json(), "data") ?? []) as Record<string, unknown>[];
  if (isText(b64_json)) return Buffer.from(b64_json, "base64");
  // The application fetches only from the gateway's own image host. The user's key doesn't go along.
  const file = await fetch(String(url), { signal: AbortSignal.timeout(120_000) });
  if (!file.ok) throw new Error(`The picture at ${url} answers ${file.status}.`);
  return Buffer.from(await file.arrayBuffer());
}

/** The server's own task id goes to the application, so a paid film is still found after a restart. */
export async function createRealFilm(server: ModelServer, model: string, order: FilmOrder): Promise<Answer> {
  const { prompt, seconds, references } = order;
  const size = order.size.height > order.size.width ? { width: 720, height: 1280 } : { width: 1280, height: 720 };
  const frames = await Promise.all(references.map((picture) => cropped(picture, size)));
  const form = formOf({ model, prompt, seconds: String(seconds), size: sizeText(size) }, "input_reference", frames);
  return passedOn(server, await server.call("/videos", form));
}

/** The film begins with the picture, so servers refuse one of another size. */
async function cropped(picture: Blob, { width, height }: Pixels): Promise<Blob> {
  const sharp = await loadImageLibrary();
  const frame = sharp(await picture.bytes())
    .autoOrient()
    .resize(width, height, { fit: "cover" });
  return new Blob([new Uint8Array(await frame.png().toBuffer())], { type: "image/png" });
}

export async function passedOn(server: ModelServer, response: Response): Promise<Answer> {
  const body = await response.bytes();
  // The application shows only its own words for a status, so the reason has to appear here.
  if (!response.ok) console.warn(server.describe(response, Buffer.from(body).toString()));
  const type = response.headers.get("content-type") ?? "application/json";
  // Some servers send a film as plain bytes.
  return {
    status: response.status,
    headers: { "content-type": type.replace(/^\w+\/(?:octet-stream|binary)/, "video/mp4") },
    body,
  };
}

function formOf(fields: Record<string, string>, fileField: string, files: Blob[]): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) form.append(name, value);
  for (const [index, file] of files.entries())
    form.append(fileField, file, `reference-${index}.${file.type.split("/")[1]}`);
  return form;
}
