import type { EncodeOrder } from "./encode-worker.ts";

let worker: Worker | undefined;

/** Returns a PNG as a data address. A large picture takes seconds, in which the window goes on answering. */
export async function encodePicture(surface: HTMLCanvasElement): Promise<string> {
  const picture = await createImageBitmap(surface);
  worker ??= new Worker(new URL("./encode-worker.ts", import.meta.url), { type: "module" });
  const { port1, port2 } = new MessageChannel();
  const encoded = new Promise<string>((resolve) => {
    port1.onmessage = ({ data }: MessageEvent<string>) => resolve(data);
  });
  worker.postMessage({ picture, port: port2 } satisfies EncodeOrder, [picture, port2]);
  const dataUrl = await encoded;
  port1.close();
  if (!dataUrl) throw new Error("The picture can't be encoded.");
  return dataUrl;
}
