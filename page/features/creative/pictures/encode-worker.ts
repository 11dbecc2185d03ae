/**
 * Turns a picture into a PNG data address away from the window's thread, and answers on the port
 * that came with it, so that several orders can't mix up their replies.
 */
export interface EncodeOrder {
  picture: ImageBitmap;
  /** Gets the data address; an empty text after a failure. */
  port: MessagePort;
}

addEventListener("message", async ({ data: { picture, port } }: MessageEvent<EncodeOrder>) => {
  try {
    const surface = new OffscreenCanvas(picture.width, picture.height);
    surface.getContext("2d")!.drawImage(picture, 0, 0);
    const reader = new FileReader();
    // loadend also follows a failed read, whose result is null, so the waiting side gets an answer
    // either way.
    reader.onloadend = () => port.postMessage(reader.result ?? "");
    reader.readAsDataURL(await surface.convertToBlob({ type: "image/png" }));
  } catch {
    port.postMessage("");
  }
});
