/** Seconds into a film, past what fades in. */
const MOMENT = 0.6;

/** A frame near the beginning of a film, no longer than `edge` pixels, as an object address that its owner revokes. */
export async function frameOfFilm(address: string, edge: number): Promise<string> {
  // Without the origin's leave the frame could be drawn, but not kept.
  const film = Object.assign(document.createElement("video"), {
    muted: true,
    crossOrigin: "anonymous",
    preload: "auto",
  });
  const reaches = (event: "loadeddata" | "seeked") =>
    new Promise((resolve, reject) => {
      film.addEventListener(event, resolve, { once: true });
      film.addEventListener("error", () => reject(film.error), { once: true });
    });
  try {
    const loaded = reaches("loadeddata");
    film.src = address;
    await loaded;
    if (film.duration > MOMENT) {
      const sought = reaches("seeked");
      film.currentTime = MOMENT;
      await sought;
    }
    const scale = Math.min(1, edge / Math.max(film.videoWidth, film.videoHeight));
    const canvas = new OffscreenCanvas(Math.round(film.videoWidth * scale), Math.round(film.videoHeight * scale));
    canvas.getContext("2d")!.drawImage(film, 0, 0, canvas.width, canvas.height);
    return URL.createObjectURL(await canvas.convertToBlob({ type: "image/webp" }));
  } finally {
    film.removeAttribute("src");
    film.load();
  }
}
